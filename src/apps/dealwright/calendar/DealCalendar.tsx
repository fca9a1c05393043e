import { CalendarDays } from 'lucide-react'
import { useMemo } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { isOverdue } from '#lib/deals/deal.ts'
import { CrmView } from '../parts/CrmView.tsx'
import { useDesk } from '../parts/desk.ts'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { stateColors } from './stateColors.ts'

export default function DealCalendar() {
  return <CrmView>{() => <LoadedCalendar />}</CrmView>
}

/** Deals on the day on which they should close. Dragged to another day, they close then. */
function LoadedCalendar() {
  const { pipelineDeals, stages, canEdit, updateDeal } = useCrm()
  const { openDeal } = useDesk()
  const money = useMoney()
  const today = localToday()
  const items = useMemo(() => {
    const colors = new Map(stages.map(({ id, color }) => [id, color]))
    return pipelineDeals.flatMap((deal) => {
      const { id, title, outcome, expectedCloseDate: day } = deal
      if (!day) return []
      const isLate = isOverdue(deal, today)
      const color = isLate
        ? stateColors.overdue
        : (stateColors[outcome] ?? colors.get(deal.stageId))
      return [{ id, title, start: day, end: day, color }]
    })
  }, [pipelineDeals, stages, today])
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
    <CalendarView
      label="Closing days"
      items={items}
      onOpen={openDeal}
      onMove={
        canEdit
          ? (id, days) => {
              const day = pipelineDeals.find((deal) => deal.id === id)?.expectedCloseDate
              if (day) updateDeal(id, { expectedCloseDate: addDays(day, days) })
            }
          : undefined
      }
      renderPreview={(id) => {
        const deal = pipelineDeals.find((each) => each.id === id)
        if (!deal) return null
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
  )
}
