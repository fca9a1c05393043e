import type { Deal } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { useDesk } from './desk.ts'

/**
 * Moves a deal to another stage, before another deal or at its end. The last stage is that of the deals that were won:
 * it takes this one once somebody says that it was, and else the deal stays where it is.
 */
export function useStageMove() {
  const { allStages, moveDeal } = useCrm()
  const { ask } = useDesk()
  return (deal: Deal, stageId: string, before?: string) => {
    const { pipelineId } = allStages.find(({ id }) => id === stageId) ?? {}
    const last = allStages.findLast((stage) => stage.pipelineId === pipelineId)
    if (deal.outcome !== 'won' && deal.stageId !== stageId && last?.id === stageId) {
      ask({ kind: 'outcome', dealId: deal.id, outcome: 'won' })
    } else moveDeal(deal.id, stageId, before)
  }
}
