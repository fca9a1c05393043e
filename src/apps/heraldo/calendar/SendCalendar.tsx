/*
 * Brings planned sends, campaigns and automations together in one calendar, shown by week, by
 * month or as a list. Plans are checked for clashes first, then merged with the other two into
 * events, which the week and the list share along with the commands for a plan. The month is a
 * separate component that takes nothing from here. Which look, which week and whether the dialog
 * is open are held here, so the chosen week survives a change of look.
 */
import { CalendarX, ChevronLeft, ChevronRight, Plus, Trash } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeDate, writeFigure, writeShortDate } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { automations } from '../automations/automations.ts'
import Month from '../figures/campaigns/Month.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { campaigns, changeCampaign } from '../records/campaigns.ts'
import { calendarEvents } from './calendarEvents.ts'
import { PlanDialog } from './PlanDialog.tsx'
import { PlanList } from './PlanList.tsx'
import { PlanWeek } from './PlanWeek.tsx'
import { type PlannedSend, plannedSends } from './plannedSends.ts'
import { planSummary, withConflicts } from './plans.ts'

/** The week, from Monday on, that lies so many weeks from this one. */
function weekFrom(offset: number): Date[] {
  // getDay counts from Sunday as 0; adding 6 and taking the rest by 7 gives the days since Monday.
  // On Sunday 7 March 2027 that is 6, so Monday is the 1st. An offset of -1 gives day -6, which
  // the Date constructor carries back to 22 February.
  const now = new Date()
  const monday = now.getDate() - ((now.getDay() + 6) % 7) + offset * 7
  // Each day is built from its calendar date rather than by adding 24 hours, which would slip
  // where the clocks change.
  return Array.from(
    { length: 7 },
    (_, i) => new Date(now.getFullYear(), now.getMonth(), monday + i),
  )
}

const commandsOf = ({ id, campaign_id, status }: PlannedSend): Command[] => [
  {
    id: `plan.cancel.${id}`,
    label: 'Cancel',
    icon: CalendarX,
    available: status === 'scheduled',
    // A plan tied to a campaign is cancelled through the campaign; one without changes its own
    // row.
    run: () =>
      campaign_id
        ? changeCampaign(campaign_id, 'cancel')
        : plannedSends.update({ id, status: 'cancelled' }),
  },
  {
    id: `plan.remove.${id}`,
    label: 'Delete',
    icon: Trash,
    destructive: true,
    available: !campaign_id || status === 'cancelled',
    // A plan with a campaign can be deleted once its status is cancelled, one without at any time.
    run: () => plannedSends.remove(id),
  },
]

/** What goes out when and what went out, and what comes too close together. */
export default function SendCalendar() {
  const { workspaceId, canEdit } = useMarketing()
  // The query of the plans decides between loading, failure and content below. Campaigns and
  // automations join with whatever rows they have at that render.
  const { query } = plannedSends.useList(workspaceId)
  const sent = campaigns.useList(workspaceId)
  const running = automations.useList(workspaceId)
  const [look, setLook] = useState<'week' | 'month' | 'list'>('week')
  // Weeks from the current one: 0 is this week, -1 the one before.
  const [offset, setOffset] = useState(0)
  const [isAdding, setAdding] = useState(false)
  const week = weekFrom(offset)
  // Left undefined for those who can't edit, which makes both views leave the commands out.
  const commands = canEdit ? commandsOf : undefined
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Show as"
          value={look}
          onValueChange={setLook}
          options={[
            { value: 'week', label: 'Week' },
            { value: 'month', label: 'Month' },
            { value: 'list', label: 'List' },
          ]}
        />
        {look === 'week' && (
          <>
            <IconButton
              icon={ChevronLeft}
              label="Week before"
              onClick={() => setOffset(offset - 1)}
            />
            <IconButton
              icon={ChevronRight}
              label="Week after"
              onClick={() => setOffset(offset + 1)}
            />
            <Button variant="outline" disabled={offset === 0} onClick={() => setOffset(0)}>
              This week
            </Button>
            <span className="font-medium">
              {writeShortDate(week[0]!)} – {writeDate(week[6]!)}
            </span>
          </>
        )}
        {canEdit && (
          <Button className="ml-auto" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> Plan a send
          </Button>
        )}
      </Toolbar>
      {look === 'month' ? (
        <Month />
      ) : (
        <QueryView query={query} failure="The calendar could not be loaded.">
          {(rows) => {
            // Clashes are worked out among the plans before the merge, so campaigns and
            // automations don't count as neighbours.
            const events = calendarEvents(withConflicts(rows), sent.rows, running.rows)
            // Taken from the plans alone, whatever week is in view. With no plans the row of
            // figures is left out.
            const summary = planSummary(rows)
            return (
              <>
                {summary.total > 0 && (
                  <FigureRow>
                    <Figure label="Planned ahead" value={summary.upcoming} />
                    <Figure label="Too close together" value={summary.conflicts} />
                    <Figure label="Readers in all" value={writeFigure(summary.totalAudience)} />
                  </FigureRow>
                )}
                {look === 'list' ? (
                  <PlanList events={events} commandsOf={commands} />
                ) : (
                  <PlanWeek week={week} events={events} commandsOf={commands} />
                )}
              </>
            )
          }}
        </QueryView>
      )}
      {isAdding && workspaceId && (
        <PlanDialog workspaceId={workspaceId} onClose={() => setAdding(false)} />
      )}
    </>
  )
}
