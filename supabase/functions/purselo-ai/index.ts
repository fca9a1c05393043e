import { z } from 'zod'
import { askAboutDeals, dealSummary } from '../_shared/deals/askAboutDeals.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

const workspaceId = z.uuid()

export const body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('score'), workspaceId, deal: dealSummary }),
  z.object({ action: z.literal('memo'), workspaceId, deal: dealSummary }),
  /** Sums of the whole pipeline, and the deals that stand out in it. */
  z.object({
    action: z.literal('insights'),
    workspaceId,
    pipeline: dealSummary,
    deals: z.array(dealSummary).max(60),
  }),
])

const points = z.number().min(0).max(25)
const score = z.object({
  breakdown: z.object({
    sector_momentum: points,
    stage_fit: points,
    valuation_signals: points,
    deal_quality: points,
  }),
  reasoning: z.string().trim().min(1).max(1000),
})
const written = z.object({ text: z.string().trim().min(1).max(60_000).describe('Markdown') })
const honest =
  'Use nothing but what is given: invent no facts, names or figures, and say what is missing. Amounts are in US dollars.'

/** Scores a fund's deal, drafts its memo, or reads the whole pipeline. */
export default async function readDeals(request: Request, host: FunctionHost) {
  const asked = await readBody(request, body)
  const call = { app: 'purselo', workspaceId: asked.workspaceId } as const
  if (asked.action === 'score') {
    const { breakdown, reasoning } = await askAboutDeals(request, host, {
      ...call,
      task: `Judge this deal for a venture fund. Give from 0 to 25 points each for the momentum of its sector, for how its stage and round fit together, for its valuation, and for the quality of the deal as its memo describes it. Explain the points in two or three sentences. ${honest}`,
      about: asked.deal,
      answer: score,
    })
    const total = Object.values(breakdown).reduce((sum, part) => sum + part, 0)
    return reply({ score: Math.round(total), breakdown, reasoning })
  }
  if (asked.action === 'memo') {
    const { text } = await askAboutDeals(request, host, {
      ...call,
      task: `Draft an investment memo about this deal for a fund's committee, in Markdown with a heading for each part: summary, company, market, terms, risks, open questions, recommendation. ${honest}`,
      about: asked.deal,
      answer: written,
    })
    return reply({ text })
  }
  const { text } = await askAboutDeals(request, host, {
    ...call,
    task: `Advise the partners of a venture fund on their pipeline, in Markdown: where deals get stuck, which ones need a decision now, and what to do this week. Name deals by their titles. Be short. ${honest}`,
    about: { pipeline: asked.pipeline, deals: asked.deals },
    answer: written,
  })
  return reply({ text })
}
