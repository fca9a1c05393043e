import { Anchor, CalendarRange, CloudRain, type LucideIcon, Rocket } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import type { Day } from '#lib/day.ts'
import { type Hue, looksOf } from '../../parts/looks.ts'
import { recordsWith } from '../../parts/recordsWith.ts'
import type { Look } from '../../parts/styles.ts'
import { roundEntries } from '../../records/entries.ts'

export type ScenarioId = 'best' | 'base' | 'worst'

/** Three futures of the company after the round. */
export const SCENARIO_CASES: Readonly<
  Record<ScenarioId, Look & { subtitle: string; icon: LucideIcon; bar: string }>
> = looksOf<ScenarioId, { subtitle: string; icon: LucideIcon; bar: string }>({
  best: {
    label: 'Bull Case',
    hue: 'emerald' satisfies Hue,
    subtitle: 'Everything clicks',
    icon: Rocket,
    bar: '#10b981',
  },
  base: {
    label: 'Base Case',
    hue: 'blue',
    subtitle: 'Conservative plan',
    icon: Anchor,
    bar: '#3b82f6',
  },
  worst: {
    label: 'Bear Case',
    hue: 'amber',
    subtitle: 'Headwinds persist',
    icon: CloudRain,
    bar: '#f59e0b',
  },
})

/** What a plan expects of a quarter. Amounts are in the round's currency. */
export interface PlanQuarter {
  id: string
  scenario: string
  /** The quarter's first day. */
  quarter: Day
  arr: number
  /** What is spent a month beyond what comes in. */
  burn: number
  /** At the quarter's end. */
  cashBalance: number
  headcount?: number
  customers?: number
}

const quarters = roundEntries<PlanQuarter>('plan_quarter')

/** The quarters of one plan. */
const planOf = (scenario: ScenarioId) =>
  defineRegister({
    id: `plan-${scenario}`,
    noun: 'quarter',
    icon: CalendarRange,
    hint: `What you expect of each quarter in the ${SCENARIO_CASES[scenario].label.toLowerCase()}.`,
    records: recordsWith(quarters, { scenario }),
    fields: [
      { key: 'quarter', label: 'A day of the quarter', kind: 'day', required: true },
      { key: 'arr', label: 'Revenue of a year (ARR)', kind: 'decimal', required: true },
      {
        key: 'burn',
        label: 'Spent a month, net',
        kind: 'decimal',
        required: true,
        allowNegative: true,
      },
      {
        key: 'cashBalance',
        label: 'Cash at its end',
        kind: 'decimal',
        required: true,
        allowNegative: true,
      },
      { key: 'headcount', label: 'Team', kind: 'number' },
      { key: 'customers', label: 'Customers', kind: 'number' },
    ],
  })

export const plans = { best: planOf('best'), base: planOf('base'), worst: planOf('worst') }

/** "Q2 '27" */
export const quarterLabel = (day: Day): string =>
  `Q${Math.ceil(Number(day.slice(5, 7)) / 3)} '${day.slice(2, 4)}`

export const inOrder = (rows: readonly PlanQuarter[]): PlanQuarter[] =>
  [...rows].sort((a, b) => (a.quarter < b.quarter ? -1 : 1))
