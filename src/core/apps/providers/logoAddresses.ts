const faviconService = 'https://www.google.com/s2/favicons'
const mediaRepository = 'https://upload.wikimedia.org/wikipedia/commons'

/** The icon of a website, 64 pixels wide. */
export const faviconOf = (domain: string) =>
  `${faviconService}?domain=${encodeURIComponent(domain)}&sz=64`

/** A file of the media repository, such as "4/44/Microsoft_logo.svg"; drawings come as a PNG of the given width. */
export function mediaLogo(path: string, width = 128): string {
  const address = path.split('/').map(encodeURIComponent).join('/')
  if (path.endsWith('.png')) return `${mediaRepository}/${address}`
  return `${mediaRepository}/thumb/${address}/${width}px-${address.split('/').at(-1)}.png`
}
