import { decode } from 'html-entities'
import { withoutElements } from '../withoutElements.ts'

/** Names end with a semicolon here: in an address, "&copy=2" is no sign. */
export const unescapeHtml = (text: string): string =>
  decode(text, { scope: 'strict' }).replaceAll('\u00a0', ' ')

/** Looked for in a tag that is known to end: otherwise each of a thousand would be sought through all that follows. */
const attributeOf = (name: 'href' | 'alt', attributes: string) =>
  new RegExp(`\\s${name}="([^"]*)"`, 'i').exec(attributes)?.[1]

/** Each item of a list on its line, with the sign or number that the page shows before it. */
function withBullets(html: string): string {
  const numbers: (number | undefined)[] = []
  return html.replace(/<(\/?)(ol|ul|li)\b[^<>]*>/gi, (_, end: string, name: string) => {
    if (name.toLowerCase() !== 'li') {
      if (end) numbers.pop()
      else numbers.push(name.toLowerCase() === 'ol' ? 1 : undefined)
      return end && numbers.length === 0 ? '\n' : ''
    }
    if (end) return ''
    const number = numbers.at(-1)
    if (number === undefined) return '\n• '
    numbers[numbers.length - 1] = number + 1
    return `\n${number}. `
  })
}

const opens = '\ue000'
const closes = '\ue001'

/** The same with a ">" before each line that is quoted: otherwise nobody could tell an answer from what it answers. */
export function plainLetter(html: string): string {
  const marked = html
    .replaceAll(opens, '')
    .replaceAll(closes, '')
    .replace(/<(\/?)blockquote\b[^<>]*>/gi, (_, end: string) => `<br>${end ? closes : opens}<br>`)
  let depth = 0
  const lines: string[] = []
  for (const line of plainText(marked).split('\n')) {
    if (line === opens) {
      depth += 1
      if (lines.at(-1) === '') lines.pop()
    } else if (line === closes) {
      depth = Math.max(0, depth - 1)
      if (/^>+$/.test(lines.at(-1) ?? '')) lines.pop()
    } else lines.push(depth > 0 ? `${'>'.repeat(Math.min(depth, 20))} ${line}`.trim() : line)
  }
  return lines.join('\n').trim()
}

/** A page as those read it whose mail program shows no pages: a line for each block, links in brackets. */
export const plainText = (html: string): string =>
  unescapeHtml(
    // Whoever writes in may send anything, so no pattern looks further than to the next tag.
    withBullets(withoutElements(html, 'head', 'style', 'script').replace(/\s+/g, ' '))
      .replace(/<a\b([^<>]*)>((?:(?!<a\b).)*?)<\/a>/gi, (_, attributes: string, text: string) => {
        const address = attributeOf('href', attributes)
        const isShown = address?.replace(/^mailto:/i, '') === text.trim()
        return address === undefined || isShown ? text : `${text} (${address})`
      })
      // A picture on a line of its own keeps it: what it shows would run into the next words.
      .replace(/<img\b([^<>]*)>/gi, (_, attributes: string) => {
        const shows = attributeOf('alt', attributes) ?? ''
        return shows && /display:\s*block/i.test(attributes) ? `${shows}<br>` : shows
      })
      .replace(/<(?:br|\/p|\/div|\/h[1-6]|\/tr|\/table|hr)\b[^<>]*>/gi, '\n')
      .replace(/<\/t[dh]>/gi, ' ')
      .replace(/<[^<>]*>/g, ''),
  )
    .split('\n')
    .map((line) => line.trim())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
