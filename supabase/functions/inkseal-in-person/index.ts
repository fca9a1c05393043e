/*
 * Starts a signing session on one device and answers with the id that the database function
 * returns. The ownership check comes before the agreement is opened, and the opening before the
 * session, so a throw at either step means that no session is started.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { requireOwnAgreement } from '../_shared/signing/requireAgreement.ts'
import { openAgreement } from '../_shared/signing/sendAgreement.ts'

export const body = z.object({
  document_id: z.uuid(),
  device: z.object({
    userAgent: z.string().max(500),
    screenWidth: z.number(),
    screenHeight: z.number(),
  }),
})

/** Begins to hand a device from signer to signer. Nobody gets mail for it. */
export default async function startInPerson(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { document_id: id, device } = await readBody(request, body)
  await requireOwnAgreement(person, id)
  await openAgreement(host, id, person.user.id)
  // Called with the service client, so the user has to be named in p_user_id.
  const { data, error } = await asService(host).rpc('inkseal_start_session', {
    p_document_id: id,
    p_user_id: person.user.id,
    p_device: device,
  })
  if (error) throw databaseRefusal(error)
  return reply({ id: data })
}
