import { addMonths, type Day, monthNames } from '#lib/day.ts'
import { monthsAround, startOfDayIn } from '#lib/zone.ts'
import type { FundDeal } from '../records/records.ts'

export interface VelocityPoint {
  label: string
  sourced: number
  screened: number
  closed: number
}

type Told = Pick<FundDeal, 'createdAt' | 'stageId' | 'outcome'>

/** What became of the deals of each of the last six months. Their `createdAt` begins with the month that counts. */
export function dealVelocity(deals: readonly Told[], today: Day): VelocityPoint[] {
  const byMonth = Map.groupBy(deals, ({ createdAt }) => createdAt?.slice(0, 7))
  const first = `${today.slice(0, 7)}-01`
  return [-5, -4, -3, -2, -1, 0].map((shift) => {
    const key = addMonths(first, shift).slice(0, 7)
    const own = byMonth.get(key) ?? []
    return {
      label: monthNames[Number(key.slice(5)) - 1]!.slice(0, 3),
      sourced: own.length,
      screened: own.filter(({ stageId }) => stageId !== 'sourced').length,
      closed: own.filter(({ stageId, outcome }) => outcome === 'invested' || stageId === 'closed')
        .length,
    }
  })
}

/** The same deals, each created in the month that it was in the fund's zone. */
export function inOwnMonths(deals: readonly Told[], today: Day, zone: string): Told[] {
  // The calendar is asked for six months, and not for each of thousands of deals.
  const months = monthsAround(zone, startOfDayIn(zone, today), 5)
  return deals.map(({ createdAt = '', stageId, outcome }) => {
    const at = Date.parse(createdAt)
    const month = months.find(({ from, to }) => at >= from && at < to)
    return { createdAt: month?.key, stageId, outcome }
  })
}
