/** So much may the pictures of a mail add to it, however often it shows them. */
const mostAdded = 30_000_000

const place = /\bcid:([^"'\s>)]+)/gi

/** The ids of the pictures that a page shows. */
export const picturesIn = (html: string): Set<string> =>
  new Set([...html.matchAll(place)].flatMap(([, id = '']) => [id, decoded(id)]))

/** A mail's page with the pictures that came along, as data addresses by their ids, in place of their "cid:" addresses. */
export function withPictures(html: string, pictures: Readonly<Record<string, string>>): string {
  const known = new Map(Object.entries(pictures))
  let room = mostAdded
  return html.replace(place, (whole, id: string) => {
    const picture = known.get(id) ?? known.get(decoded(id))
    if (!picture?.startsWith('data:image/') || picture.length > room) return whole
    room -= picture.length
    return picture
  })
}

const decoded = (text: string): string => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** The other way round: the pictures that a page holds as data, beside it. */
export function apartFromPictures(html: string) {
  const pictures: Record<string, string> = {}
  let count = 0
  const page = html.replace(
    /\bdata:image\/(?:png|jpe?g|gif|webp|bmp);base64,[a-z0-9+/=]+/gi,
    (picture) => {
      count += 1
      pictures[`picture-${count}`] = picture
      return `cid:picture-${count}`
    },
  )
  return { html: page, pictures }
}
