import type { Day } from '#lib/day.ts'
import type { Capital } from '../capital.ts'
import { allRows, buildCapTable, isPool, poolSize } from '../fullyDiluted.ts'
import type { Numeric } from '../records.ts'
import { computeRoundScenario, type RoundScenario } from './computeRoundScenario.ts'
import { prepareExit } from './prepareExit.ts'
import type { ScenarioRound } from './scenarioRound.ts'

interface OutcomeOptions {
  /** The pool's size in the company's profile, for companies without a class for it. */
  poolInProfile: Numeric
  today: Day
  /** Decimals of the company's currency. */
  digits: number
}

/** What rounds and a sale would do to a company as it stands: worked out once, asked often. */
export function prepareOutcomes(
  capital: Capital,
  { poolInProfile, today, digits }: OutcomeOptions,
) {
  const { shareholders, shareClasses, warrants, grants, safes: convertibles } = capital
  // The pool stands in a line of its own, with what has been granted of it.
  const held = buildCapTable({
    shareholders,
    shareClasses: shareClasses.filter(({ class_type: type }) => type !== 'option_pool'),
    warrants,
    today,
  })
  const pools = shareClasses.filter(isPool)
  const given = {
    shareholders: allRows(held).map((row) => ({ ...row, shares: row.totalSecurities })),
    totalShares: held.fullyDilutedShares,
    grants,
    convertibles,
    authorizedPool: poolSize(shareClasses, poolInProfile),
    poolLabel: pools.length === 1 ? pools[0]!.name : undefined,
    today,
  }
  return {
    roundsOf: (rounds: readonly ScenarioRound[]): RoundScenario =>
      computeRoundScenario({ ...given, rounds }),
    payAt: prepareExit(capital, today, digits),
  }
}
