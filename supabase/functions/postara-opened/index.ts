/*
 * Serves a fixed GIF and, when the key in the address carries a valid proof for "open", records
 * the opening with the reader's user agent. A bad key changes nothing in the answer.
 */
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openingMark } from '../_shared/mail/box/writeOwnLetter.ts'
import { isProof, readLinkKey } from '../_shared/mail/letterLinks.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'

const dot = Uint8Array.from(
  atob('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'),
  (character) => character.charCodeAt(0),
)

/** The picture in a letter whose sender asked to hear when it is opened. */
export default openToOutsiders(async (request, host) => {
  // Where no key can be read, the empty object leaves id and proof undefined and the note is
  // skipped.
  const { id, proof } = readLinkKey(new URL(request.url).searchParams.get('key') ?? '') ?? {}
  if (id && proof && isProof(proof, { mark: openingMark(host) }, 'open')) {
    const p_user_agent = request.headers.get('user-agent') ?? ''
    dataOf(await asService(host).rpc('postara_note_opening', { p_send_id: id, p_user_agent }))
  }
  return new Response(dot, { headers: { 'content-type': 'image/gif' } })
})
