import { type Deal, halfUp, sumOf } from './deal.ts'
import {
  averageValue,
  cycleOrZero,
  isCycleKnown,
  isLost,
  isOpen,
  isWon,
  meanOf,
} from './figures.ts'

export interface LeadSource {
  id: string
  name: string
  color: string
  icon: string
  /** In the currency of the sums. */
  monthlyCost: number
  isActive: boolean
  position: number
}

/**
 * Joins the list only when some deal falls to it. Its cost of 0 keeps it from getting a return or
 * a cost per deal.
 */
const unattributed: LeadSource = {
  id: '__none__',
  name: 'Unattributed',
  color: '#6b7280',
  icon: 'help-circle',
  monthlyCost: 0,
  isActive: true,
  position: 99,
}

export interface SourceRoi {
  source: LeadSource
  totalDeals: number
  openDeals: number
  pipelineValue: number
  wonDeals: number
  wonRevenue: number
  lostDeals: number
  totalCycleDays: number
  closedCount: number
  winRate: number
  avgDealSize: number
  avgCycleDays: number
  /**
   * These three are absent, not 0, when the source costs nothing. The costs per deal and per win
   * also need at least one of them to divide by.
   */
  roi?: number
  costPerDeal?: number
  costPerWin?: number
}

/** What each source of leads brings for a year of its cost. Hand in the deals of one year. */
export function computeSourceRoi(
  sources: readonly LeadSource[],
  deals: readonly Deal[],
): SourceRoi[] {
  const ids = new Set(sources.map(({ id }) => id))
  const held = Map.groupBy(deals, ({ sourceId = '' }) =>
    ids.has(sourceId) ? sourceId : unattributed.id,
  )
  return [...sources, ...(held.has(unattributed.id) ? [unattributed] : [])]
    .map((source): SourceRoi => {
      const own = held.get(source.id) ?? []
      const [open, won, lost] = [own.filter(isOpen), own.filter(isWon), own.filter(isLost)]
      // Only these enter the cycle figures, so `closedCount` may be smaller than won and lost
      // together, which the win rate uses.
      const dated = own.filter((deal) => !isOpen(deal) && deal.closedAt && isCycleKnown(deal))
      const wonRevenue = sumOf(won)
      // At 100 a month the year costs 1,200: a won revenue of 3,000 gives a return of 150 percent,
      // and six deals cost 200 each.
      const cost = source.monthlyCost * 12
      const closed = won.length + lost.length
      return {
        source,
        totalDeals: own.length,
        openDeals: open.length,
        pipelineValue: sumOf(open),
        wonDeals: won.length,
        wonRevenue,
        lostDeals: lost.length,
        totalCycleDays: dated.reduce((sum, deal) => sum + cycleOrZero(deal), 0),
        closedCount: dated.length,
        winRate: closed ? (won.length / closed) * 100 : 0,
        avgDealSize: averageValue(won),
        avgCycleDays: halfUp(meanOf(dated, cycleOrZero)),
        ...(cost > 0 && {
          roi: ((wonRevenue - cost) / cost) * 100,
          ...(own.length > 0 && { costPerDeal: cost / own.length }),
          ...(won.length > 0 && { costPerWin: cost / won.length }),
        }),
      }
    })
    .sort((a, b) => b.wonRevenue - a.wonRevenue)
}
