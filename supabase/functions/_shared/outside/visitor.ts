import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { bearer } from '../rights/caller.ts'
import { callerAddress } from '../rights/callerAddress.ts'
import { sessionDigest } from './codes.ts'
import type { OutsideLink } from './links.ts'

/** Whoever proved by code that a link of this kind is theirs; anyone else is refused with 401. */
export async function visitor<Link extends OutsideLink>(
  request: Request,
  host: FunctionHost,
  kind: string,
): Promise<Link & { proved_email: string }> {
  const token = bearer(request)
  if (token) {
    const data = dataOf(
      await asService(host).rpc('find_outside_session', {
        p_kind: kind,
        p_digest: sessionDigest(host, token, callerAddress(request)),
      }),
    )
    if (data) return data as unknown as Link & { proved_email: string }
  }
  throw new Refusal(401, 'unauthorized', 'Please verify your email again.')
}
