import type { Place } from './translateTexts.ts'

interface Told {
  context_before?: string | null
  context_after?: string | null
  /** The key of the text, or what its makers say to it. */
  tags?: readonly string[] | null
}

/** As many letters as a button or a heading has. */
const brief = 40

/** What a program's file tells of a text. "Open" is a command here and a state there; whole sentences speak for themselves. */
export function placeOf(text: string, { context_before, context_after, tags }: Told) {
  const about = [...new Set([context_before, ...(tags ?? []), context_after].filter(Boolean))]
    .join('\n')
    .slice(0, 1000)
  if (!about) return undefined
  // One of the forms that a language has for different numbers.
  const isForNumbers = /^For \d/m.test(context_after ?? '')
  const decides = Boolean(context_before) || isForNumbers || text.length <= brief
  return { about, decides } satisfies Place
}
