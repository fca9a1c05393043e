/*
 * Shows the pipeline's deals on a calendar by expected closing day, with the sum of each day as a
 * note and the deals of a picked day listed beside it. Everything shown derives from the shared
 * CRM records, and the picked day is the one piece of state held here. Dragging a deal writes a
 * new closing day through updateDeal, and the calendar follows once the records change.
 */
import { CalendarDays } from 'lucide-react'
import { useMemo, useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted } from '#core/ui/notation.ts'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { formatDay } from '#core/views/spans.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { isOverdue, sumOf } from '#lib/deals/deal.ts'
import { CrmView } from '../parts/CrmView.tsx'
import { DealRows } from '../parts/DealRows.tsx'
import { useDesk } from '../parts/desk.ts'
import { useMoney, useShortMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { stateColors } from './stateColors.ts'

export default function DealCalendar() {
  return <CrmView>{() => <LoadedCalendar />}</CrmView>
}

/** Deals on the day on which they should close. Dragged to another day, they close then. */
function LoadedCalendar() {
  const { pipelineDeals, stages, canEdit, amountOf, updateDeal } = useCrm()
  const { openDeal } = useDesk()
  const money = useMoney()
  const short = useShortMoney()
  const [picked, setPicked] = useState<Day>()
  // Deals without a closing day are grouped under an empty key, which the truthiness test on the
  // picked day keeps from being looked up.
  const byDay = useMemo(
    () => Map.groupBy(pipelineDeals, ({ expectedCloseDate }) => expectedCloseDate),
    [pipelineDeals],
  )
  const ofPicked = (picked && byDay.get(picked)) || []
  const today = localToday()
  // Today is a text, so the memo holds through the day and the first render after midnight colours
  // newly overdue deals.
  const items = useMemo(() => {
    const colors = new Map(stages.map(({ id, color }) => [id, color]))
    return pipelineDeals.flatMap((deal) => {
      const { id, title, outcome, expectedCloseDate: day } = deal
      if (!day) return []
      // Being overdue comes first. An open deal that is not late has no entry in stateColors and
      // falls through to the colour of its stage, while won and lost ones take theirs from the
      // table.
      const isLate = isOverdue(deal, today)
      const color = isLate
        ? stateColors.overdue
        : (stateColors[outcome] ?? colors.get(deal.stageId))
      return [{ id, title, start: day, end: day, color }]
    })
  }, [pipelineDeals, stages, today])
  // Tests the items and not the deals, so a pipeline whose deals all lack a closing day also ends
  // here.
  if (items.length === 0) {
    return (
      <EmptyState
        icon={CalendarDays}
        title="Nothing closes yet"
        description="Deals stand here on their expected closing day."
      />
    )
  }
  return (
    <div className="flex flex-wrap items-start gap-4">
      <div className="min-w-0 flex-[999_1_36rem]">
        <CalendarView
          label="Closing days"
          weekStart="sunday"
          picked={picked}
          onPick={setPicked}
          renderNote={(day) => {
            // Amounts pass through amountOf before they are added, as deals may be in different
            // currencies. A day whose sum is 0 gets no note.
            const value = sumOf(byDay.get(day) ?? [], amountOf)
            return value > 0 && <span title={money(value)}>{short(value)}</span>
          }}
          items={items}
          onOpen={openDeal}
          onMove={
            canEdit
              ? (id, days) => {
                  // The calendar reports a shift in days, not a date, so the new day is counted
                  // from the one the deal has now: 30 March moved by 3 becomes 2 April. A deal
                  // that is no longer in the pipeline is left alone.
                  const day = pipelineDeals.find((deal) => deal.id === id)?.expectedCloseDate
                  if (day) updateDeal(id, { expectedCloseDate: addDays(day, days) })
                }
              : undefined
          }
          renderPreview={(id) => {
            const deal = pipelineDeals.find((each) => each.id === id)
            if (!deal) return null
            // A stage that is not found leaves its name undefined, and the filter below drops it
            // along with its separator, so the line reads "40%" and not " · 40%".
            const stage = stages.find((each) => each.id === deal.stageId)
            return (
              <div className="flex flex-col gap-0.5">
                <span className="font-medium">{deal.title}</span>
                <span className="text-muted-foreground">
                  {[deal.companyName, money(deal.value, deal.currency)].filter(Boolean).join(' · ')}
                </span>
                <span className="text-muted-foreground">
                  {[stage?.name, `${deal.probability}%`].filter(Boolean).join(' · ')}
                  {isOverdue(deal, today) && ' · overdue'}
                </span>
              </div>
            )
          }}
        />
      </div>
      {picked && (
        <section aria-label="Deals of the day" className="flex min-w-64 flex-1 flex-col gap-2">
          <h3 className="flex flex-col font-medium">
            {formatDay(picked, { weekday: 'long', month: 'long', day: 'numeric' })}
            <span className="font-normal text-muted-foreground text-xs tabular-nums">
              {counted(ofPicked.length, 'deal')} · {money(sumOf(ofPicked, amountOf))}
            </span>
          </h3>
          <DealRows deals={ofPicked} empty="Nothing closes on this day." />
        </section>
      )}
    </div>
  )
}
