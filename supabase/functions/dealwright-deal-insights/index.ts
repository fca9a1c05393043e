/*
 * Has a model assess a single deal for a salesperson. The checked body goes to `askAboutDeals`
 * with a task and the `answer` schema, and the result is returned under `insights`.
 */
import { z } from 'zod'
import { askAboutDeals, dealSummary } from '../_shared/deals/askAboutDeals.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({ workspaceId: z.uuid(), deal: dealSummary })

/**
 * Trimmed before it is measured, so a line of nothing but blanks fails.
 */
const line = z.string().trim().min(1).max(400)
/**
 * The list of risks may be empty, but at least one next step is needed.
 */
const answer = z.object({
  summary: z.string().trim().min(1).max(1000),
  risks: z.array(line).max(6),
  nextSteps: z.array(line).min(1).max(6),
})

/** Where a deal stands, what may go wrong, and what to do next. */
export default async function readDeal(request: Request, host: FunctionHost) {
  const { workspaceId, deal } = await readBody(request, body)
  const insights = await askAboutDeals(request, host, {
    app: 'dealwright',
    workspaceId,
    task: 'Help a salesperson with this deal: say in two or three sentences where it stands, name its risks, and suggest the next steps. Use nothing but what is given, and invent no facts.',
    about: deal,
    answer,
  })
  return reply({ insights })
}
