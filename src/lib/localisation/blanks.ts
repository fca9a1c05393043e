/** Blanks and lines at both ends of a text. */
export function blanksAround(text: string): [before: string, after: string] {
  const start = text.length - text.trimStart().length
  return [text.slice(0, start), text.slice(Math.max(start, text.trimEnd().length))]
}

/** The blanks right before a place. An expression would look through the whole text for each of them. */
export function blanksBefore(text: string, place: number): string {
  let start = place
  while (start > 0 && /\s/.test(text[start - 1]!)) start -= 1
  return text.slice(start, place)
}

/** A translation with the lines at the ends of its source: they belong to the file, and nobody types them. Blanks are none. */
export function withLinesOf(source: string, text: string): string {
  if (!text.trim()) return ''
  const [before, after] = blanksAround(source)
  const [ownBefore, ownAfter] = blanksAround(text)
  return `${before.includes('\n') && !ownBefore ? before : ''}${text}${after.includes('\n') && !ownAfter ? after : ''}`
}
