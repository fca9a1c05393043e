import { addMonths, type Day } from '#lib/day.ts'
import type { PlanQuarter } from './quarters.ts'

export interface PlanStart {
  /** Revenue of a year, now. */
  arr: number
  /** How much it grows in a quarter, in percent. */
  growth: number
  /** What is spent a month beyond what comes in. */
  burn: number
  /** How much more of that each quarter, in percent. */
  burnGrowth: number
  /** The money there is, the round's included. */
  cash: number
  headcount?: number
  hires?: number
}

/** The first day of the quarter after this one. */
export function nextQuarter(today: Day): Day {
  const month = Math.floor((Number(today.slice(5, 7)) - 1) / 3) * 3 + 1
  return addMonths(`${today.slice(0, 4)}-${String(month).padStart(2, '0')}-01`, 3)
}

/** Eight quarters that go on at one pace: a first draft, to be corrected quarter by quarter. */
export function projectQuarters(
  start: PlanStart,
  from: Day,
): Omit<PlanQuarter, 'id' | 'scenario'>[] {
  let { cash } = start
  return Array.from({ length: 8 }, (_, i) => {
    const burn = Math.round(start.burn * (1 + start.burnGrowth / 100) ** i)
    cash -= burn * 3
    return {
      quarter: addMonths(from, i * 3),
      arr: Math.round(start.arr * (1 + start.growth / 100) ** (i + 1)),
      burn,
      cashBalance: cash,
      ...(start.headcount !== undefined && {
        headcount: start.headcount + (start.hires ?? 0) * (i + 1),
      }),
    }
  })
}
