import { ownKey } from '#core/session/userOnDevice.ts'
import type { ScenarioRound } from '#lib/equity/scenarios/scenarioRound.ts'
import { clamp } from '#lib/number.ts'
import { isObject, readFilled, readList, readText } from '#lib/read.ts'
import { type EscrowTranche, roundExtras, type ScenarioModel } from './scenario.ts'

/** What a person is working on, kept on this device until they save it. */
export interface ScenarioDraft extends ScenarioModel {
  v: 1
  tab: 'round' | 'exit'
  /** The saved scenario that is being worked on. */
  activeScenarioId: string | null
  activeScenarioName: string | null
  /** The id of the saved scenario to compare with. */
  baseline: string | null
  updatedAt: string
}

const keyOf = (companyId: string) => ownKey(`sharewick.scenario.${companyId}`)
const text = (value: unknown) => (typeof value === 'string' ? value : null)

/** The working copy of a company, or nothing where there is none that can be read whole. */
export function loadScenarioDraft(companyId: string | null | undefined): ScenarioDraft | undefined {
  if (!companyId) return undefined
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(keyOf(companyId)) ?? '')
    if (!isObject(stored) || stored.v !== 1 || !Array.isArray(stored.scenarioRounds)) {
      return undefined
    }
    const scenarioRounds = stored.scenarioRounds.flatMap((round) => parseRestoredRound(round) ?? [])
    const exit = stored.exitScenario
    if (scenarioRounds.length === 0 || !isObject(exit)) return undefined
    const { exitValue } = exit
    if (typeof exitValue !== 'number' || !Number.isFinite(exitValue)) return undefined
    return {
      v: 1,
      tab: stored.tab === 'exit' ? 'exit' : 'round',
      scenarioRounds,
      exitScenario: {
        exitValue,
        escrowSchedule: readList(exit.escrowSchedule).flatMap((one) => readTranche(one) ?? []),
      },
      activeScenarioId: text(stored.activeScenarioId),
      activeScenarioName: text(stored.activeScenarioName),
      baseline: text(stored.baseline),
      updatedAt: readText(stored.updatedAt, new Date(0).toISOString()),
    }
  } catch {
    return undefined
  }
}

export function storeScenarioDraft(companyId: string, draft: ScenarioDraft): void {
  try {
    localStorage.setItem(keyOf(companyId), JSON.stringify(draft))
  } catch {
    // Storage may be full or switched off.
  }
}

/** A stored round, unless one of its figures is missing. */
export function parseRestoredRound(stored: unknown): ScenarioRound | undefined {
  if (!isObject(stored)) return undefined
  const { raiseAmount: raise, preMoneyValuation: preMoney, optionPoolExpansion: pool } = stored
  if (!isFigure(raise) || !isFigure(preMoney) || !isFigure(pool)) return undefined
  return {
    id: readFilled(stored.id) ?? `scenario-restored-${Math.abs(raise) + Math.abs(preMoney)}`,
    name: readText(stored.name, 'Round').slice(0, 60),
    raiseAmount: raise,
    preMoneyValuation: preMoney,
    optionPoolExpansion: Math.min(pool, 99),
    ...roundExtras(stored),
  }
}

function readTranche(stored: unknown): EscrowTranche | undefined {
  if (!isObject(stored)) return undefined
  const { id, label, monthsFromExit: months, percent } = stored
  if (typeof id !== 'string' || !isFigure(months) || !isFigure(percent)) return undefined
  return {
    id,
    label: readText(label, '').slice(0, 60),
    monthsFromExit: clamp(Math.round(months), 0, 240),
    percent: clamp(percent, 0, 100),
  }
}

const isFigure = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)
