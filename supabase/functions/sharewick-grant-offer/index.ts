import { z } from 'zod'
import { openOffer } from '../_shared/equity/offer.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

export const body = z.object({ token: z.string().max(200) })

/** The terms of an offered grant, for whoever has its link. */
export default openToOutsiders(async (request, host) => {
  const { token } = await readBody(request, body)
  return reply((await openOffer(host, token)).offer)
})
