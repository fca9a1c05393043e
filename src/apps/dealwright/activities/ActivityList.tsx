/*
 * Lists the activities of the workspace in a table, filtered by type and by whether they are done.
 * The type lives in the address, so it can be linked and survives a reload, while the state of
 * done or open is local and starts at open. Both narrow the rows from `useCrm`, and deal titles
 * are joined in from a map. Opening a row hands its deal to the desk, and ticking, editing and
 * deleting go through the CRM or the desk's dialogs. Today's agenda above the table reads the
 * records itself and ignores these filters.
 */
import {
  CalendarPlus,
  Check,
  Circle,
  CircleCheck,
  ListChecks,
  Pencil,
  RotateCcw,
  Trash2,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useSearchParams } from 'react-router'
import { offerUndo } from '#core/live/offerUndo.ts'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeDay, writeTime } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { dayOf } from '#lib/day.ts'
import type { Activity } from '#lib/deals/deal.ts'
import { readOneOf } from '#lib/read.ts'
import { useDesk } from '../parts/desk.ts'
import { activityLooks } from '../parts/looks.ts'
import { useCrm } from '../records/crm.ts'
import { TodayAgendaStrip } from './TodayAgendaStrip.tsx'

/**
 * The choices of the select and the values accepted from the address. Each except 'all' must have
 * an entry in `activityLooks`, which supplies its label.
 */
const types = ['all', 'call', 'email', 'meeting', 'task', 'note', 'stage_change'] as const
/**
 * Lives outside the component, so the table gets the same function on every render.
 */
const rowId = ({ id }: Activity) => id
/** A number, and always the same function: there are very many to put in order. */
const momentOf = ({ scheduledAt }: Activity) => Date.parse(scheduledAt)

