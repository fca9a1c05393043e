export interface TagFound {
  text: string
  start: number
  end: number
  type: string
}

/**
 * What has to come through a translation as it is. Of two that overlap, the earlier pattern's counts. Their lengths have
 * limits, or a file could hold a text that keeps the page busy for minutes.
 */
export const tagPatternTable: readonly (readonly [pattern: RegExp, type: string])[] = [
  [/<\/?[A-Za-z][^<>]*>|<\/?\d+\/?>|<!--[\s\S]{0,2000}?-->/g, 'xml'],
  [/\{\{[^{}]+\}\}|\$\{[^{}]+\}/g, 'variable'],
  [/\{[\w$.:#-]*\}/g, 'variable'],
  [/%\([\w.]+\)[#0 +-]{0,5}\d{0,5}(?:\.\d{1,5})?[a-zA-Z]/g, 'printf'],
  [
    /%(?:\d{1,3}\$)?[#0+-]{0,5}(?:\d{1,5}|\*)?(?:\.\d{1,5})?(?:hh|h|ll|l|L|z|j|t|q)?[diouxXeEfFgGcs@p]\b|%(?:\d{1,3}\$)?@/g,
    'printf',
  ],
  [/%\d{1,2}(?!\d)/g, 'variable'],
  [/&(?:[a-zA-Z]+|#\d+|#x[\da-fA-F]+);/g, 'entity'],
]

const choice = /\{\s*[\w.]+\s*,\s*(?:plural|select|selectordinal)\s*,/g

/**
 * "{count, plural, one{One file} other{# files}}": only its beginning has to stay. The words in its braces are translated,
 * for as many numbers as the language tells apart.
 */
export function choicesIn(text: string): TagFound[] {
  const found: TagFound[] = []
  for (const { 0: head, index } of text.matchAll(choice)) {
    if (index < (found.at(-1)?.end ?? 0)) continue
    let depth = 0
    let end = index
    do {
      if (text[end] === '{') depth += 1
      else if (text[end] === '}') depth -= 1
      end += 1
    } while (depth > 0 && end < text.length)
    found.push({ text: head, start: index, end, type: 'variable' })
  }
  return found
}

export function extractTags(text: string): TagFound[] {
  const covered = new Set<number>()
  const found: TagFound[] = []
  for (const { start, end, text: head, type } of choicesIn(text)) {
    for (let place = start; place < end; place += 1) covered.add(place)
    found.push({ text: head, start, end: start + head.length, type })
  }
  for (const [pattern, type] of tagPatternTable) {
    for (const { 0: tag, index } of text.matchAll(pattern)) {
      const places = Array.from(tag, (_, i) => index + i)
      if (places.some((place) => covered.has(place))) continue
      for (let place = index; place < index + tag.length; place += 1) covered.add(place)
      found.push({ text: tag, start: index, end: index + tag.length, type })
    }
  }
  return found.sort((a, b) => a.start - b.start)
}

const counts = (tags: readonly TagFound[]) => {
  const byText = new Map<string, number>()
  for (const { text } of tags) byText.set(text, (byText.get(text) ?? 0) + 1)
  return byText
}

const surplus = (of: ReadonlyMap<string, number>, over: ReadonlyMap<string, number>) =>
  [...of].flatMap(([text, count]) =>
    new Array<string>(Math.max(0, count - (over.get(text) ?? 0))).fill(text),
  )

/** Which tags a translation lost, and which it has too many. Their order is free. */
export function compareTags(source: string, target: string) {
  const [before, after] = [counts(extractTags(source)), counts(extractTags(target))]
  const missingTags = surplus(before, after)
  const extraTags = surplus(after, before)
  return { valid: missingTags.length + extraTags.length === 0, missingTags, extraTags }
}
