import { Buffer } from 'node:buffer'
import { publicFilesAt } from '#lib/publicFiles.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { linkPlace } from '../mail/letterLinks.ts'
import type { Mail } from '../mail/mail.ts'

/** With all pictures together, a mail stays as small as mail servers take it. */
const mostBytes = 5_000_000

/**
 * Puts pictures of the asset library into the mail itself, where this server has no public address from which
 * readers could load them. One that is too large stays out, and its description stands there.
 */
export async function embedPictures(
  host: FunctionHost,
  written: string,
): Promise<{ html: string; pictures: NonNullable<Mail['attachments']> }> {
  const pictures: NonNullable<Mail['attachments']> = []
  const place = requiredEnv(host, 'SUPABASE_URL')
  const html = publicFilesAt(place, written)
  if (linkPlace(host)) return { html, pictures }
  const own = `${place}/storage/v1/object/public/heraldo-assets/`
  let embedded = html
  let room = mostBytes
  for (const address of new Set(html.match(/(?<=\ssrc=")[^"]+/g))) {
    // Read as a browser does: steps out of the folder lead elsewhere on this server.
    if (!URL.parse(address)?.href.startsWith(own)) continue
    const response = await host.fetch(address)
    const file = Buffer.from(await response.arrayBuffer())
    if (!response.ok || file.length > room) continue
    room -= file.length
    const cid = `picture-${pictures.length + 1}@newsletter`
    const contentType = response.headers.get('content-type') ?? 'image/png'
    pictures.push({
      filename: `picture-${pictures.length + 1}.${contentType.split('/')[1]}`,
      contentType,
      content: file.toString('base64'),
      encoding: 'base64',
      cid,
    })
    embedded = embedded.replaceAll(`src="${address}"`, `src="cid:${cid}"`)
  }
  return { html: embedded, pictures }
}
