/*
 * Asks the `purselo-ai` function for a score, a memo or insights, told apart by `action`. For a
 * score or a memo, one deal goes out through `describeDeal` and the answer is handed to
 * `changeDeal`. Insights send the sums of `pipelineSummary` and write nothing back to the records.
 */
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundDeal } from '../records/records.ts'
import { describeDeal, pipelineSummary } from './dealSummary.ts'

/** Scores a deal and keeps the score with it. */
export function useDealScore(deal: FundDeal) {
  // The deal is bound when the hook is called, so callers run it with `undefined`. The callback
  // writes to that same `deal.id`.
  const { workspaceId = '', stages, changeDeal } = useDealFlowState()
  return useAiCall(
    (_: undefined, signal) =>
      callFunction(
        'purselo-ai',
        { action: 'score', workspaceId, deal: describeDeal(deal, stages) },
        signal,
      ),
    ({ score, breakdown, reasoning }) =>
      changeDeal(deal.id, { ai_score: score, ai_details: { breakdown, reasoning } as never }),
  )
}

/** Drafts a memo, which is kept beside the deal's own. */
export function useDealMemo(deal: FundDeal) {
  const { workspaceId = '', stages, changeDeal } = useDealFlowState()
  return useAiCall(
    (_: undefined, signal) =>
      callFunction(
        'purselo-ai',
        { action: 'memo', workspaceId, deal: describeDeal(deal, stages) },
        signal,
      ),
    ({ text }) => changeDeal(deal.id, { drafted_memo: text }),
  )
}

/** Reads the whole pipeline. */
export function usePipelineInsights() {
  const { workspaceId = '', stages } = useDealFlowState()
  // Here the deals come with `run`, while the stages come from the state.
  return useAiCall((deals: readonly FundDeal[], signal) =>
    callFunction(
      'purselo-ai',
      { action: 'insights', workspaceId, ...pipelineSummary(deals, stages) },
      signal,
    ),
  )
}
