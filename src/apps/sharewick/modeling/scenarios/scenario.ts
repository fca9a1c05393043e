import type { ShareClass, Shareholder } from '#lib/equity/records.ts'
import type { ScenarioRound } from '#lib/equity/scenarios/scenarioRound.ts'
import { clamp, sum, toNumber } from '#lib/number.ts'
import { isObject, readFilled, readList, readObject, readOneOf, readText } from '#lib/read.ts'

export interface EscrowTranche {
  id: string
  label: string
  monthsFromExit: number
  percent: number
}

export interface ExitScenario {
  exitValue: number
  escrowSchedule: EscrowTranche[]
}

/** What a person has entered: everything else follows from it and the cap table. */
export interface ScenarioModel {
  scenarioRounds: ScenarioRound[]
  exitScenario: ExitScenario
}

interface PayloadRecords {
  companyName: string
  totalShares: number
  shareClasses: readonly ShareClass[]
  shareholders: readonly Shareholder[]
}

/** What is stored of a scenario: its inputs, who held what when it was saved, and figures for a list. */
export function buildScenarioPayload(
  { scenarioRounds, exitScenario }: ScenarioModel,
  { companyName, totalShares, shareClasses, shareholders }: PayloadRecords,
) {
  return {
    inputs: {
      version: 1,
      companyName,
      scenarioRounds,
      exitScenario,
      assumptions: { totalShares },
      shareClassesSnapshot: shareClasses.map(
        ({ id, name, class_type, authorized_shares, issued_shares }) => ({
          id,
          name,
          class_type,
          authorized_shares,
          issued_shares,
        }),
      ),
      shareholdersSnapshot: shareholders.map(({ id, name, type, shares, share_class_id }) => ({
        id,
        name,
        type,
        shares,
        share_class_id,
      })),
    },
    results_summary: {
      roundCount: scenarioRounds.length,
      totalRaise: sum(scenarioRounds.map(({ raiseAmount }) => raiseAmount)),
      exitValue: exitScenario.exitValue,
    },
  }
}

/** The rounds and the exit in saved inputs. What they lack is left out, for the screen to keep its own. */
export function scenarioStateFromInputs(
  inputs: unknown,
  newId: () => string,
): Partial<ScenarioModel> {
  const { scenarioRounds, exitScenario } = readObject(inputs)
  const rounds = readList(scenarioRounds)
  const exit = readObject(exitScenario)
  return {
    ...(rounds.length > 0 && {
      scenarioRounds: rounds.map(readObject).map((round) => ({
        id: readFilled(round.id) ?? newId(),
        name: readText(round.name, 'Round'),
        raiseAmount: toNumber(round.raiseAmount),
        preMoneyValuation: toNumber(round.preMoneyValuation),
        optionPoolExpansion: toNumber(round.optionPoolExpansion),
        ...roundExtras(round),
      })),
    }),
    ...(Number.isFinite(exit.exitValue) && {
      exitScenario: {
        exitValue: toNumber(exit.exitValue),
        escrowSchedule: readList(exit.escrowSchedule)
          .map(readObject)
          .map((tranche) => ({
            id: tranche.id == null ? newId() : String(tranche.id),
            label: readText(tranche.label, 'Tranche'),
            monthsFromExit: Math.max(0, toNumber(tranche.monthsFromExit)),
            percent: clamp(toNumber(tranche.percent), 0, 100),
          })),
      },
    }),
  }
}

/** What a stored round says beyond its three figures. */
export function roundExtras({
  poolTiming,
  secondary,
}: Record<string, unknown>): Pick<ScenarioRound, 'poolTiming' | 'secondary'> {
  const timing = readOneOf(poolTiming, ['pre_money', 'post_money'], 'post_money')
  return {
    ...(timing === 'pre_money' && { poolTiming: timing }),
    ...(isObject(secondary) && {
      secondary: {
        amount: Math.max(0, toNumber(secondary.amount)),
        sellerId: readText(secondary.sellerId, ''),
      },
    }),
  }
}

/** Whether two models say the same, whatever the order in which their parts were entered. */
export function isSameModel(one: ScenarioModel, other: Partial<ScenarioModel>): boolean {
  const inOrder = (model: Partial<ScenarioModel>) =>
    JSON.stringify(scenarioStateFromInputs(model, () => ''))
  return inOrder(one) === inOrder(other)
}
