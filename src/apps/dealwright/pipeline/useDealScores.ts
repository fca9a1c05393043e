/*
 * Sends open deals with a few facts about each to a scoring function and keeps the answers in
 * memory, by deal id. scoreDeals picks the deals and starts the call; the first callback builds
 * the request, the second merges the answer into the map.
 */
import { useState } from 'react'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { byDeal, type Deal, daysFrom } from '#lib/deals/deal.ts'
import { latestOf } from '#lib/deals/health.ts'
import { useCrm } from '../records/crm.ts'

export interface DealScore {
  id: string
  score: number
  reason: string
}

const most = 20
const pause = 30_000

/** A model's judgement of some deals in view. What it said of others stays. */
export function useDealScores() {
  const { workspaceId = '', stages, activities } = useCrm()
  const [scores, setScores] = useState<ReadonlyMap<string, DealScore>>(new Map())
  // Set only when an answer arrives, so a failed call doesn't start the pause.
  const [scoredAt, setScoredAt] = useState(0)
  const call = useAiCall(
    (deals: readonly Deal[], signal) => {
      // One moment for all deals, so that their days are counted alike.
      const now = Date.now()
      const held = byDeal(activities)
      return callFunction(
        'dealwright-deal-score',
        {
          workspaceId,
          deals: deals.map((deal) => {
            // A deal without activities sends a count of 0 and no daysSinceLastActivity at all.
            const own = held.get(deal.id) ?? []
            const latest = latestOf(own)
            const { id, title, value, currency, probability, priority, outcome, labels } = deal
            return {
              ...{ id, title, value, currency, probability, priority, outcome, labels },
              companyName: deal.companyName,
              daysInPipeline: daysFrom(deal.createdAt, now),
              activityCount: own.length,
              ...(latest && { daysSinceLastActivity: daysFrom(latest, now) }),
              stagePosition: Math.max(
                0,
                stages.findIndex((stage) => stage.id === deal.stageId),
              ),
              totalStages: stages.length,
            }
          }),
        },
        signal,
      )
    },
    (answer, deals) => {
      setScoredAt(Date.now())
      // The answer may cover fewer deals than were sent, and then the message gives both numbers.
      const { length } = answer.scores
      toast.success(
        length < deals.length
          ? `Judged ${length} of ${counted(deals.length, 'deal')}`
          : `Judged ${counted(length, 'deal')}`,
      )
      // Later entries win in a Map, so a new score replaces the old one of the same deal.
      setScores(new Map([...scores, ...answer.scores.map((each) => [each.id, each] as const)]))
    },
  )
  return {
    scores,
    scoring: call,
    scoreDeals(deals: readonly Deal[]) {
      // Closed deals are left out before the cut, so they take none of the twenty places.
      const open = deals.filter(({ outcome }) => outcome === 'open').slice(0, most)
      if (open.length > 0 && Date.now() - scoredAt >= pause) call.run(open)
    },
  }
}
