/*
 * Defines the three plans twice over: how each looks, and the register through which its quarters
 * are read and edited. The registers are built while the module loads and take their hint from the
 * looks, so `SCENARIO_CASES` and `quarters` must be initialised before `planOf` is called.
 */
import { Anchor, CalendarRange, CloudRain, type LucideIcon, Rocket } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { type Hue, looksOf } from '../../parts/looks.ts'
import { recordsWith } from '../../parts/recordsWith.ts'
import type { Look } from '../../parts/styles.ts'
import { roundEntries } from '../../records/entries.ts'
import type { PlanQuarter } from './quarters.ts'

/**
 * These ids key both the looks and the registers, and are handed to the records as `scenario`.
 */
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

/**
 * One source of entries serves all three registers; what sets them apart is the `scenario` each
 * passes along with it.
 */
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

/**
 * The keys must match `ScenarioId`, because `ScenarioPlans` looks registers up by it. A further
 * scenario also needs its own `useList` call there, as that component calls the hooks one by one.
 */
export const plans = { best: planOf('best'), base: planOf('base'), worst: planOf('worst') }
