import { exactSum } from '#lib/number.ts'
import type { FundDeal, FundStage } from '../records/records.ts'

export interface FunnelRow {
  id: string
  name: string
  color: string
  /** Open deals in the stage. */
  count: number
  /** What the fund would put into them, in dollars. */
  value: number
  /** Open deals in this stage or a later one. */
  cumulative: number
  /** Of the stage before, in percent; the first stage has none. */
  conversion?: number
  /** Whether any deal had come as far as the stage before: between empty stages there is nothing to praise. */
  isCompared: boolean
  /** Of the widest bar, in percent. */
  width: number
}

/** How open deals spread over the stages, from the first to the last. */
export function conversionFunnel(
  deals: readonly FundDeal[],
  stages: readonly FundStage[],
): FunnelRow[] {
  const open = deals.filter(({ outcome }) => outcome === 'active')
  const byStage = Map.groupBy(open, ({ stageId }) => stageId)
  let running = open.length
  const rows = [...stages]
    .sort((a, b) => a.order - b.order)
    .map(({ id, name, color }) => {
      const own = byStage.get(id) ?? []
      const cumulative = running
      running -= own.length
      const value = exactSum(own.map(({ checkSize }) => checkSize))
      return { id, name, color, count: own.length, value, cumulative }
    })
  const scale = Math.max(1, ...rows.map(({ cumulative }) => cumulative))
  return rows.map((row, i) => {
    const before = rows[i - 1]?.cumulative
    return {
      ...row,
      isCompared: Boolean(before),
      width: Math.max(20, (row.cumulative / scale) * 100),
      conversion:
        before === undefined
          ? undefined
          : before === 0
            ? 100
            : Math.round((row.cumulative / before) * 100),
    }
  })
}

export const conversionClass = (percent: number) =>
  percent >= 80 ? 'text-success' : percent >= 50 ? 'text-warning' : 'text-destructive'
