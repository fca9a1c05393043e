import { daysBetween } from '../day.ts'
import type { ComparedLine } from './reconcile/scoreBankMatch.ts'
import { pickAutoMatches, suggestMatches } from './reconcile/suggestMatches.ts'

interface PairingOptions {
  /** From 0 to 1: from where on a match is sure enough. */
  threshold: number
  /** How far apart the two may be where nothing but the amount speaks for them. */
  mostDays: number
}

/**
 * The lines of a statement that the books know already, each with the one that a posting wrote: first those that
 * their references, days and texts tie together, then those whose amount could mean no other line of either
 * side. A rule would post these again. Everything else waits for a person.
 */
export function pairWithBooks(
  told: readonly ComparedLine[],
  booked: readonly ComparedLine[],
  { threshold, mostDays }: PairingOptions,
): { line_id: string; candidate_id: string }[] {
  const sure = pickAutoMatches(suggestMatches(told, booked), threshold)
  const taken = new Set(sure.flatMap(({ bankLineId, candidateId }) => [bankLineId, candidateId]))
  const keyOf = ({ txn_type, amount }: ComparedLine) => `${txn_type} ${amount}`
  const isLeft = ({ id }: ComparedLine) => !taken.has(id)
  const candidates = Map.groupBy(booked.filter(isLeft), keyOf)
  const lines = Map.groupBy(told.filter(isLeft), keyOf)
  const near = (a: ComparedLine, b: ComparedLine) =>
    Math.abs(daysBetween(a.date, b.date)) <= mostDays

  const only = [...lines].flatMap(([key, alike]) =>
    alike.flatMap((line) => {
      const [candidate, other] = (candidates.get(key) ?? []).filter((each) => near(line, each))
      const isOnly = alike.every((each) => each === line || !candidate || !near(each, candidate))
      return candidate && !other && isOnly ? [{ line_id: line.id, candidate_id: candidate.id }] : []
    }),
  )
  return [
    ...sure.map(({ bankLineId, candidateId }) => ({
      line_id: bankLineId,
      candidate_id: candidateId,
    })),
    ...only,
  ]
}
