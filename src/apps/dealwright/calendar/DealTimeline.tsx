/*
 * Draws each deal that has a closing day as a bar from its creation to that day, either for open
 * deals or for all. The chosen filter, the shared records and today's date decide the bars, and a
 * pulled end goes back to the records through updateDeal. As in the calendar, the inner component
 * is made when CrmView calls its function.
 */
import { ChartGantt } from 'lucide-react'
import { useMemo, useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { shiftSpan } from '#core/views/spans.ts'
import { Timeline } from '#core/views/Timeline.tsx'
import { dayOf, localToday } from '#lib/day.ts'
import { isOverdue } from '#lib/deals/deal.ts'
import { CrmView } from '../parts/CrmView.tsx'
import { useDesk } from '../parts/desk.ts'
import { useCrm } from '../records/crm.ts'
import { stateColors } from './stateColors.ts'

export default function DealTimeline() {
  return <CrmView>{() => <LoadedTimeline />}</CrmView>
}

/** Deals from their first day to the one on which they should close. Its end can be pulled. */
function LoadedTimeline() {
  const { pipelineDeals, stages, canEdit, updateDeal } = useCrm()
  const { openDeal } = useDesk()
  const [shown, setShown] = useState<'open' | 'all'>('open')
  const today = localToday()
  const items = useMemo(() => {
    const colors = new Map(stages.map(({ id, color }) => [id, color]))
    // The filter returns a new array, so the sort in place does not reorder the shared
    // pipelineDeals. Days are written year first, so comparing them as text puts them in order of
    // time.
    return pipelineDeals
      .filter((deal) => deal.expectedCloseDate && (shown === 'all' || deal.outcome === 'open'))
      .sort((a, b) => a.expectedCloseDate.localeCompare(b.expectedCloseDate))
      .map((deal) => {
        const start = dayOf(new Date(deal.createdAt))
        const end = deal.expectedCloseDate
        const color = isOverdue(deal, today) ? stateColors.overdue : stateColors[deal.outcome]
        // A deal entered on 10 May with a closing day of 2 May becomes a bar of one day on 2 May,
        // so no span starts after its end.
        return {
          id: deal.id,
          title: deal.title,
          color: color ?? colors.get(deal.stageId),
          // One that came with a file may have closed before it was entered.
          span: start <= end ? { start, end } : { start: end, end },
        }
      })
  }, [pipelineDeals, stages, shown, today])
  // The control stands outside the empty state, so a reader with no open deals to see can still
  // switch to all.
  return (
    <div className="flex h-full min-h-0 flex-col gap-3">
      <SegmentedControl
        label="Deals"
        value={shown}
        onValueChange={setShown}
        options={[
          { value: 'open', label: 'Open' },
          { value: 'all', label: 'All' },
        ]}
      />
      {items.length === 0 ? (
        <EmptyState
          icon={ChartGantt}
          title="No deal has a closing day yet"
          description="Each deal is a bar from its first day to the one on which it should close."
        />
      ) : (
        <Timeline
          label="Deals over time"
          items={items}
          onOpen={openDeal}
          className="min-h-0 flex-1"
          onChange={
            canEdit
              ? (id, part, days) => {
                  const span = items.find((each) => each.id === id)?.span
                  // The first day is when the deal was entered, which stays.
                  if (span && part !== 'start') {
                    // Just the end of the shifted span is saved. The start is worked out from
                    // createdAt at each recount, so a change to it would have nowhere to go.
                    updateDeal(id, { expectedCloseDate: shiftSpan(span, 'end', days).end })
                  }
                }
              : undefined
          }
        />
      )}
    </div>
  )
}
