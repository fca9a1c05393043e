import { endlessRunway } from '../estimates/simulateRound.ts'
import { inOrder, type PlanQuarter, quarterLabel } from './quarters.ts'

interface ScenarioMetrics {
  /** Months until the money is gone; `endlessRunway` where it never is. */
  runway: number
  /** What is left at the end of the last quarter. */
  cash: number
  lastQuarter: string
  arr: number
  headcount?: number
  customers?: number
}

/** What a plan comes to; nothing without a quarter. */
export function scenarioMetrics(rows: readonly PlanQuarter[]): ScenarioMetrics | undefined {
  const quarters = inOrder(rows)
  const last = quarters.at(-1)
  if (!last) return undefined
  return {
    runway: runwayIn(quarters),
    cash: last.cashBalance,
    lastQuarter: quarterLabel(last.quarter),
    arr: last.arr,
    headcount: last.headcount,
    customers: last.customers,
  }
}

/** Up to the first quarter that ends without money, or on from the last at what it spends. */
function runwayIn(quarters: readonly PlanQuarter[]): number {
  const empty = quarters.findIndex(({ cashBalance }) => cashBalance <= 0)
  if (empty >= 0) {
    const { cashBalance, burn } = quarters[empty]!
    const missing = burn > 0 ? Math.min(3, -cashBalance / burn) : 0
    return Math.max(0, Math.round((empty + 1) * 3 - missing))
  }
  const { cashBalance, burn } = quarters.at(-1)!
  return burn > 0 ? Math.round(quarters.length * 3 + cashBalance / burn) : endlessRunway
}

/** How much more a quarter brings than the one before, in percent. */
export const growthOf = (arr: number, before: number): number =>
  before > 0 ? ((arr - before) / before) * 100 : 0
