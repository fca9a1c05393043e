import type { CheckType, Finding } from './issues.ts'

/** What the English checker says of a passage. */
export interface EnglishLint {
  kind: string
  original: string
  /** Where it says that the passage begins, in characters as people count them. */
  start: number
  message: string
  corrections: string[]
}

const typeOf: Record<string, CheckType> = {
  Spelling: 'spelling',
  Typo: 'spelling',
  BoundaryError: 'spelling',
  Capitalization: 'spelling',
  Punctuation: 'punctuation',
  Formatting: 'punctuation',
  Style: 'style',
  Readability: 'style',
  Redundancy: 'style',
  Enhancement: 'style',
  Regionalism: 'style',
}

/** A matter of taste, which only those who ask for everything are told. */
const tastes = new Set(['Readability', 'Enhancement', 'Regionalism', 'Formatting'])

/** Whether one word becomes the other by a single letter put in, left out, replaced or swapped. */
export function isOneSlipAway(a: string, b: string): boolean {
  let start = 0
  while (start < a.length && a[start] === b[start]) start++
  const [restA, restB] = [a.slice(start), b.slice(start)]
  return (
    restA.slice(1) === restB.slice(1) ||
    restA.slice(1) === restB ||
    restA === restB.slice(1) ||
    (restA.slice(2) === restB.slice(2) && restA[0] === restB[1] && restA[1] === restB[0])
  )
}

/** An unknown word that is more likely a name, a code or a term than a mistake. */
function isName({ original, corrections }: EnglishLint, text: string, at: number): boolean {
  if (/[\d@/_]|\p{Ll}\p{Lu}|^\p{Lu}{2}/u.test(original)) return true
  if (!/^\p{Lu}/u.test(original)) return false
  const beginsSentence = /(^|[.!?\n])["'“‘(\s]*$/.test(text.slice(Math.max(0, at - 12), at))
  // "Priya Raman": names come in pairs.
  const isOfPair = /^[ \t]+\p{Lu}/u.test(text.slice(at + original.length))
  return !beginsSentence || isOfPair || !isOneSlipAway(original, corrections[0] ?? '')
}

/** What is worth telling of an English text, in its order. */
export function englishFindings(
  text: string,
  lints: readonly EnglishLint[],
  sensitivity: string,
): Finding[] {
  // The checker counts an emoji as one, the text as two.
  const letters = /[\ud800-\udfff]/.test(text) ? [...text] : undefined
  const placeOf = (start: number) => letters?.slice(0, start).join('').length ?? start
  return [...lints]
    .sort((a, b) => a.start - b.start)
    .flatMap((lint): Finding[] => {
      const { kind, original, message, corrections } = lint
      const [correction, ...others] = corrections
      if (correction === undefined) return []
      const at = placeOf(lint.start)
      const type = typeOf[kind] ?? 'grammar'
      if (kind === 'Spelling' && sensitivity !== 'high' && isName(lint, text, at)) return []
      if (sensitivity !== 'high' && tastes.has(kind)) return []
      if (sensitivity === 'low' && type === 'style') return []
      const before = text.slice(Math.max(0, at - 30), at)
      return [{ type, original, before, correction, others, reason: plain(message) }]
    })
}

const plain = (message: string) => message.replaceAll(/`([^`]*)`/g, '“$1”')
