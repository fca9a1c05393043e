import type { OwnershipRow, RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { sum, toNumber } from '#lib/number.ts'
import {
  endlessRunway,
  multipleOf,
  type RoundSimulationResult,
  runwayOf,
} from '../estimates/simulateRound.ts'

/** What a round leaves everybody, as `simulateRound` says it, from the company's own cap table. */
export type RoundOutcome = Omit<RoundSimulationResult, 'runwayMonths' | 'impliedARRMultiple'> & {
  founderOwnershipPre: number
  /** Nothing where the cash or what is spent isn't known. */
  runwayMonths?: number
  impliedARRMultiple?: number
}

const staff = ['pool', 'employee', 'esop']

/** Whose part of the company a holder's is. */
export function groupOf({ id, type }: Pick<OwnershipRow, 'id' | 'type'>) {
  if (type.toLowerCase() === 'founder') return 'founders' as const
  if (staff.includes(type.toLowerCase())) return 'team' as const
  return id.startsWith('round-') ? ('new' as const) : ('existing' as const)
}

/** Before a first round nobody has a price, and there is nothing to tell. */
export function roundOutcome(
  { roundResults: [result], finalOwnership, finalShares }: RoundScenario,
  { arr, cash, burn }: { arr?: number; cash?: number; burn?: number } = {},
): RoundOutcome | undefined {
  if (!result || !(result.pricePerShare > 0)) return undefined
  const partOf = (group: ReturnType<typeof groupOf>, key: 'currentPct' | 'finalPct') =>
    sum(finalOwnership.filter((row) => groupOf(row) === group).map((row) => row[key]))
  const founderOwnershipPre = partOf('founders', 'currentPct')
  const founderOwnershipPost = partOf('founders', 'finalPct')
  const hasCash = cash !== undefined && burn !== undefined
  return {
    postMoneyValuation: result.postMoneyValuation,
    newShares: result.newShares,
    totalShares: finalShares,
    founderOwnershipPre,
    founderOwnershipPost,
    esopPost: partOf('team', 'finalPct'),
    existingInvestorsPost: partOf('existing', 'finalPct'),
    newInvestorsPost: partOf('new', 'finalPct'),
    pricePerShare: result.pricePerShare,
    dilution: founderOwnershipPre - founderOwnershipPost,
    runwayMonths: hasCash
      ? runwayOf(toNumber(cash) + result.round.raiseAmount, toNumber(burn))
      : undefined,
    impliedARRMultiple: arr ? multipleOf(result.postMoneyValuation, arr) : undefined,
  }
}

export const runwayText = (months: number | undefined): string =>
  months === undefined ? '—' : months === endlessRunway ? 'Endless' : `${months} months`
