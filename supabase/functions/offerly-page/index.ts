import { z } from 'zod'
import type { OfferlyPage } from '#lib/offerly/page.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { callerNetwork } from '../_shared/rights/callerAddress.ts'

const token = z.string().max(100)

export const body = z.union([
  z.object({
    token,
    view: z.uuid(),
    /** For how long each section has been in front. */
    seconds: z.record(z.uuid(), z.number().int().min(0).max(86_400)),
  }),
  z.object({ token, saved: z.enum(['pdf']) }),
  z.object({
    token,
    session: z.string().max(100).optional(),
    referrer: z.string().max(2000).optional(),
  }),
])

/** A sales page for whoever has its link, as it is published now, and what they tell of their reading. */
export default openToOutsiders(async (request, host) => {
  const asked = await readBody(request, body)
  const { id: p_link_id } = await openLink(host, 'offerly', asked.token)
  const db = asService(host)
  const p_visitor = keyedDigest(host, `visitor ${callerNetwork(request)}`).slice(0, 32)
  if ('view' in asked) {
    const { view, seconds } = asked
    dataOf(await db.rpc('offerly_note_reading', { p_link_id, p_view_id: view, p_seconds: seconds }))
    return reply({})
  }
  if ('saved' in asked) {
    dataOf(await db.rpc('offerly_note_download', { p_link_id, p_visitor, p_format: asked.saved }))
    return reply({})
  }
  const { session, referrer } = asked
  const visit = { p_link_id, p_visitor, p_session: session, p_referrer: referrer }
  return reply(dataOf(await db.rpc('offerly_open_page', visit)) as unknown as OfferlyPage)
})
