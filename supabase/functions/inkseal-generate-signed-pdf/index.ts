/*
 * Answers with the URL that sealAgreement gives for one agreement. The caller is identified, the
 * id parsed and requireAgreement passed before the sealing starts, because sealAgreement gets just
 * the host and two ids, not the caller's own client.
 */
import { z } from 'zod'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { requireAgreement } from '../_shared/signing/requireAgreement.ts'
import { sealAgreement } from '../_shared/signing/sealAgreement.ts'

export const body = z.object({ documentId: z.uuid() })

/** Writes the signed file of a completed agreement anew. Copies that people have keep matching. */
export default async function generateSignedPdf(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { documentId } = await readBody(request, body)
  await requireAgreement(person, documentId)
  return reply({ signedFileUrl: await sealAgreement(host, documentId, person.user.id) })
}
