/** Where each service shows its content in a frame. */
const youTube = { site: 'youtube.com', short: 'youtu.be', main: 'www.youtube.com' }
const vimeo = { site: 'vimeo.com', player: 'player.vimeo.com' }
const figma = { site: 'figma.com', main: 'www.figma.com' }
const googleDocs = 'docs.google.com'
const loom = 'loom.com'

/** The address at which a page can be shown within another one; any other page stays as it is. */
export function toEmbedUrl(address: string): string {
  const url = URL.parse(address)
  if (!url) return address
  const { hostname, pathname, searchParams } = url
  if (hostname.includes(youTube.site) || hostname === youTube.short) {
    const id = hostname === youTube.short ? pathname.slice(1) : searchParams.get('v')
    if (id) return `https://${youTube.main}/embed/${encodeURIComponent(id)}`
  }
  if (hostname.includes(vimeo.site)) {
    const id = /\/(\d+)/.exec(pathname)?.[1]
    if (id) return `https://${vimeo.player}/video/${id}`
  }
  if (hostname.includes(figma.site)) {
    return `https://${figma.main}/embed?embed_host=slatewell&url=${encodeURIComponent(address)}`
  }
  if (hostname.includes(googleDocs)) {
    return address.includes('/pub')
      ? address
      : address.replace(/\/edit[\s\S]*$/, '/pub?embedded=true')
  }
  if (hostname.includes(loom) && pathname.includes('/share/')) {
    return address.replace('/share/', '/embed/')
  }
  return address
}

/** A typed address, whole; or what is wrong with it. */
export function readEmbedAddress(typed: string): { url: string } | { mistake: string } {
  const text = typed.trim()
  if (!text) return { mistake: 'Please enter a URL' }
  const url = /^https?:\/\//i.test(text) ? text : `https://${text}`
  return URL.parse(url) ? { url } : { mistake: 'Invalid URL' }
}
