/*
 * Turns the address of a page into one that can be shown in a frame. resolveEmbed tries YouTube,
 * Vimeo, Loom, Figma and Google Maps in turn, and the first match returns; any other http or https
 * address passes through trimmed, under the provider 'embed'. The options for playing reach only
 * YouTube and Vimeo, by way of withQuery.
 */
import { readNumber } from '#lib/read.ts'
import type { Values } from '../model/slide.ts'

export interface EmbedInfo {
  provider: 'youtube' | 'vimeo' | 'loom' | 'figma' | 'google-maps' | 'embed'
  embedUrl: string
  videoId?: string
  icon?: 'loom' | 'figma' | 'map'
}

/** Where each service shows its content in a frame. */
const hosts = {
  youtube: 'www.youtube.com',
  vimeo: 'player.vimeo.com',
  loom: 'www.loom.com',
  figma: 'www.figma.com',
  maps: 'maps.google.com',
}

const isAt = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`)

export function youtubeVideoId(url: URL): string | undefined {
  const { hostname, pathname, searchParams } = url
  // A short address has the id as its path. Elsewhere the v parameter wins over a path such as
  // /shorts/ID.
  const found = isAt(hostname, 'youtu.be')
    ? pathname.slice(1)
    : isAt(hostname, 'youtube.com') || isAt(hostname, 'youtube-nocookie.com')
      ? (searchParams.get('v') ?? /^\/(?:embed|shorts|live|v)\/([^/]+)/.exec(pathname)?.[1])
      : undefined
  // The id goes into an address unencoded, so the whole of it must be letters, digits, underscores
  // or hyphens. Without a fitting id, resolveEmbed carries on and ends at the plain 'embed'.
  return found && /^[\w-]{6,20}$/.test(found) ? found : undefined
}

const withQuery = (address: string, query: [name: string, value: string | false | 0][]) => {
  // Drops false, 0 and empty values, so callers can write a condition in place of a value.
  const set = query.filter((each): each is [string, string] => Boolean(each[1]))
  return set.length ? `${address}?${new URLSearchParams(set)}` : address
}

/** The address at which a page is shown within a slide; nothing for what is no page. */
export function resolveEmbed(address: string, options: Values = {}): EmbedInfo | undefined {
  const url = URL.parse(address.trim())
  if (!url || !/^https?:$/.test(url.protocol)) return undefined
  const { hostname, pathname, href } = url
  const start = Math.floor(readNumber(options.startTime, 0))
  const on = (key: string) => options[key] === true && '1'
  const videoId = youtubeVideoId(url)
  if (videoId) {
    // YouTube repeats a single video only if playlist names that video too.
    const embedUrl = withQuery(`https://${hosts.youtube}/embed/${videoId}`, [
      ['autoplay', on('autoplay')],
      ['loop', on('loop')],
      ['playlist', on('loop') && videoId],
      ['mute', on('mute')],
      ['start', start > 0 && `${start}`],
    ])
    return { provider: 'youtube', embedUrl, videoId }
  }
  const vimeo = isAt(hostname, 'vimeo.com') && /\/(\d+)/.exec(pathname)?.[1]
  if (vimeo) {
    const embedUrl = withQuery(`https://${hosts.vimeo}/video/${vimeo}`, [
      ['autoplay', on('autoplay')],
      ['loop', on('loop')],
      ['muted', on('mute')],
      ['t', start > 0 && `${start}s`],
    ])
    return { provider: 'vimeo', embedUrl }
  }
  const loom = isAt(hostname, 'loom.com') && /^\/(?:share|embed)\/([\da-f]+)/.exec(pathname)?.[1]
  if (loom)
    return { provider: 'loom', embedUrl: `https://${hosts.loom}/embed/${loom}`, icon: 'loom' }
  // Encoded whole, so that its own ? and & stay inside one parameter.
  const whole = encodeURIComponent(address.trim())
  if (isAt(hostname, 'figma.com')) {
    const embedUrl = `https://${hosts.figma}/embed?embed_host=deckora&url=${whole}`
    return { provider: 'figma', embedUrl, icon: 'figma' }
  }
  // The ending has room for google.de as well as google.co.uk. A goo.gl address counts only with a
  // path under /maps.
  const isMap =
    (/^(?:www\.|maps\.)?google\.[a-z.]{2,6}$/.test(hostname) || hostname === 'goo.gl') &&
    (pathname.startsWith('/maps') || hostname.startsWith('maps.'))
  if (isMap || hostname === 'maps.app.goo.gl') {
    // An address made for embedding stays as it is; any other becomes the search text q.
    const embedUrl = pathname.includes('/embed')
      ? href
      : `https://${hosts.maps}/maps?q=${whole}&output=embed`
    return { provider: 'google-maps', embedUrl, icon: 'map' }
  }
  return { provider: 'embed', embedUrl: address.trim() }
}
