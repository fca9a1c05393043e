import type { Deal } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { useDesk } from './desk.ts'

/**
 * Moves a deal to another stage, before another deal or at its end. The last stage is that of the deals that were won, so
 * it asks whether this one was: left open there, it would count as still to be sold.
 */
export function useStageMove() {
  const { stages, moveDeal } = useCrm()
  const { ask } = useDesk()
  return (deal: Deal, stageId: string, before?: string) => {
    moveDeal(deal.id, stageId, before)
    const { pipelineId } = stages.find(({ id }) => id === stageId) ?? {}
    const last = stages.findLast((stage) => stage.pipelineId === pipelineId)
    if (deal.outcome === 'open' && deal.stageId !== stageId && last?.id === stageId) {
      ask({ kind: 'outcome', dealId: deal.id, outcome: 'won' })
    }
  }
}
