/*
 * Mails a reminder for an open agreement, to one signer or to several. Ownership is checked before
 * the service client reads the status, and a status other than pending or in_progress ends in a
 * 409 before any mail is asked for.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { answerOf, mailSigners } from '../_shared/signing/mailSigners.ts'
import { requireOwnAgreement } from '../_shared/signing/requireAgreement.ts'

export const body = z.object({
  action: z.literal('send_now'),
  payload: z.object({
    documentId: z.uuid(),
    /** Without it, everyone whose turn it is. */
    signerId: z.uuid().optional(),
    message: z.string().max(2000).optional(),
  }),
})

/** Reminds signers at once, whatever the schedule says. */
export default async function remind(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { documentId, signerId, message } = (await readBody(request, body)).payload
  await requireOwnAgreement(person, documentId)
  const data = dataOf(
    await asService(host).from('inkseal_documents').select('status').eq('id', documentId).single(),
  )
  if (!['pending', 'in_progress'].includes(data.status)) {
    throw new Refusal(409, 'not_open', 'This agreement is not open for signing.')
  }
  // One id becomes a list of one. Without an id this stays undefined rather than an empty list,
  // which would name nobody instead of lifting the restriction.
  const only = signerId ? [signerId] : undefined
  return reply(answerOf(await mailSigners(host, documentId, { only, message, isReminder: true })))
}
