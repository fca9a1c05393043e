import type { ObjectFiles } from './objectFiles.ts'
import type { StoredObject } from './objectStore.ts'

/**
 * Types that a browser shows without running anything in them. None of them has a "+", as all kinds of
 * XML do, or a comma: of several types in one header the browser takes the last.
 */
const harmless = /^((image|audio|video)\/[\w.-]+|application\/pdf|text\/plain)\s*(;[^,]*)?$/

/**
 * Sends a stored object, or the part of it that a media player asks for. Whatever someone once
 * uploaded must not act as a page of this origin: other types are handed over as downloads and,
 * where they are shown all the same, without scripts and without an origin.
 */
export function sendObject(
  request: Request,
  { name, version, metadata }: StoredObject,
  files: ObjectFiles,
  { downloadAs, name: knownAs }: { downloadAs?: string; name?: string } = {},
): Response {
  const { size, mimetype, cacheControl, eTag } = metadata
  const inline = downloadAs === undefined && harmless.test(mimetype)
  const fileName = downloadAs || knownAs || name.split('/').at(-1)!
  const headers = new Headers({
    'accept-ranges': 'bytes',
    'cache-control': cacheControl,
    'content-disposition': `${inline ? 'inline' : 'attachment'}; filename*=UTF-8''${encodeFileName(fileName)}`,
    'content-type': mimetype,
    etag: eTag,
    'x-content-type-options': 'nosniff',
  })
  if (!inline) {
    headers.set(
      'content-security-policy',
      "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:",
    )
  }
  if (request.headers.get('if-none-match') === eTag) {
    return new Response(null, { status: 304, headers })
  }

  const part = partOf(request.headers.get('range'), size)
  if (part && part.first >= size) {
    return new Response(null, { status: 416, headers: { 'content-range': `bytes */${size}` } })
  }
  const { first, last } = part ?? { first: 0, last: size - 1 }
  headers.set('content-length', String(last - first + 1))
  if (part) headers.set('content-range', `bytes ${first}-${last}/${size}`)
  return new Response(request.method === 'HEAD' ? null : files.read(version, first, last), {
    status: part ? 206 : 200,
    headers,
  })
}

/** The one stretch of bytes that a request asks for; several at once get the whole object instead. */
function partOf(range: string | null, size: number): { first: number; last: number } | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (from) {
    const last = to ? Math.min(Number(to), size - 1) : size - 1
    return last < Number(from) && Number(from) < size ? undefined : { first: Number(from), last }
  }
  return to ? { first: Math.max(size - Number(to), 0), last: size - 1 } : undefined
}

const encodeFileName = (name: string): string =>
  encodeURIComponent(name).replace(
    /['()*]/g,
    (char) => `%${char.charCodeAt(0).toString(16).toUpperCase()}`,
  )
