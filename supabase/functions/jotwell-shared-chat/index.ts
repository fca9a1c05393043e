/*
 * Answers a link token with the chat it opens. The token is first resolved to a link of the kind
 * 'chat', then the database reads the chat by the link's id, and an empty result becomes a 404.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { callerAddress } from '../_shared/rights/callerAddress.ts'

export const body = z.object({ token: z.string().min(1).max(200) })

/** A chat for whoever has its link: what was said, and nothing of who said it. */
export default openToOutsiders(async (request, host) => {
  const { token } = await readBody(request, body)
  const link = await openLink(host, 'chat', token)
  // The viewer is passed as a keyed digest of link and address, not as the address itself. The
  // link id is part of it, so one address gives different values on different links.
  const data = dataOf(
    await asService(host).rpc('read_shared_chat', {
      p_link_id: link.id,
      p_viewer: keyedDigest(host, `view ${link.id} ${callerAddress(request) ?? ''}`),
    }),
  )
  if (!data) {
    throw new Refusal(404, 'not_found', 'This chat is no longer shared. Ask whoever sent the link.')
  }
  return reply(data)
})
