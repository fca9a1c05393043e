/*
 * Builds the first view from the shared deal-flow state: figures on top, then panels for what is
 * due, what was logged last and which deals have stood still. Nothing is stored here; each panel
 * is a filtered or cut-down reading of the state, and its buttons lead to another view, a dialog
 * or a record. With no deals, companies or activities at all, a single invitation to begin takes
 * the place of everything.
 */
import { Building2, CalendarCheck, FileSpreadsheet, Handshake, Hourglass } from 'lucide-react'
import { useMemo } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { exactSum } from '#lib/number.ts'
import { shortAge } from '#lib/relativeTime.ts'
import { activityEmoji } from '../activities/activityTypes.ts'
import { FollowUpItem } from '../activities/FollowUpItem.tsx'
import { useFollowUps } from '../activities/useFollowUps.ts'
import { useDesk } from '../frame/desk.ts'
import { StageTag } from '../parts/marks.tsx'
import { useMillions } from '../parts/money.tsx'
import { OpenableList } from '../parts/OpenableList.tsx'
import { portfolioSums } from '../portfolio/worth.ts'
import { useDealFlowState } from '../records/dealFlow.ts'

/** What a partner sees in the morning: what is due, what waits, and what colleagues did. */
export default function Home() {
  // All hooks stand above the early return for the empty state. A hook placed below it would be
  // skipped while the fund is empty and break React's rule that hooks run in the same order on
  // each render.
  const state = useDealFlowState()
  const { deals, companies, activities, holdings, canEdit, setActiveView } = state
  const { ask } = useDesk()
  const { millions, whole } = useMillions()
  const { figure } = useNotation()
  const due = useFollowUps()
  // Only active deals count as open. The number of open deals, the planned checks, the committee
  // figure and the waiting list all start from this one list, so they agree with each other.
  const open = useMemo(() => deals.filter(({ outcome }) => outcome === 'active'), [deals])
  // Keeps deals that have been in their stage for more than 14 days, longest first, at most six. A
  // deal at exactly 14 days is left out and one at 15 is in. Sorting in place is harmless here,
  // because `filter` has already made a new array and `open` keeps its order.
  const waiting = useMemo(
    () =>
      open
        .filter(({ daysInStage }) => daysInStage > 14)
        .sort((a, b) => b.daysInStage - a.daysInStage)
        .slice(0, 6),
    [open],
  )
  // Any one record of these three kinds is enough to show the full view. A fund with companies but
  // no deals gets the panels, with zeros where deals would count.
  if (deals.length === 0 && companies.length === 0 && activities.length === 0) {
    // Somebody who may not edit sees the same text but neither button: both the label and the
    // secondary action become undefined.
    return (
      <EmptyState
        icon={Handshake}
        title="Begin with a company or a spreadsheet"
        description="Note a company after a call and open a deal for it, or bring in the list that the fund has kept so far."
        actionLabel={canEdit ? 'Add deal' : undefined}
        onAction={() => ask({ kind: 'deal' })}
        secondaryAction={
          canEdit
            ? { label: 'Import a spreadsheet', onClick: () => setActiveView('integrations') }
            : undefined
        }
        className="m-auto"
      />
    )
  }
  // The sum covers the check sizes of open deals only, so a deal leaves it as soon as its outcome
  // is no longer active.
  const planned = exactSum(open.map(({ checkSize }) => checkSize))
  // `multiple` is undefined when there is nothing to compare the worth with, and the figure below
  // then says so in words. It must be tested against undefined, since a multiple of 0 is a real
  // result.
  const { worth, multiple } = portfolioSums(holdings)
  // Overdue follow-ups come before those of today, and the panel shows the first eight of the
  // joined list. With 6 overdue and 5 for today, all 6 overdue and 2 of today appear, followed by
  // "And 3 more."
  const dueNow = [
    ...due.overdue.map((activity) => ({ activity, group: 'overdue' as const })),
    ...due.today.map((activity) => ({ activity, group: 'today' as const })),
  ]
  // "Latest" takes the first ten activities as they come, without sorting, so it relies on the
  // state to hand them over newest first. The panel of next steps is for those who may edit and
  // goes away once there are five deals.
  return (
    <>
      <FigureRow>
        <Figure label="Open deals" value={figure(open.length)} />
        <Figure label="Planned checks" value={millions(planned)} exact={whole(planned)} />
        <Figure
          label="Before the committee"
          value={figure(open.filter(({ icStatus }) => icStatus === 'discussed').length)}
          detail="Discussed, not decided"
        />
        <Figure
          label="Portfolio"
          value={millions(worth)}
          exact={whole(worth)}
          detail={
            multiple === undefined
              ? 'Nothing invested yet'
              : `${figure(multiple, 1)}x of what was paid`
          }
        />
      </FigureRow>
      <div className="grid @4xl/view:grid-cols-2 items-start gap-4">
        <Panel
          title="Due today"
          action="All follow-ups"
          onAction={() => setActiveView('activities')}
        >
          {dueNow.length === 0 ? (
            <EmptyHint
              icon={CalendarCheck}
              title="Nothing is due"
              hint="What you want to come back to stands here on its day."
            />
          ) : (
            <div className="flex flex-col gap-2">
              {dueNow.slice(0, 8).map(({ activity, group }) => (
                <FollowUpItem key={activity.id} activity={activity} group={group} />
              ))}
              {dueNow.length > 8 && (
                <p className="text-muted-foreground text-xs">And {dueNow.length - 8} more.</p>
              )}
            </div>
          )}
        </Panel>
        <Panel title="Latest" action="Timeline" onAction={() => setActiveView('activities')}>
          {activities.length === 0 && (
            <p className="text-muted-foreground">What colleagues log stands here.</p>
          )}
          <ul className="flex flex-col gap-1.5">
            {activities.slice(0, 10).map(({ id, type, title, dealId, scheduledAt = '' }) => {
              // An activity need not belong to a deal; when none is found, the title stands alone.
              const deal = state.dealOf(dealId)
              return (
                <li key={id} className="flex min-w-0 items-center gap-2">
                  <span aria-hidden>{activityEmoji(type)}</span>
                  <span className="min-w-0 flex-1 truncate">
                    {title}
                    {deal && <span className="text-muted-foreground"> · {deal.title}</span>}
                  </span>
                  <span className="shrink-0 text-muted-foreground text-xs">
                    {shortAge(scheduledAt, new Date())}
                  </span>
                </li>
              )
            })}
          </ul>
        </Panel>
        {waiting.length > 0 && (
          <Panel title="Waiting longest" aside={<Hourglass aria-hidden className="size-4" />}>
            <OpenableList
              items={waiting.map(({ id, title, stageId, daysInStage }) => ({
                id,
                label: title,
                aside: (
                  <span className="flex items-center gap-2">
                    <StageTag stageId={stageId} /> {daysInStage}d
                  </span>
                ),
                // `waiting` holds only what passed the 14-day filter, and its whole panel is left
                // out when the list is empty.
                open: () => state.handleDealClick(id),
              }))}
            />
          </Panel>
        )}
        {canEdit && deals.length < 5 && (
          <Panel title="Next steps">
            <div className="flex flex-wrap gap-2">
              <Button variant="outline" size="sm" onClick={() => ask({ kind: 'company' })}>
                <Building2 aria-hidden /> Add company
              </Button>
              <Button variant="outline" size="sm" onClick={() => setActiveView('integrations')}>
                <FileSpreadsheet aria-hidden /> Import a spreadsheet
              </Button>
            </div>
          </Panel>
        )}
      </div>
    </>
  )
}
