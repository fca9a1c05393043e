/*
 * Rates a translation in three separate ways: a graded quality score, a review that lists faults,
 * and a confidence level. The score and the confidence are weighted averages of several parts,
 * while the review starts at 100 and subtracts a cost for each fault. They share small helpers but
 * have their own limits and tag patterns, so one segment can do well in one and badly in another.
 * Nothing is kept between calls; comparisons with other segments use only the list passed in.
 */
import type { Segment } from '../records/segments.ts'

/**
 * `status` is widened to any string; one that `statusScores` doesn't know scores 50.
 */
type Judged = Pick<Segment, 'id' | 'source_text' | 'target_text' | 'match_percent'> & {
  status: string
}

/**
 * Words are runs without white space, so a Chinese sentence without spaces counts as one. Blank
 * text gives an empty list.
 */
export const wordsOf = (text: string): string[] => text.match(/\S+/g) ?? []

const clamped = (score: number) => Math.min(100, Math.max(0, score))
const sameText = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase()

interface Weighed {
  score: number
  weight: number
}
/**
 * Divides by the weights actually present, so they needn't add up to a fixed sum and a part may be
 * left out. Scores of 80 and 40 with weights 3 and 1 give 280 / 4 = 70. An empty list gives 0.
 */
const average = (parts: readonly Weighed[]): number => {
  const weights = parts.reduce((sum, { weight }) => sum + weight, 0)
  return weights
    ? Math.round(parts.reduce((sum, { score, weight }) => sum + score * weight, 0) / weights)
    : 0
}

// ---------------------------------------------------------------- score

export interface QualitySignal extends Weighed {
  name: string
  detail: string
}

export function completenessSignal(target: string, source: string): QualitySignal {
  const signal = { name: 'Completeness', weight: 20 }
  if (!target.trim()) return { ...signal, score: 0, detail: 'Empty translation' }
  const faults = (
    [
      [40, /\b(TODO|FIXME|XXX)\b/i.test(target), 'Contains TODO marker'],
      [30, target.trim() === source.trim() && target.length > 10, 'Identical to source'],
      [10, /[!?]{3}/.test(target), 'Excessive punctuation'],
    ] as const
  ).filter(([, isFault]) => isFault)
  const score = clamped(100 - faults.reduce((sum, [cost]) => sum + cost, 0))
  return { ...signal, score, detail: faults.map(([, , reason]) => reason).join(', ') || 'Complete' }
}

const numbers = /\d+(?:[.,]\d+)*/g
const qualityTags = /<[^>]*>|\{[^{}]+\}|%\d\$[sdfu@]|%[sdfu@]/g

/** Without the "<" that no ">" follows: thousands of them would keep the page busy for minutes. */
function readable(text: string): string {
  // Up to the last ">" every "<" finds an end, so only the rest needs changing. Without any ">"
  // `end` is 0 and the whole text is treated.
  const end = text.lastIndexOf('>') + 1
  return text.slice(0, end) + text.slice(end).replaceAll('<', ' ')
}

/** Each occurrence in the source whose very text the target lacks. */
function missingIn(source: string, target: string, pattern: RegExp): string[] {
  // `match` gives null where nothing is found, which makes an empty set. One occurrence in the
  // target satisfies all equal ones in the source, but if it is absent each of them counts. The
  // spelling must be the same: "1,000" isn't found in "1.000".
  const there = new Set(readable(target).match(pattern))
  return (readable(source).match(pattern) ?? []).filter((text) => !there.has(text))
}

export function consistencySignal(source: string, target: string): QualitySignal {
  const lostNumbers = missingIn(source, target, numbers).length
  const lostTags = missingIn(source, target, qualityTags).length
  const reasons = [
    lostNumbers && `${lostNumbers} number(s) missing`,
    lostTags && `${lostTags} tag(s) missing`,
  ].filter(Boolean)
  // Two lost numbers and one lost tag give 100 - 30 - 20 = 50.
  return {
    name: 'Consistency',
    weight: 20,
    score: clamped(100 - 15 * lostNumbers - 20 * lostTags),
    detail: reasons.join(', ') || 'Consistent',
  }
}

function lengthSignal(source: number, target: number): QualitySignal {
  // An empty source counts as ratio 1, which avoids dividing by zero. For 10 source words, 4 words
  // score 70 and 2 words score 30.
  const ratio = source ? target / source : 1
  const score =
    target === 0 ? 0 : ratio < 0.3 || ratio > 3 ? 30 : ratio < 0.5 || ratio > 2 ? 70 : 100
  return { name: 'Length', weight: 20, score, detail: `${target} words for ${source}` }
}

/**
 * Used by both the quality score and the confidence, so a change here moves both.
 */
const statusScores: Record<string, number> = {
  locked: 100,
  confirmed: 95,
  translated: 70,
  draft: 40,
  untranslated: 0,
}

export type Grade = 'A' | 'B' | 'C' | 'D' | 'F'
const gradeOf = (score: number): Grade =>
  score >= 90 ? 'A' : score >= 75 ? 'B' : score >= 60 ? 'C' : score >= 40 ? 'D' : 'F'

