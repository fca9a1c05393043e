/*
 * Draws three lines over six months, the current one last. The deals are first moved into the
 * months of the fund's zone and then counted, in that order, because the counting reads only the
 * month at the start of `createdAt`.
 */
import { useMemo } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import type { Day } from '#lib/day.ts'
import type { FundDeal } from '../records/records.ts'
import { dealVelocity, inOwnMonths } from './dealVelocity.ts'

/**
 * Each `key` names a number field of `VelocityPoint`, and has to change along with it.
 */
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
  const points = useMemo(
    () => dealVelocity(inOwnMonths(deals, today, zone), today),
    [deals, today, zone],
  )
  return (
    <ChartCard
      title="Deal Velocity"
      description="Deals sourced, screened, and closed per month"
      className="h-[360px]"
      kind="line"
      hasPoints
      data={points as never}
      xKey="label"
      series={series}
    />
  )
}
