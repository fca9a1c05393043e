import type { Day } from '#lib/day.ts'

/** What a plan expects of a quarter. Amounts are in the round's currency. */
export interface PlanQuarter {
  id: string
  scenario: string
  /** The quarter's first day. */
  quarter: Day
  arr: number
  /** What is spent a month beyond what comes in. */
  burn: number
  /** At the quarter's end. */
  cashBalance: number
  headcount?: number
  customers?: number
}

/** "Q2 '27" */
export const quarterLabel = (day: Day): string =>
  `Q${Math.ceil(Number(day.slice(5, 7)) / 3)} '${day.slice(2, 4)}`

export const inOrder = (rows: readonly PlanQuarter[]): PlanQuarter[] =>
  [...rows].sort((a, b) => (a.quarter < b.quarter ? -1 : 1))