export function scoreSegmentQuality({
  id,
  source_text,
  target_text,
  match_percent,
  status,
}: Judged) {
  // All weights are equal, so this is a plain mean. A confirmed segment without a memory match,
  // perfect otherwise, gets (100 + 50 + 100 + 100 + 95) / 5 = 89, a B.
  const signals: QualitySignal[] = [
    lengthSignal(wordsOf(source_text).length, wordsOf(target_text).length),
    {
      name: 'Memory match',
      weight: 20,
      score: match_percent || 50,
      detail: match_percent ? `${match_percent}% match` : 'No match',
    },
    completenessSignal(target_text, source_text),
    consistencySignal(source_text, target_text),
    { name: 'Status', weight: 20, score: statusScores[status] ?? 50, detail: status },
  ]
  const overallScore = average(signals)
  return { segmentId: id, overallScore, grade: gradeOf(overallScore), signals }
}

// ---------------------------------------------------------------- review

export interface ReviewIssue {
  category: 'accuracy' | 'fluency' | 'style' | 'terminology'
  message: string
  severity: 'critical' | 'major' | 'minor'
}

/**
 * `severity` follows from the total score, not from the worst issue in the list.
 */
export interface Review {
  segmentId: string
  score: number
  severity: 'ok' | 'minor' | 'major' | 'critical'
  issues: ReviewIssue[]
}

/**
 * Separators are dropped for comparing, so "1,000" equals "1.000"; `number` keeps the original
 * spelling for the message.
 */
const digitsOf = (text: string) =>
  [...text.matchAll(/\d+(?:[.,]\d+)?/g)].map(([number]) => ({
    number,
    digits: number.replace(/\D/g, ''),
  }))
const countOf = (text: string, pattern: RegExp) => readable(text).match(pattern)?.length ?? 0
const leadingBlanks = (text: string) => /^\s*/.exec(text)![0].length

export function reviewSegmentQuality(segment: Judged, all: readonly Judged[]): Review {
  const { id: segmentId, source_text: source, target_text: target } = segment
  // Returns early, as the checks below would only repeat that the text is missing.
  if (!target.trim()) {
    const issue = {
      category: 'accuracy',
      message: 'Empty translation',
      severity: 'critical',
    } as const
    return { segmentId, score: 0, severity: 'critical', issues: [issue] }
  }
  let score = 100
  const issues: ReviewIssue[] = []
  // Lowers the score and records the issue together, so that the two can't drift apart. The score
  // may fall below zero until it is clamped at the end.
  const add = (
    cost: number,
    category: ReviewIssue['category'],
    message: string,
    severity: ReviewIssue['severity'],
  ) => {
    score -= cost
    issues.push({ category, message, severity })
  }
  // Counts characters here, not words as in `lengthSignal`; `|| 1` covers an empty source.
  const ratio = target.length / (source.length || 1)
  if (ratio < 0.3 || ratio > 3.5)
    add(25, 'accuracy', `Suspicious length ratio (${ratio.toFixed(1)}x)`, 'major')
  else if (ratio < 0.5 || ratio > 2.5)
    add(10, 'accuracy', `Unusual length ratio (${ratio.toFixed(1)}x)`, 'minor')
  if (sameText(source, target) && source.length > 10)
    add(30, 'accuracy', 'Target appears identical to source', 'major')
  if (/\s\s/.test(target)) add(5, 'fluency', 'Contains double spaces', 'minor')
  if (leadingBlanks(source) !== leadingBlanks(target))
    add(5, 'style', 'Leading whitespace mismatch', 'minor')
  const there = new Set(digitsOf(target).map(({ digits }) => digits))
  // Only the first lost number is reported, so several cost no more than one.
  const lost = digitsOf(source).find(({ digits }) => !there.has(digits))
  if (lost) add(15, 'accuracy', `Number "${lost.number}" missing in translation`, 'major')
  // Compares only how many tags there are, not which ones.
  const [sourceTags, targetTags] = [countOf(source, /<[^>]*>/g), countOf(target, /<[^>]*>/g)]
  if (sourceTags !== targetTags) {
    add(20, 'accuracy', `Tag count mismatch (src: ${sourceTags}, tgt: ${targetTags})`, 'major')
  }
  const others = repetitionsOf(segment, all)
  // It is enough that one other translation of the same source is exactly equal; a segment without
  // repetitions passes.
  if (others.length > 0 && !others.some((other) => other.target_text === target)) {
    add(10, 'terminology', 'Inconsistent with other translations of same source', 'minor')
  }
  // Some end mark is required, not the same one: "Ready?" may become "Ready."
  const mark = /[.!?:;]$/.exec(source.trim())?.[0]
  if (mark && !/[.!?:;。！？]$/.test(target.trim())) {
    add(5, 'style', `Missing ending punctuation (source ends with "${mark}")`, 'minor')
  }
  score = clamped(score)
  // A single major issue can still leave the review "ok": a lost number alone gives 100 - 15 = 85.
  const severity = score >= 85 ? 'ok' : score >= 65 ? 'minor' : score >= 40 ? 'major' : 'critical'
  return { segmentId, score, severity, issues }
}

