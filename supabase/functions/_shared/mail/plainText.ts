import { withoutElements } from '../withoutElements.ts'

const characters: Record<string, string> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  '#39': "'",
  apos: "'",
  nbsp: ' ',
}

export const unescapeHtml = (text: string): string =>
  text.replace(/&(#?\w+);/g, (written, name: string) => characters[name.toLowerCase()] ?? written)

/** A page as those read it whose mail program shows no pages: a line for each block, links in brackets. */
export const plainText = (html: string): string =>
  unescapeHtml(
    // Whoever writes in may send anything, so no pattern looks further than to the next tag.
    withoutElements(html, 'head', 'style', 'script')
      .replace(/\s+/g, ' ')
      .replace(/<a\b[^<>]*?\shref="([^"<>]*)"[^<>]*>((?:(?!<a\b).)*?)<\/a>/gi, '$2 ($1)')
      .replace(/<img\b[^<>]*?\salt="([^"]*)"[^<>]*>/gi, '$1')
      .replace(/<(?:br|\/p|\/div|\/h[1-6]|\/li|\/tr|\/table|hr)\b[^<>]*>/gi, '\n')
      .replace(/<\/t[dh]>/gi, ' ')
      .replace(/<[^<>]*>/g, ''),
  )
    .replace(/[^\S\n]*\n[^\S\n]*/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
