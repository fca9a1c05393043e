/*
 * Shows the round's meetings day by day, either those to come or those that are past, as a switch
 * decides. The list is filtered, sorted and grouped by date in one memo, and each group is handed
 * to a panel of its own. Changes don't touch local state: a form is asked for through the desk, or
 * a new status goes to the shared round state, and the lists are worked out again from the
 * meetings that come back. Only the choice between the two lists is kept here.
 */
import { CalendarPlus, MapPin, Phone, Users, Video } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { FundraiseActivity } from '#lib/fundraising/records.ts'
import { useDesk } from '../frame/desk.ts'
import { LookBadge } from '../parts/marks.tsx'
import { hues } from '../parts/styles.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * Label and colours by status. A status that isn't a key here gets no badge in the row.
 */
const statuses = {
  scheduled: { label: 'Scheduled', ...hues.blue },
  completed: { label: 'Completed', ...hues.emerald },
  cancelled: { label: 'Cancelled', ...hues.red },
  'no-show': { label: 'No Show', ...hues.amber },
} as const

/**
 * Typed as an open record because activity types are looked up freely; a type without an icon here
 * falls back to Users.
 */
const icons = { video_call: Video, call: Phone } as Record<string, typeof Users>

/** Meetings with investors: those to come first, then those that were. */
export default function Meetings() {
  const { meetings, today, canEdit } = useFundraiseState()
  const { ask } = useDesk()
  const [which, setWhich] = useState<'ahead' | 'past'>('ahead')
  const days = useMemo(() => {
    // Both conditions must hold, and what fails either one counts as past. A meeting still
    // scheduled for yesterday is therefore past, and so is one for tomorrow that was cancelled.
    // Today itself counts as ahead.
    const isAhead = ({ status, date }: FundraiseActivity) => status === 'scheduled' && date >= today
    // Day and time joined into one text that sorts by day first, then by time. Without a time the
    // text ends after the space, so '2030-05-06 ' comes before '2030-05-06 09:30' and the untimed
    // meeting leads its day.
    const timeOf = ({ date, details }: FundraiseActivity) => `${date} ${details?.time ?? ''}`
    // The filter makes a new array, so the sort here and the reverse below leave the shared
    // meetings in their order.
    const rows = meetings
      .filter((meeting) => isAhead(meeting) === (which === 'ahead'))
      .sort((a, b) => (timeOf(a) < timeOf(b) ? -1 : 1))
    // Grouping has to come after sorting, since a Map keeps its keys in the order in which they
    // are first met. Past rows are turned round to put the latest first, within a day too, and cut
    // to 200 before they are grouped, so the oldest day shown may lack some of its meetings.
    return [
      ...Map.groupBy(which === 'ahead' ? rows : rows.reverse().slice(0, 200), ({ date }) => date),
    ]
  }, [meetings, today, which])
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Which"
          value={which}
          onValueChange={setWhich}
          options={[
            { value: 'ahead', label: 'To come' },
            { value: 'past', label: 'Past' },
          ]}
        />
        {canEdit && (
          <Button
            size="sm"
            className="ml-auto"
            onClick={() => ask({ kind: 'activity', type: 'meeting' })}
          >
            <CalendarPlus aria-hidden /> Plan meeting
          </Button>
        )}
      </Toolbar>
      {days.length === 0 ? (
        <EmptyState
          icon={Users}
          title={which === 'ahead' ? 'No meetings planned' : 'No meetings yet'}
          description="Plan one for a day to come, or log one that you had."
        />
      ) : (
        days.map(([day, list]) => <Day key={day} day={day} meetings={list} />)
      )}
    </>
  )
}

interface DayProps {
  /**
   * The date that the meetings of this group share. It makes the heading, and decides whether one
   * of them can be planned again.
   */
  day: string
  meetings: readonly FundraiseActivity[]
}

function Day({ day, meetings }: DayProps) {
  const { today, investorOf, updateActivity, canEdit, setSelectedInvestorId } = useFundraiseState()
  const { ask } = useDesk()
  const write = useNotation()
  // Builds the menu of one meeting: edit first, then each status other than its present one. Going
  // back to scheduled is offered only for today or later, because a scheduled meeting on an
  // earlier day would still be listed as past. A completed meeting of yesterday thus gets Edit,
  // Cancelled and Nobody came.
  const commandsOf = (meeting: FundraiseActivity): Command[] => [
    {
      id: `meeting.edit.${meeting.id}`,
      label: 'Edit',
      run: () => ask({ kind: 'activity', activity: meeting }),
    },
    ...(['completed', 'cancelled', 'no-show', 'scheduled'] as const)
      .filter((status) => status !== meeting.status && (status !== 'scheduled' || day >= today))
      .map((status) => ({
        id: `meeting.${status}.${meeting.id}`,
        label: {
          completed: 'It took place',
          cancelled: 'Cancelled',
          'no-show': 'Nobody came',
          scheduled: 'Planned again',
        }[status],
        // Passes the id and the new status alone, not the meeting as it was drawn.
        run: () => updateActivity({ id: meeting.id, status }),
      })),
  ]
  // The heading adds noon to the day because JavaScript reads a bare date as midnight UTC, which
  // is still the evening before in zones to the west. Noon without a zone is local time and stays
  // on the right day.
  return (
    <Panel
      title={
        day === today
          ? 'Today'
          : write.inWords(`${day}T12:00:00`, { weekday: 'long', month: 'long', day: 'numeric' })
      }
    >
      <ul className="flex flex-col divide-y">
        {meetings.map((meeting) => {
          // Details may be absent; the empty object lets the time, minutes and location be read as
          // undefined, and each then falls back to a dash or is left out.
          const { id, type, title, status = 'scheduled', details = {}, investorId } = meeting
          const Icon = icons[type] ?? Users
          const investor = investorOf(investorId)
          const look = statuses[status as keyof typeof statuses]
          return (
            <li key={id} className="flex min-w-0 items-center gap-3 py-2 first:pt-0 last:pb-0">
              <span className="w-12 shrink-0 text-muted-foreground tabular-nums">
                {details.time || '—'}
              </span>
              <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              <div className="min-w-0 flex-1">
                <p className="truncate font-medium">{title}</p>
                <p className="flex items-center gap-1.5 truncate text-muted-foreground text-xs">
                  {investor && (
                    <button
                      type="button"
                      className="-my-1 max-w-full shrink-0 truncate py-1 hover:underline"
                      onClick={() => setSelectedInvestorId(investor.id)}
                    >
                      {investor.name}
                    </button>
                  )}
                  {details.minutes && <span>· {details.minutes} min</span>}
                  {details.location && (
                    <span className="flex min-w-0 items-center gap-1">
                      · <MapPin aria-hidden className="size-3 shrink-0" />
                      <span className="truncate">{details.location}</span>
                    </span>
                  )}
                </p>
              </div>
              {look && <LookBadge look={look} />}
              {canEdit && (
                <CommandMenu label={`Actions for ${title}`} commands={commandsOf(meeting)} />
              )}
            </li>
          )
        })}
      </ul>
    </Panel>
  )
}