/** Everything that was done and is to be done. */
export default function ActivityList() {
  const { activities, deals, activityQuery, canEdit, completeActivity, deleteActivity } = useCrm()
  const { openDeal, ask } = useDesk()
  const [params, setParams] = useSearchParams()
  // A missing or unknown type in the address falls back to 'all', so a mistyped link shows the
  // full list, not an empty one.
  const type = readOneOf(params.get('type'), types, 'all')
  const [state, setState] = useState<'open' | 'done' | 'all'>('open')
  // For 'done' and 'open' the last test compares two booleans: with 'open' the left side is false,
  // so only activities without `completedAt` pass. Both filters must hold.
  const shown = useMemo(
    () =>
      activities.filter(
        (activity) =>
          (type === 'all' || activity.type === type) &&
          (state === 'all' || (state === 'done') === Boolean(activity.completedAt)),
      ),
    [activities, type, state],
  )
  // Built once per change of the deals, so that each cell and each comparison in sorting is a
  // lookup, not a search through all deals.
  const titles = useMemo(() => new Map(deals.map(({ id, title }) => [id, title])), [deals])
  // Depends on `titles` alone. `DoneMark` reads the permissions and the action from `useCrm`
  // itself, so these need not be listed and the columns stay the same while filters change.
  const columns = useMemo(
    (): Column<Activity>[] => [
      {
        id: 'title',
        header: 'Activity',
        minWidth: 200,
        cell: ({ type: kind, title }) => {
          const { icon: Icon, color } = activityLooks[kind]
          return (
            <span className="flex min-w-0 items-center gap-2">
              <Icon aria-hidden className="size-4 shrink-0" style={{ color }} />
              <span className="truncate">{title}</span>
            </span>
          )
        },
        sort: ({ title }) => title,
      },
      {
        id: 'deal',
        header: 'Deal',
        minWidth: 140,
        cell: ({ dealId }) => titles.get(dealId) ?? '',
        // An activity without a known deal sorts as null, not as the empty text its cell shows,
        // which keeps "no deal" apart from a title.
        sort: ({ dealId }) => titles.get(dealId) ?? null,
      },
      {
        id: 'at',
        header: 'When',
        width: 170,
        cell: ({ scheduledAt }) =>
          `${writeDay(dayOf(new Date(scheduledAt)))}, ${writeTime(scheduledAt)}`,
        sort: momentOf,
      },
      {
        id: 'done',
        header: 'Done',
        width: 70,
        cell: (activity) => <DoneMark activity={activity} />,
      },
    ],
    [titles],
  )
  // The table is keyed by `state`, as `defaultSort` differs by it: 'open' puts the earliest first,
  // 'done' and 'all' the latest. A new key mounts the table again, so the new default applies and
  // any sorting chosen by hand is dropped. `rows` stays undefined until the query has data, which
  // keeps "not loaded yet" apart from "nothing found".
  return (
    <div className="flex h-full min-h-0 flex-col gap-3">
      <TodayAgendaStrip />
      <div className="flex flex-wrap items-center gap-2">
        <SegmentedControl
          label="State"
          value={state}
          onValueChange={setState}
          options={[
            { value: 'open', label: 'To do' },
            { value: 'done', label: 'Done' },
            { value: 'all', label: 'All' },
          ]}
        />
        <Select
          size="sm"
          className="w-36"
          aria-label="Type"
          value={type}
          onValueChange={(next) =>
            setParams(next === 'all' ? {} : { type: next }, { replace: true })
          }
          options={types.map((value) => ({
            value,
            label: value === 'all' ? 'All types' : activityLooks[value].label,
          }))}
        />
        {canEdit && (
          <Button size="sm" className="ml-auto" onClick={() => ask({ kind: 'activity' })}>
            <CalendarPlus aria-hidden />
            Log activity
          </Button>
        )}
      </div>
      <DataTable
        // Of what is done, the latest comes first.
        key={state}
        fill
        label="Activities"
        columns={columns}
        rows={activityQuery.data === undefined ? undefined : shown}
        query={activityQuery}
        rowId={rowId}
        defaultSort={{ column: 'at', direction: state === 'open' ? 'asc' : 'desc' }}
        onOpen={({ dealId }) => dealId && openDeal(dealId)}
        rowCommands={(activity) => [
          {
            id: `activity.complete.${activity.id}`,
            label: activity.completedAt ? 'Open again' : 'Mark as done',
            icon: activity.completedAt ? RotateCcw : Check,
            available: canEdit && activity.type !== 'stage_change',
            // Passes the state wanted, so the same command completes an open activity and opens a
            // completed one again. Stage changes are excluded from this and from editing, but can
            // be deleted.
            run: () => completeActivity(activity.id, !activity.completedAt),
          },
          {
            id: `activity.edit.${activity.id}`,
            label: 'Edit',
            icon: Pencil,
            available: canEdit && activity.type !== 'stage_change',
            // Handing over the activity makes the dialog edit it; the "Log activity" button asks
            // for the same kind without one.
            run: () => ask({ kind: 'activity', activity }),
          },
          {
            id: `activity.delete.${activity.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            available: canEdit,
            // Needs only the right to edit, with no exception for stage changes.
            run: () => deleteActivity(activity.id),
          },
        ]}
        empty={
          activities.length === 0 ? (
            <EmptyState
              icon={ListChecks}
              title="No activities scheduled"
              description="Log calls, emails, meetings, and tasks to keep your team aligned. Activities auto-link to deals for complete history."
              actionLabel={canEdit ? 'Log Activity' : undefined}
              onAction={() => ask({ kind: 'activity' })}
              tips={[
                'Log calls, emails, and meetings',
                'Schedule follow-ups with due dates',
                'Mark activities complete as you go',
              ]}
            />
          ) : (
            <EmptyState icon={Check} title="Nothing here" description="Choose another filter." />
          )
        }
      />
    </div>
  )
}

/** Ticks it off. From the list of what is to be done it goes at once, so the way back is offered. */
function DoneMark({ activity }: { activity: Activity }) {
  // Read here and not passed in, which is what lets the columns above do without them.
  const { canEdit, completeActivity } = useCrm()
  const { id, type, title, completedAt } = activity
  return (
    <IconButton
      icon={completedAt ? CircleCheck : Circle}
      size="icon-sm"
      label={`Mark "${title}" ${completedAt ? 'incomplete' : 'complete'}`}
      className={completedAt ? 'text-success' : 'text-muted-foreground'}
      disabled={!canEdit || type === 'stage_change'}
      onClick={() => {
        // `completedAt` still holds the value from before the click, so its negation is the new
        // state, and the check on the next line asks whether the activity was open until now.
        const { undo } = completeActivity(id, !completedAt)
        // Only completing offers the way back. Opening an activity again is reversed by another
        // click on the mark.
        if (!completedAt) offerUndo(`Done: "${title}"`, undo)
      }}
    />
  )
}
