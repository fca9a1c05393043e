import { exactSum } from '#lib/number.ts'
import type { FundDeal, FundStage } from '../records/records.ts'

/** What a model is told of one deal. */
export const toDealAiSummary = ({
  title,
  companyName,
  sector,
  roundType,
  checkSize,
  valuation,
  leadInvestor,
  stageId,
  probability,
  thesisTags,
  memo,
  icStatus,
  daysInStage,
}: FundDeal) => ({
  title,
  companyName,
  sector,
  roundType,
  checkSize,
  valuation,
  leadInvestor,
  stage: stageId,
  probability,
  thesisTags,
  memo,
  icStatus,
  daysInStage,
})

/** The name as well: a stage of the fund's own has an id that says nothing. */
export const describeDeal = (deal: FundDeal, stages: readonly FundStage[]) => ({
  ...toDealAiSummary(deal),
  stageName: stages.find(({ id }) => id === deal.stageId)?.name,
})

const most = 15

/** The sums of a pipeline, and the deals that stand out in it: thousands would be cut in the middle of the list. */
export function pipelineSummary(deals: readonly FundDeal[], stages: readonly FundStage[]) {
  const open = deals.filter(({ outcome }) => outcome === 'active')
  const byStage = Map.groupBy(open, ({ stageId }) => stageId)
  const first = (order: (a: FundDeal, b: FundDeal) => number) => open.toSorted(order).slice(0, most)
  const standingOut = new Set([
    ...first((a, b) => b.checkSize - a.checkSize),
    ...first((a, b) => b.daysInStage - a.daysInStage),
    ...first((a, b) => b.probability - a.probability),
  ])
  return {
    pipeline: {
      openDeals: open.length,
      invested: deals.filter(({ outcome }) => outcome === 'invested').length,
      passed: deals.filter(({ outcome }) => outcome === 'passed').length,
      stages: stages.map(({ id, name }) => {
        const own = byStage.get(id) ?? []
        const days = own.reduce((sum, { daysInStage }) => sum + daysInStage, 0)
        return {
          name,
          deals: own.length,
          checkSizes: exactSum(own.map(({ checkSize }) => checkSize)),
          averageDaysInStage: own.length ? Math.round(days / own.length) : 0,
        }
      }),
    },
    deals: [...standingOut].map((deal) => {
      const { memo, ...summary } = describeDeal(deal, stages)
      return { ...summary, memo: memo?.slice(0, 500) }
    }),
  }
}
