import { z } from 'zod'
import type { OfferlyPage } from '#lib/offerly/page.ts'
import { asHolder, asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { signFiles } from '../_shared/files/signFiles.ts'
import { isFileOf } from '../_shared/files/storedPath.ts'
import { keyedDigest } from '../_shared/outside/codes.ts'
import { type OutsideLink, openLink } from '../_shared/outside/links.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { bearer } from '../_shared/rights/caller.ts'
import { callerNetwork } from '../_shared/rights/callerAddress.ts'

const token = z.string().max(100)

interface PageLink extends OutsideLink {
  workspace_id: string
}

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
  const link = await openLink<PageLink>(host, 'offerly', asked.token)
  const { id: p_link_id, workspace_id } = link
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
  // Whoever sent the link tries it first, and it would look as if the customer had read it.
  const own = bearer(request)
  const { data: isOwn } = own
    ? await asHolder(host, own)
        .from('offerly_shared_links')
        .select('id')
        .eq('id', link.id)
        .maybeSingle()
    : { data: null }
  const visit = {
    p_link_id,
    p_visitor: isOwn ? '' : p_visitor,
    p_session: session,
    p_referrer: referrer,
  }
  const page = dataOf(await db.rpc('offerly_open_page', visit)) as unknown as OfferlyPage
  /** A text can name any file of the workspace, and visitors get those of its sales pages alone. */
  const isOnPage = (path: string) =>
    isFileOf(workspace_id, path) && path.startsWith(`${workspace_id}/offerly/`)
  return reply({
    ...page,
    sections: page.sections.map((section) => ({
      ...section,
      body: section.body && signFiles(host, isOnPage, section.body),
    })),
  })
})
