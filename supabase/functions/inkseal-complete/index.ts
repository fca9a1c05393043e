import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { countLetter } from '../_shared/mail/countLetter.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { readCertificate } from '../_shared/signing/certificate.ts'
import { checkFiles } from '../_shared/signing/checkFiles.ts'
import { mailCopy } from '../_shared/signing/mailCopy.ts'
import { requireAgreement } from '../_shared/signing/requireAgreement.ts'

export const body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('generate_certificate'),
    payload: z.object({ documentId: z.uuid() }),
  }),
  z.object({
    action: z.literal('send_signed_copy'),
    payload: z.object({
      documentId: z.uuid(),
      recipientEmail: z.string().trim().toLowerCase(),
      recipientName: z.string().optional(),
    }),
  }),
])

/** What proves that an agreement was signed, to read or to get by mail. */
export default async function complete(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { action, payload } = await readBody(request, body)
  await requireAgreement(person, payload.documentId)
  if (action === 'generate_certificate') {
    const { certificate, document } = await readCertificate(host, payload.documentId)
    return reply({
      certificate: { ...certificate, files: await checkFiles(host, document) },
    })
  }

  // A signed agreement goes to the people who are part of it, and to nobody whom a caller names.
  const data = dataOf(
    await asService(host)
      .from('inkseal_signers')
      .select('email')
      .eq('document_id', payload.documentId),
  )
  const known = [person.user.email, ...data.map(({ email }) => email)]
  if (!known.some((email) => email?.trim().toLowerCase() === payload.recipientEmail)) {
    throw new Refusal(
      403,
      'forbidden',
      'Copies go to the agreement’s signers and to yourself only.',
    )
  }
  await countLetter(host, { to: payload.recipientEmail, senderId: person.user.id })
  const isSent = await mailCopy(host, payload.documentId, payload.recipientEmail)
  return reply(isSent ? { success: true } : { success: false, error: 'No mail server is set up.' })
}
