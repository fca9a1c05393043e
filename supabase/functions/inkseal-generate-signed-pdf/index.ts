import { z } from 'zod'
import type { FunctionHandler } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { caller } from '../_shared/rights/caller.ts'
import { requireAgreement } from '../_shared/signing/requireAgreement.ts'
import { sealAgreement } from '../_shared/signing/sealAgreement.ts'

const body = z.object({ documentId: z.uuid() })

/** Writes the signed file of a completed agreement anew. Copies that people have keep matching. */
const generateSignedPdf: FunctionHandler = async (request, host) => {
  const person = await caller(request, host)
  const { documentId } = await readBody(request, body)
  await requireAgreement(person, documentId)
  return Response.json({ signedFileUrl: await sealAgreement(host, documentId, person.user.id) })
}
export default generateSignedPdf
