/*
 * Ranks remembered units by their likeness to a text and tries to adapt the translation of an
 * inexact one. Ranking scores, filters and sorts the units. Repair compares the two source
 * sentences word by word and swaps differing words that also occur in the translation.
 */
import { tmSimilarity } from './similarity.ts'

export interface MemoryUnit {
  id: string
  source_text: string
  target_text: string
  quality_score: number
  usage_count: number
  project_id: string | null
}

/**
 * Generic so that callers get back their own, fuller kind of entry.
 */
export interface TmMatch<Unit extends MemoryUnit = MemoryUnit> {
  entry: Unit
  matchPercent: number
  matchType: 'exact' | 'fuzzy'
}

interface RankOptions {
  minMatch?: number
  maxResults?: number
  preferSameProject?: string
}

/** The units that resemble a text, best first. */
export function rankTmMatches<Unit extends MemoryUnit>(
  query: string,
  units: readonly Unit[],
  { minMatch = 50, maxResults = 5, preferSameProject }: RankOptions = {},
): TmMatch<Unit>[] {
  // Gives 1 or 0 to be subtracted in the sort. Without a preferred project all get 0, including
  // units whose project is null.
  const isOwn = ({ entry }: TmMatch<Unit>) =>
    Number(preferSameProject !== undefined && entry.project_id === preferSameProject)
  // Each criterion counts only when those before it are equal. Mapping first makes a new array, so
  // sorting leaves the caller's order alone.
  return units
    .map((entry): TmMatch<Unit> => {
      const matchPercent = tmSimilarity(query, entry.source_text)
      return { entry, matchPercent, matchType: matchPercent === 100 ? 'exact' : 'fuzzy' }
    })
    .filter(({ matchPercent }) => matchPercent >= minMatch)
    .sort(
      (a, b) =>
        b.matchPercent - a.matchPercent ||
        isOwn(b) - isOwn(a) ||
        b.entry.quality_score - a.entry.quality_score ||
        b.entry.usage_count - a.entry.usage_count,
    )
    .slice(0, maxResults)
}

/**
 * An empty text gives one empty word, not an empty list.
 */
const wordsOf = (text: string) => text.trim().split(/\s+/)

interface WordDifference {
  type: 'insert' | 'delete' | 'substitute'
  before?: string
  now?: string
}

/** What became of each word, place by place. */
export function diffWordsByPosition(
  before: readonly string[],
  now: readonly string[],
): WordDifference[] {
  // Words are not realigned: from "red car" to "the red car" gives two substitutions and an
  // insertion, not one insertion.
  return Array.from({ length: Math.max(before.length, now.length) }, (_, i) => i).flatMap(
    (i): WordDifference[] => {
      const [old, word] = [before[i], now[i]]
      if (old === undefined) return [{ type: 'insert', now: word }]
      if (word === undefined) return [{ type: 'delete', before: old }]
      return old.toLowerCase() === word.toLowerCase()
        ? []
        : [{ type: 'substitute', before: old, now: word }]
    },
  )
}

/** The new word in the letters of the one whose place it takes: "Red" for "blue" gives "red", for "BLUE" "RED". */
function inCaseOf(model: string, word: string): string {
  // A single capital does not count as all capitals: "the" in place of "A" becomes "The". Digits
  // alone have no case and do not count either.
  if (model.length > 1 && model === model.toUpperCase() && model !== model.toLowerCase()) {
    return word.toUpperCase()
  }
  const isHigh = model[0] !== model[0]?.toLowerCase()
  return (isHigh ? word.charAt(0).toUpperCase() : word.charAt(0).toLowerCase()) + word.slice(1)
}

export interface Repair {
  repairedText: string
  changeCount: number
  confidence: number
}

/** Puts words that stand in both languages, such as names and numbers, into a translation of a similar text. */
export function repairFuzzyMatch(
  source: string,
  matchSource: string,
  matchTarget: string,
): Repair | undefined {
  const [now, before, target] = [wordsOf(source), wordsOf(matchSource), wordsOf(matchTarget)]
  if (Math.abs(now.length - before.length) > 3) return undefined
  const differences = diffWordsByPosition(before, now)
  // No differences means that only case or spacing changed; more than five make a repair too
  // doubtful.
  if (differences.length === 0 || differences.length > 5) return undefined
  let changeCount = 0
  for (const { type, before: old, now: word } of differences) {
    if (type !== 'substitute') continue
    const at = target.findIndex((each) => each.toLowerCase() === old!.toLowerCase())
    if (at < 0) continue
    target[at] = inCaseOf(target[at]!, word!)
    changeCount += 1
  }
  if (changeCount === 0) return undefined
  // One difference, swapped, gives 100 - 15 + 10 = 95; three with one swapped give 65. Differences
  // that found no place in the translation thus lower the confidence.
  return {
    repairedText: target.join(' '),
    changeCount,
    confidence: Math.min(95, Math.max(30, 100 - 15 * differences.length + 10 * changeCount)),
  }
}
