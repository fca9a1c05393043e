import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal } from '../_shared/reply.ts'

const body = z.object({ slug: z.string().max(200) })

/** What a company has published about itself. */
export default openToOutsiders(async (request, host) => {
  const { slug } = await readBody(request, body)
  const { data, error } = await asService(host).rpc('sharewick_public_profile', { p_slug: slug })
  if (error) throw error
  const [profile] = data
  if (!profile) throw new Refusal(404, 'not_found', 'No company has published a profile here.')
  return Response.json(profile)
})
