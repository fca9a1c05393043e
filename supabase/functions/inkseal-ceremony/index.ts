import { z } from 'zod'
import { mailServer } from '../_shared/mail/smtp.ts'
import { sessionDigest } from '../_shared/outside/codes.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { bearer } from '../_shared/rights/caller.ts'
import { act, actInCeremony } from '../_shared/signing/ceremony.ts'
import { proof, proveIdentity } from '../_shared/signing/proveIdentity.ts'

export const body = z.object({ token: z.string().max(200) }).and(z.union([proof, act]))

/** The signer's page behind a link, from the first look to the signature. */
export default openToOutsiders(async (request, host) => {
  const { token, ...what } = await readBody(request, body)
  const session = bearer(request)
  const entry = {
    token,
    session: session && sessionDigest(host, session),
    can_mail: mailServer(host.env) !== undefined,
  }
  return what.action === 'request_code' || what.action === 'prove'
    ? reply(await proveIdentity(host, token, entry, what))
    : actInCeremony(request, host, entry, what)
})
