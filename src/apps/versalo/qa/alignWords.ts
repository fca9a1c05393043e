/*
 * Pairs the words of two texts in four passes, from the strongest evidence to the weakest: same
 * word, shared number, common beginning, nearest place. A pass sees only source words without a
 * link and picks only from targets still free, so the order of the passes decides who wins.
 */
import { wordsOf } from './segmentQuality.ts'

export interface AlignmentLink {
  sourceWord: string
  targetWord?: string
  /** From 0 to 1. */
  confidence: number
  sourceIndex: number
  /** -1 for a word that has no counterpart. */
  targetIndex: number
}

const bare = (word: string) => word.toLowerCase().replace(/[.,;:!?]/g, '')
const digits = (word: string) => word.match(/\d+/g) ?? []

/** Which word became which, as far as letters, numbers and places tell. */
export function alignWords(source: string, target: string): AlignmentLink[] {
  const [words, others] = [wordsOf(source), wordsOf(target)]
  if (words.length === 0 || others.length === 0) return []
  const links = new Map<number, AlignmentLink>()
  const free = new Set(others.keys())
  const link = (sourceIndex: number, targetIndex: number, confidence: number) => {
    free.delete(targetIndex)
    const [sourceWord, targetWord] = [words[sourceIndex]!, others[targetIndex]!]
    links.set(sourceIndex, { sourceWord, targetWord, confidence, sourceIndex, targetIndex })
  }
  const pass = (run: (word: string, i: number) => void) => {
    for (const [i, word] of words.entries()) if (!links.has(i)) run(word, i)
  }

  pass((word, i) => {
    const own = bare(word)
    // A word of punctuation alone is bare of everything, and would otherwise pair with any other
    // such word.
    const found = own ? [...free].find((j) => bare(others[j]!) === own) : undefined
    if (found !== undefined) link(i, found, 1)
  })
  pass((word, i) => {
    const own = digits(word)
    const found = [...free].find((j) =>
      digits(others[j]!).some((number) => own.includes(number as never)),
    )
    if (found !== undefined) link(i, found, 0.95)
  })
  pass((word, i) => {
    const own = word.toLowerCase()
    if (own.length < 4) return
    // "information" looks for "inform", 6 of its 11 letters. Against "informationen" that scores 6
    // / 13 = 0.46, above the 0.4 needed, and gives a confidence of 0.37.
    const prefix = own.slice(0, Math.max(3, Math.floor(0.6 * own.length)))
    let best = { at: -1, score: 0.4 }
    for (const j of free) {
      const other = others[j]!.toLowerCase()
      if (other.length < 4 || !other.startsWith(prefix)) continue
      const score = prefix.length / Math.max(own.length, other.length)
      if (score > best.score) best = { at: j, score }
    }
    if (best.at >= 0) link(i, best.at, 0.8 * best.score)
  })
  pass((word, i) => {
    // Scales the place to the other text's length. A target one place off gets 0.4 * 0.8 = 0.32;
    // four or more places off is no counterpart.
    const expected = Math.round((i / words.length) * others.length)
    let [nearest, distance] = [-1, 4]
    for (const j of free) {
      const away = Math.abs(j - expected)
      if (away < distance) [nearest, distance] = [j, away]
    }
    if (nearest >= 0) link(i, nearest, 0.4 * Math.max(0.2, 1 - 0.2 * distance))
    else links.set(i, { sourceWord: word, confidence: 0, sourceIndex: i, targetIndex: -1 })
  })
  return [...links.values()].sort((a, b) => a.sourceIndex - b.sourceIndex)
}
