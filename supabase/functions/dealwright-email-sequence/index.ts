import { z } from 'zod'
import { askAboutDeals, dealSummary } from '../_shared/deals/askAboutDeals.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({
  workspaceId: z.uuid(),
  deal: dealSummary,
  sequenceGoal: z.string().trim().max(500).optional(),
  stepCount: z.int().min(1).max(8).optional(),
})

const answer = z.object({
  steps: z
    .array(
      z.object({
        subject: z.string().trim().min(1).max(300),
        body: z.string().trim().min(1).max(5000),
        delayDays: z.int().min(0).max(60),
      }),
    )
    .min(1)
    .max(8),
})

/** A series of follow-up mails for a deal, for its author to read and change. */
export default async function writeSequence(request: Request, host: FunctionHost) {
  const { workspaceId, deal, sequenceGoal, stepCount = 4 } = await readBody(request, body)
  // Only what its customer knows, too: a model repeats what it has read, and notes hold the lowest price.
  const { title, companyName, contactName, daysSinceLastActivity } = deal
  const { steps } = await askAboutDeals(request, host, {
    app: 'dealwright',
    workspaceId,
    task: `Write ${stepCount} short follow-up mails to this deal's customer, each in plain words with one clear question. "delayDays" counts the days after the mail before. Use {contact.firstName}, {deal.title}, {deal.company} and {sender.name} where they fit, and no other signs in braces. Invent no facts, prices or dates.`,
    about: {
      goal: sequenceGoal || 'Move the deal on to its next stage',
      deal: { title, companyName, contactName, daysSinceLastActivity },
    },
    answer,
  })
  const estimatedDuration = steps.reduce((days, { delayDays }) => days + delayDays, 0)
  return reply({ sequence: { steps, estimatedDuration } })
}
