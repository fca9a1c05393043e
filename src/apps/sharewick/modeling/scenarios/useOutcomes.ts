import { useMemo } from 'react'
import { currencyDigits } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import { allRows, buildCapTable, isPool, poolSize } from '#lib/equity/fullyDiluted.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { Capital } from '../../parts/useCapTable.ts'
import { computeRoundScenario, type RoundScenario } from './computeRoundScenario.ts'
import { applyEscrowHoldback, totalEscrowPercent } from './escrow.ts'
import { prepareExit } from './prepareExit.ts'
import type { ExitScenario, ScenarioModel, ScenarioRound } from './scenario.ts'

/** What follows from scenarios on the company's cap table as it stands today. */
export function useOutcomes(capital: Capital) {
  const { company, settings } = useEquity()
  const { option_pool_authorized: inProfile } = company
  const digits = currencyDigits(settings.currency)
  return useMemo(() => {
    const today = localToday()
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
      authorizedPool: poolSize(shareClasses, inProfile),
      poolLabel: pools.length === 1 ? pools[0]!.name : undefined,
      today,
    }
    const payAt = prepareExit(capital, today, digits)
    return {
      roundsOf: (rounds: readonly ScenarioRound[]) => computeRoundScenario({ ...given, rounds }),
      exitOf: ({ exitValue, escrowSchedule }: ExitScenario) => {
        const result = payAt(exitValue)
        if (!result) return undefined
        const percent = totalEscrowPercent(escrowSchedule)
        return { result, escrow: applyEscrowHoldback(result.payouts, exitValue, percent, digits) }
      },
    }
  }, [capital, inProfile, digits])
}

export type Outcomes = ReturnType<typeof useOutcomes>
export type ExitOutcome = ReturnType<Outcomes['exitOf']>

export interface Outcome {
  rounds: RoundScenario
  exit: ExitOutcome
}

export const useOutcome = (
  { roundsOf, exitOf }: Outcomes,
  { scenarioRounds, exitScenario }: ScenarioModel,
): Outcome => {
  const rounds = useMemo(() => roundsOf(scenarioRounds), [roundsOf, scenarioRounds])
  const exit = useMemo(() => exitOf(exitScenario), [exitOf, exitScenario])
  return useMemo(() => ({ rounds, exit }), [rounds, exit])
}

export const founderDilution = ({ finalOwnership }: RoundScenario): number =>
  sum(founders(finalOwnership).map(({ dilution }) => dilution))

export const founders = <Line extends { type: string }>(lines: readonly Line[]): Line[] =>
  lines.filter(({ type }) => type.toLowerCase() === 'founder')

/** The saved scenario to compare with. */
export interface Baseline {
  name: string
  outcome: Outcome
}
