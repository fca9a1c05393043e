import { commonSlips } from './commonSlips.ts'
import type { CheckType, Finding } from './issues.ts'

/** What the English checker says of a passage. */
export interface EnglishLint {
  kind: string
  original: string
  /** Where the passage begins. */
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

/** In how many letters two words differ; two that changed places are one slip. */
export function slipsBetween(a: string, b: string): number {
  let before: number[] = []
  let row = Array.from({ length: b.length + 1 }, (_, i) => i)
  for (let i = 1; i <= a.length; i++) {
    const next = [i]
    for (let j = 1; j <= b.length; j++) {
      const isSame = a[i - 1] === b[j - 1]
      next[j] = Math.min(row[j]! + 1, next[j - 1]! + 1, row[j - 1]! + (isSame ? 0 : 1))
      if (i > 1 && j > 1 && a[i - 1] === b[j - 2] && a[i - 2] === b[j - 1]) {
        next[j] = Math.min(next[j]!, before[j - 2]! + 1)
      }
    }
    before = row
    row = next
  }
  return row[b.length]!
}

/** An unknown word that is more likely a name, a code or a term than a mistake. */
function isTerm(original: string, correction: string, text: string, at: number): boolean {
  if (/[\d@/_]|\p{Ll}\p{Lu}|^\p{Lu}{2}/u.test(original)) return true
  // "px", "https", and the end of "notes.js".
  if (!/[aeiouy]/i.test(original) || /[\w][./@-]$/.test(text.slice(0, at))) return true
  const slips = slipsBetween(original, correction)
  if (!/^\p{Lu}/u.test(original)) return slips > (original.length > 5 ? 2 : 1)
  const beginsSentence = /(^|[.!?\n])["'“‘(\s]*$/.test(text.slice(Math.max(0, at - 12), at))
  // "Priya Raman", "Mei-Ling": names come in pairs.
  const isOfPair = /^[ \t-]+\p{Lu}/u.test(text.slice(at + original.length))
  return !beginsSentence || isOfPair || slips > 1
}

/** The word itself with a capital letter, where that is all it lacks, is meant rather than any other. */
function bestFirst(original: string, corrections: readonly string[]): string[] {
  const same = corrections.filter((each) => each.toLowerCase() === original.toLowerCase())
  return [...new Set([...same, ...corrections])]
}

/** What is worth telling of an English text, in its order. */
export function englishFindings(
  text: string,
  lints: readonly EnglishLint[],
  sensitivity: string,
): Finding[] {
  const isThorough = sensitivity === 'high'

  const found = lints.flatMap((lint): (Finding & { at: number })[] => {
    const { kind, message } = lint
    const type = typeOf[kind] ?? 'grammar'
    const [correction, ...others] = bestFirst(lint.original, lint.corrections)
    if (correction === undefined) return []
    if (!isThorough && tastes.has(kind)) return []
    if (sensitivity === 'low' && type === 'style') return []
    const at = lint.start
    // "A/S" and "A&E" are names, and their "A" is no article.
    if (/^a$/i.test(lint.original) && /^[/&]/.test(text.slice(at + 1))) return []
    const isUnknown = kind === 'Spelling'
    if (isUnknown && !isThorough && isTerm(lint.original, correction, text, at)) return []
    const reason = isUnknown ? `“${lint.original}” is in no dictionary.` : plain(message)
    const finding = { at, type, original: lint.original, correction, others, reason }
    return [finding.original.trim() ? finding : withNext(finding, text)]
  })
  const slips = commonSlips(text).map((slip) => ({ ...slip, others: [] }))
  const isFree = ({ at, original }: { at: number; original: string }) =>
    slips.every((slip) => slip.at + slip.original.length <= at || slip.at >= at + original.length)

  return [...slips, ...found.filter(isFree)]
    .sort((a, b) => a.at - b.at)
    .map(({ at, ...finding }) => ({ ...finding, before: text.slice(Math.max(0, at - 30), at) }))
}

/** A space too many can't be seen, so it is shown with what follows it. */
function withNext<F extends Finding & { at: number }>(finding: F, text: string): F {
  const next = text[finding.at + finding.original.length] ?? ''
  return {
    ...finding,
    original: finding.original + next,
    correction: finding.correction + next,
    others: [],
  }
}

const plain = (message: string) => message.replaceAll(/`([^`]*)`/g, '“$1”')