/**
 * Leaves out the segment itself and untranslated ones, and ignores case and outer blanks in the
 * source. Each call scans the whole list, so rating every segment takes time that grows with the
 * square of their number.
 */
const repetitionsOf = (segment: Judged, all: readonly Judged[]) =>
  all.filter(
    (other) =>
      other.id !== segment.id &&
      other.target_text.trim() &&
      sameText(other.source_text, segment.source_text),
  )

// ---------------------------------------------------------------- confidence

export interface ConfidenceFactor extends Weighed {
  name: string
  description: string
}
export type ConfidenceLevel = 'high' | 'medium' | 'low' | 'critical'

const confidenceTags = /<[^>]*>|\{[^{}]+\}|%\d+\$[sd]|%[sd@]/g

/**
 * Returns a list so that an empty source can leave the factor out altogether; `average` then
 * spreads over the others. An empty target is tested first and scores 0 even then.
 */
function lengthFactor(source: number, target: number): ConfidenceFactor[] {
  const factor = { name: 'Length Ratio', weight: 0.15 }
  if (!target) return [{ ...factor, score: 0, description: 'Empty target' }]
  if (!source) return []
  const ratio = target / source
  const score =
    ratio < 0.3 || ratio > 3
      ? 20
      : ratio < 0.5 || ratio > 2.5
        ? 50
        : ratio < 0.7 || ratio > 1.5
          ? 75
          : 100
  return [
    {
      ...factor,
      score,
      description: `Ratio: ${ratio.toFixed(2)} (${score >= 75 ? 'normal' : 'unusual'})`,
    },
  ]
}

export function segmentConfidence(
  segment: Judged,
  { allSegments }: { allSegments?: readonly Judged[] } = {},
) {
  const { source_text: source, target_text: target, match_percent, status } = segment
  // Sets of bare digits: a repeated number counts once and separators don't matter.
  const [before, after] = [source, target].map(
    (text) => new Set((text.match(numbers) ?? []).map((number) => number.replace(/\D/g, ''))),
  ) as [Set<string>, Set<string>]
  // Counts differences both ways. Source numbers 5 and 10 against 5 and 12 differ in two, so 100 -
  // 60 = 40. Numbers added to a source that has none cost nothing.
  const numberScore = before.size ? clamped(100 - 30 * countOthers(before, after)) : 100
  // One tag replaced by another counts twice, as missing and as extra, which gives a score of 50.
  const lostTags =
    missingIn(source, target, confidenceTags).length +
    missingIn(target, source, confidenceTags).length
  const tagScore = confidenceTagsIn(source) ? clamped(100 - 25 * lostTags) : 100
  // With all six factors the weights add up to 1. Without `allSegments` the repetition factor is
  // absent and `average` divides by the smaller sum.
  const factors: ConfidenceFactor[] = [
    ...lengthFactor(source.trim().length, target.trim().length),
    {
      name: 'TM Coverage',
      weight: 0.25,
      score: match_percent > 0 ? match_percent : 30,
      description: match_percent > 0 ? `${match_percent}% TM match` : 'No TM match found',
    },
    {
      name: 'Number Consistency',
      weight: 0.15,
      score: numberScore,
      description: numberScore === 100 ? 'All numbers preserved' : 'Number mismatch detected',
    },
    {
      name: 'Tag Preservation',
      weight: 0.15,
      score: tagScore,
      description: tagScore === 100 ? 'Tags intact' : 'Tag mismatch',
    },
    {
      name: 'Status',
      weight: 0.15,
      score: statusScores[status] ?? 50,
      description: `Status: ${status}`,
    },
    ...(allSegments ? [repetitionFactor(segment, repetitionsOf(segment, allSegments))] : []),
  ]
  const overall = average(factors)
  const level: ConfidenceLevel =
    overall >= 80 ? 'high' : overall >= 60 ? 'medium' : overall >= 40 ? 'low' : 'critical'
  return { overall, factors, level }
}

const countOthers = (a: Set<string>, b: Set<string>) =>
  [...a].filter((each) => !b.has(each)).length + [...b].filter((each) => !a.has(each)).length

/**
 * Uses `match` because `test` on a pattern with the `g` flag would remember its position and could
 * miss a tag on the next call.
 */
const confidenceTagsIn = (text: string) => readable(text).match(confidenceTags) !== null

function repetitionFactor({ target_text }: Judged, others: readonly Judged[]): ConfidenceFactor {
  const factor = { name: 'Repetition Consistency', weight: 0.15 }
  if (others.length === 0) {
    return { ...factor, score: 80, description: 'No repetitions (unique segment)' }
  }
  const alike = others.filter((other) => sameText(other.target_text, target_text)).length
  // With two of three others alike, the score is 67. Case and outer blanks are ignored here,
  // unlike in the review's comparison.
  const score = Math.round((100 * alike) / others.length)
  return {
    ...factor,
    score,
    description:
      score === 100
        ? `Consistent with ${others.length} repetition(s)`
        : `Inconsistent: ${others.length - alike} differ`,
  }
}
