import type { ScenarioRound } from '#lib/equity/scenarios/scenarioRound.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import type { EquitySettings } from '../../frame/settings/equitySettings.ts'
import type { FundingRound } from '../../records/rounds.ts'
import type { ScenarioModel } from './scenario.ts'

const ladder = ['Seed', 'Series A', 'Series B', 'Series C', 'Series D', 'Series E']

/** What follows the latest of these rounds that has a usual name. */
function nextName(names: readonly string[]): string {
  const known = ladder.findLastIndex((step) =>
    names.some((name) => name.toLowerCase().startsWith(step.toLowerCase())),
  )
  return ladder[known + 1] ?? 'Next round'
}

/** Another round, a step up: twice the money at twice the valuation that the last one reached. */
export const roundAfter = (
  rounds: readonly ScenarioRound[],
  earlierNames: readonly string[],
): ScenarioRound => {
  const last = rounds.at(-1)
  return {
    id: crypto.randomUUID(),
    name: nextName([...earlierNames, ...rounds.map(({ name }) => name)]),
    raiseAmount: last ? last.raiseAmount * 2 : 2_000_000,
    preMoneyValuation: last ? (last.preMoneyValuation + last.raiseAmount) * 2 : 8_000_000,
    optionPoolExpansion: last?.optionPoolExpansion ?? 10,
  }
}

/** Where a new scenario begins: with the company's last priced round and its waterfall settings. */
export function startModel(
  rounds: readonly FundingRound[],
  { defaultMaxExit, defaultEscrow }: EquitySettings['waterfall'],
): ScenarioModel {
  const last = rounds.find(
    (round) =>
      round.status === 'closed' &&
      !round.archived_at &&
      round.post_money_valuation > 0 &&
      !isConvertibleRound(round.notes),
  )
  const names = rounds.map(({ name }) => name)
  // The same ids each time, so that a scenario nobody has touched is known by them.
  const first = { ...roundAfter([], names), id: 'first' }
  return {
    scenarioRounds: [
      last
        ? {
            ...first,
            raiseAmount: last.raised_amount * 2,
            preMoneyValuation: last.post_money_valuation * 2,
          }
        : first,
    ],
    exitScenario: {
      exitValue: defaultMaxExit / 2,
      escrowSchedule: [
        {
          id: 'first',
          label: '12-month indemnity',
          monthsFromExit: 12,
          percent: defaultEscrow || 10,
        },
      ],
    },
  }
}
