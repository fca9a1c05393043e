/*
 * Scores how alike two texts are and narrows a list of units by the words they share with a query.
 * Both work on lower-case text with its blanks collapsed, so that they agree on what a word is.
 */
import { levenshteinDistance } from '#lib/compare/similarity.ts'

const normalised = (text: string) => text.toLowerCase().replace(/\s+/g, ' ').trim()

/** How alike two texts are, from 0 to 100. Case and the width of blanks don't matter. */
export function tmSimilarity(first: string, second: string): number {
  const [a, b] = [normalised(first), normalised(second)]
  if (a === b) return 100
  if (!a || !b) return 0
  const length = Math.max(a.length, b.length)
  // One edit in 10 characters gives 1 - 1/10, so 90.
  if (length <= 500) return Math.round((1 - levenshteinDistance(a, b) / length) * 100)
  // Letter distance gets slow for long texts, so shared words count instead: 3 shared of 4 and 5
  // give 3 / 6, so 50.
  const [words, others] = [new Set(a.split(' ')), new Set(b.split(' '))]
  const shared = [...words].filter((word) => others.has(word)).length
  return Math.round((shared / (words.size + others.size - shared)) * 100)
}

const longWords = (text: string) =>
  normalised(text)
    .split(' ')
    .filter((word) => word.length > 2)

/** The units worth comparing letter by letter. */
export function filterTmCandidates<Unit extends { source_text: string }>(
  query: string,
  units: readonly Unit[],
  least = 1,
): readonly Unit[] {
  const words = new Set(longWords(query))
  // Without a word of three letters or more there is nothing to narrow by.
  if (words.size === 0) return units
  return units.filter(
    ({ source_text }) => longWords(source_text).filter((word) => words.has(word)).length >= least,
  )
}
