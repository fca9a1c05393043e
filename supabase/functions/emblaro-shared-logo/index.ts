/*
 * Finds a logo by its public slug and gives its name and SVG code.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

export const body = z.object({ slug: z.string().max(1000) })

/** A logo that its workspace shows to everyone, and nothing else of it. */
export default openToOutsiders(async (request, host) => {
  const { slug } = await readBody(request, body)
  // The service client isn't held back by row-level security, so the filter on is_public is what
  // hides a logo: one that is no longer shown keeps its slug. An unknown slug and a hidden logo
  // both give null and the same 404.
  const logo = dataOf(
    await asService(host)
      .from('emblaro_logos')
      .select('name, svg_code')
      .eq('public_slug', slug)
      .eq('is_public', true)
      .maybeSingle(),
  )
  if (!logo) throw new Refusal(404, 'not_found', 'This logo is no longer shown.')
  return reply({ name: logo.name, svg: logo.svg_code })
})
