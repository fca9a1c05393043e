import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'

/** A row of the table that `app.open_outside` opened for a kind of link, without its token. */
export interface OutsideLink {
  id: string
  expires_at: string | null
}

/**
 * The link that a page was opened with. One that never was and one that was revoked get the same
 * answer; that a link has expired is only said to those who have it.
 */
export async function openLink<Link extends OutsideLink>(
  host: FunctionHost,
  kind: string,
  token: string,
): Promise<Link> {
  const data = dataOf(
    await asService(host).rpc('find_outside_link', {
      p_kind: kind,
      p_token: token,
    }),
  )
  const link = data as unknown as Link | null
  if (!link) {
    throw new Refusal(
      404,
      'not_found',
      'This link doesn’t work. Ask whoever sent it for a new one.',
    )
  }
  if (link.expires_at && Date.parse(link.expires_at) <= Date.now()) {
    throw new Refusal(410, 'expired', 'This link has expired. Ask whoever sent it for a new one.')
  }
  return link
}

/** Counts an attempt at something that only the right person knows, and refuses when it is one too many. */
export async function countTry(
  host: FunctionHost,
  link: Pick<OutsideLink, 'id'>,
  purpose: string,
  most?: number,
) {
  const data = dataOf(
    await asService(host).rpc('count_outside_try', {
      p_link_id: link.id,
      p_purpose: purpose,
      ...(most && { p_most: most }),
    }),
  )
  if (!data) throw tooManyTries()
}

export const tooManyTries = () =>
  new Refusal(429, 'locked', 'Too many attempts. Wait 15 minutes, then try again.')
