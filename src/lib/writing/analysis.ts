import type { CheckIssue, CheckType } from './issues.ts'

export interface Readability {
  level: ReadabilityLevel
  /** The school year that reads it with ease. */
  gradeLevel: number
  description: string
}

/** The result of one check. */
export interface CheckAnalysis {
  /** From 0 to 100. */
  score: number
  issues: CheckIssue[]
  readability?: Readability
}

export const wordsIn = (text: string): number =>
  text.trim() === '' ? 0 : text.trim().split(/\s+/).length

/** Chinese, Japanese and Thai put no spaces between words, which have about two letters there. */
const unspaced = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/gu

const weights: Record<CheckType, number> = {
  grammar: 1,
  spelling: 1,
  punctuation: 0.6,
  style: 0.4,
}

/** How few mistakes a text has for its length. A short note isn't ruined by a single one. */
export function scoreOf(text: string, issues: readonly CheckIssue[]): number {
  const weight = issues.reduce((sum, { type }) => sum + weights[type], 0)
  // Never the full score while something is left to mend.
  const words = wordsIn(text) + (text.match(unspaced)?.length ?? 0) / 2
  const score = Math.round(100 / (1 + (12 * weight) / Math.max(40, words)))
  return issues.length > 0 ? Math.min(99, score) : score
}

const levels = [
  { level: 'easy', upTo: 6, description: 'Anyone reads this with ease.' },
  { level: 'plain', upTo: 9, description: 'Plain language that most people read with ease.' },
  { level: 'moderate', upTo: 12, description: 'Takes some attention, as most business texts do.' },
  { level: 'hard', upTo: 16, description: 'Hard to read. Shorter sentences would help.' },
  { level: 'very-hard', upTo: 99, description: 'For specialists. Shorter sentences would help.' },
] as const

export type ReadabilityLevel = (typeof levels)[number]['level']

/** The hardest school year that a text may ask for, by what its writer aims at. */
const targets: Record<string, number> = { simple: 8, moderate: 12, advanced: 16 }

/** A text's readability by the school year, measured against what the writer aims at. */
export function readabilityAt(year: number, target: string): Readability {
  const gradeLevel = Math.min(20, Math.max(1, Math.round(year)))
  const { level, description } = levels.find(({ upTo }) => gradeLevel <= upTo)!
  const isTooHard = gradeLevel > (targets[target] ?? 12)
  return {
    level,
    gradeLevel,
    description: isTooHard ? `${description} It is harder than you aim for.` : description,
  }
}

/** Vowels that sound together are one syllable; a silent e at the end is none. */
const syllablesIn = (word: string) =>
  Math.max(1, word.replace(/[^aeiouy]e$/, '').match(/[aeiouy]+/g)?.length ?? 0)

/** The school year for which an English text is written; nothing for one too short to tell. */
export function englishYear(text: string): number | undefined {
  const words = text.toLowerCase().match(/[a-z]+(?:['’][a-z]+)?/g) ?? []
  if (words.length < 20) return undefined
  const sentences = text.split(/[.!?]+(?=\s|$)|\n+/).filter((part) => /[a-z]/i.test(part)).length
  const syllables = words.reduce((sum, word) => sum + syllablesIn(word), 0)
  return 0.39 * (words.length / Math.max(1, sentences)) + 11.8 * (syllables / words.length) - 15.59
}
