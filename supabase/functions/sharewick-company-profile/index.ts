import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

export const body = z.object({ slug: z.string().max(200) })

/** What a company has published about itself. */
export default openToOutsiders(async (request, host) => {
  const { slug } = await readBody(request, body)
  const data = dataOf(await asService(host).rpc('sharewick_public_profile', { p_slug: slug }))
  const [profile] = data
  if (!profile) throw new Refusal(404, 'not_found', 'No company has published a profile here.')
  return reply(profile)
})
