/*
 * Has a model rate up to 20 deals in one request, then keeps the scores whose ids were among the
 * deals sent.
 */
import { z } from 'zod'
import { askAboutDeals, dealSummary } from '../_shared/deals/askAboutDeals.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({ workspaceId: z.uuid(), deals: z.array(dealSummary).min(1).max(20) })

const answer = z.object({
  scores: z.array(
    z.object({
      id: z.string(),
      score: z.number().min(0).max(100),
      reason: z.string().trim().min(1).max(300),
    }),
  ),
})

/** How likely each of some open deals is to be won, with the reason. */
export default async function scoreDeals(request: Request, host: FunctionHost) {
  const { workspaceId, deals } = await readBody(request, body)
  const { scores } = await askAboutDeals(request, host, {
    app: 'dealwright',
    workspaceId,
    task: 'Judge for each of these sales deals how likely it is to be won, from 0 to 100, and give the main reason in one short sentence. Use nothing but the figures given.',
    about: deals,
    answer,
  })
  // The schema takes any string as an id, so strangers are dropped here: with a and b sent and a
  // and c scored, only a is returned. A deal can therefore come back without a score.
  const known = new Set(deals.map(({ id }) => id))
  return reply({ scores: scores.filter(({ id }) => known.has(id)) })
}
