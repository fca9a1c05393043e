import { useMemo } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { addDays, addMonths, type Day } from '#lib/day.ts'
import { dayIn } from '#lib/zone.ts'
import type { FundDeal } from '../records/records.ts'
import { dealVelocity } from './dealVelocity.ts'

const series = [
  { key: 'sourced', label: 'Sourced', color: '#6366f1' },
  { key: 'screened', label: 'Screened', color: '#0ea5e9' },
  { key: 'closed', label: 'Closed', color: '#22c55e' },
]

interface DealVelocityPanelProps {
  deals: readonly FundDeal[]
  today: Day
  zone: string
}

/** A deal counts in the month that it was in the fund's own zone. */
export function DealVelocityPanel({ deals, today, zone }: DealVelocityPanelProps) {
  const months = useMemo(() => {
    // Days are worked out for these months alone: of thousands of earlier deals that would take long.
    const first = addDays(addMonths(`${today.slice(0, 7)}-01`, -5), -1)
    const recent = deals.filter(({ createdAt = '' }) => createdAt >= first)
    return dealVelocity(
      recent.map(({ createdAt = '', stageId, outcome }) => ({
        createdAt: dayIn(zone, createdAt),
        stageId,
        outcome,
      })),
      today,
    )
  }, [deals, today, zone])
  return (
    <ChartCard
      title="Deal Velocity"
      description="Deals sourced, screened, and closed per month"
      className="h-[360px]"
      kind="line"
      data={months as never}
      xKey="label"
      series={series}
    />
  )
}
