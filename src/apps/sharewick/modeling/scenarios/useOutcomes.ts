import { useMemo } from 'react'
import { currencyDigits } from '#lib/currency.ts'
import { localToday } from '#lib/day.ts'
import type { RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { prepareOutcomes } from '#lib/equity/scenarios/prepareOutcomes.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { Capital } from '../../parts/useCapTable.ts'
import { applyEscrowHoldback, totalEscrowPercent } from './escrow.ts'
import type { ExitScenario, ScenarioModel } from './scenario.ts'

/** What follows from scenarios on the company's cap table as it stands today. */
export function useOutcomes(capital: Capital) {
  const { company, settings } = useEquity()
  const { option_pool_authorized: poolInProfile } = company
  const digits = currencyDigits(settings.currency)
  return useMemo(() => {
    const { roundsOf, payAt } = prepareOutcomes(capital, {
      poolInProfile,
      today: localToday(),
      digits,
    })
    return {
      roundsOf,
      exitOf: ({ exitValue, escrowSchedule }: ExitScenario) => {
        const result = payAt(exitValue)
        if (!result) return undefined
        const percent = totalEscrowPercent(escrowSchedule)
        return { result, escrow: applyEscrowHoldback(result.payouts, exitValue, percent, digits) }
      },
    }
  }, [capital, poolInProfile, digits])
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
