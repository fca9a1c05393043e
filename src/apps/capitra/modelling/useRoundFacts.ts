import { partName } from '#lib/jsonParts.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** What a round knows of its company beside its own terms, in the round's currency. */
interface RoundFacts {
  /** Which of the workspace's companies raises the money. */
  companyId?: string
  /** Recurring revenue of a year. */
  arr?: number
  cash?: number
  /** What is spent in a month beyond what comes in. */
  burn?: number
}

export function useRoundFacts() {
  const { activeRound, updateRound } = useFundraiseState()
  return {
    facts: activeRound.details as RoundFacts,
    /** Writes these alone, so that a colleague's others stay. */
    keep: (changed: RoundFacts) =>
      updateRound(
        activeRound.id,
        Object.fromEntries(
          Object.entries(changed).map(([key, value]) => [partName('details', key), value ?? null]),
        ),
      ),
  }
}
