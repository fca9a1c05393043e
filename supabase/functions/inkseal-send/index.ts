import { z } from 'zod'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { requireOwnAgreement } from '../_shared/signing/requireAgreement.ts'
import { sendAgreement } from '../_shared/signing/sendAgreement.ts'

export const body = z.object({ document_id: z.uuid() })

/** Opens an agreement for signing and mails the links to those whose turn it is. */
export default async function send(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { document_id: id } = await readBody(request, body)
  await requireOwnAgreement(person, id)
  return reply(await sendAgreement(host, id, person.user.id))
}
