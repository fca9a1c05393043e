import { type Day, daysBetween } from '../../day.ts'
import { amountText } from '../../money.ts'
import { roundTo } from '../../number.ts'

/** What a bank line tells of a movement. Amounts are positive; the direction is in the type. */
export interface ComparedLine {
  id: string
  date: Day
  amount: number | string
  txn_type: string
  description?: string | null
  reference?: string | null
}

export type MatchKind = 'none' | 'weak' | 'possible' | 'strong' | 'exact'

export interface MatchSuggestion {
  candidateId: string
  /** From 0 to 1, in hundredths. */
  score: number
  kind: MatchKind
  /** Why, in the order in which it was found. */
  reasons: string[]
}

export interface MatchOptions {
  amountTolerance?: number
  maxDateWindowDays?: number
}

const normal = (text: string | null | undefined) => text?.trim().toLowerCase() ?? ''

export const haveSameReference = (
  a: { reference?: string | null },
  b: { reference?: string | null },
) => normal(a.reference) !== '' && normal(a.reference) === normal(b.reference)

const wordsOf = (text: string | null | undefined) =>
  new Set(normal(text).match(/[\p{L}\p{N}]{2,}/gu))

/** The share of the words that two descriptions have in common, from 0 to 1. */
function descriptionSimilarity(a?: string | null, b?: string | null): number {
  const [one, other] = [wordsOf(a), wordsOf(b)]
  const common = [...one].filter((word) => other.has(word)).length
  return common && (2 * common) / (one.size + other.size)
}

function kindOf(score: number): MatchKind {
  if (score >= 0.95) return 'exact'
  if (score >= 0.8) return 'strong'
  return score >= 0.65 ? 'possible' : 'weak'
}

/** How well two lines of the same direction and amount tell of one movement. */
export function scoreBankMatch(
  line: ComparedLine,
  candidate: ComparedLine,
  { amountTolerance = 0.005, maxDateWindowDays = 14 }: MatchOptions = {},
): MatchSuggestion {
  const refused = (reason: string): MatchSuggestion => ({
    candidateId: candidate.id,
    score: 0,
    kind: 'none',
    reasons: [reason],
  })
  if (line.id === candidate.id) return refused('same row')
  if (line.txn_type !== candidate.txn_type) return refused('opposite direction')
  const difference = Math.abs(Number(line.amount) - Number(candidate.amount))
  if (!(difference <= amountTolerance))
    return refused(`amount differs by ${amountText(difference)}`)

  let score = 0.5
  const reasons = ['amount matches']
  const days = Math.abs(daysBetween(line.date, candidate.date))
  if (days === 0) {
    score += 0.25
    reasons.push('same date')
  } else if (days <= 7) {
    score += days <= 3 ? 0.15 : 0.05
    reasons.push(`±${days}d`)
  } else if (days > maxDateWindowDays) {
    reasons.push(`>${maxDateWindowDays}d apart`)
  }
  if (haveSameReference(line, candidate)) {
    score += 0.2
    reasons.push('reference matches')
  }
  const similarity = descriptionSimilarity(line.description, candidate.description)
  score += Math.min(0.15, similarity * 0.3)
  if (similarity >= 0.5) reasons.push('description very similar')
  else if (similarity >= 0.25) reasons.push('description similar')

  const capped = Math.min(1, score)
  return { candidateId: candidate.id, score: roundTo(capped, 2), kind: kindOf(capped), reasons }
}
