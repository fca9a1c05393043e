import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { sessionDigest } from '../_shared/outside/codes.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { act, actInCeremony, type Entry } from '../_shared/signing/ceremony.ts'
import { proof, proveIdentity } from '../_shared/signing/proveIdentity.ts'

const place = z.union([z.object({ in_person: z.uuid() }), z.object({ document_id: z.uuid() })])
/** What a code has opened, for a signer of whom the sender asks one. */
const session = z.object({ session: z.string().max(200).optional() })
export const body = place.and(session).and(z.union([proof, act]))

/**
 * The same ceremony inside the app: for the signer who has been given this device, or for a signed-in
 * person who is a signer.
 */
export default async function signHere(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { session, ...what } = await readBody(request, body)
  const entry: Entry = {
    ...('in_person' in what ? { in_person: what.in_person } : { document_id: what.document_id }),
    user_id: person.user.id,
    session: session && sessionDigest(host, session),
  }
  return what.action === 'request_code' || what.action === 'prove'
    ? reply(await proveIdentity(host, await tokenOf(host, entry), entry, what))
    : actInCeremony(request, host, entry, what)
}

/** The link of whoever has come, which their codes belong to. It never leaves the server. */
async function tokenOf(host: FunctionHost, entry: Entry): Promise<string> {
  const { data, error } = await asService(host).rpc('inkseal_entered_link', {
    p_entry: { ...entry },
  })
  if (error) throw databaseRefusal(error)
  return data
}
