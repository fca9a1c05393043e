import { z } from 'zod'
import { publishedUpdate, type StoredUpdate } from '#lib/equity/investorUpdate.ts'
import { type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({ token: z.string().max(200) })

/** A shared investor update, for whoever has its link. */
export default openToOutsiders(async (request, host) => {
  const { token } = await readBody(request, body)
  const share = await openLink<OutsideLink & StoredUpdate>(host, 'investor-update', token)
  return reply(publishedUpdate(share))
})
