import { type Day, readDay } from '#lib/day.ts'
import { clamp, toNumber } from '#lib/number.ts'
import { isObject, readFilled, readObject, readOneOf } from '#lib/read.ts'
import { grantBudgetUnits } from './budgetUnits.ts'
import { type Grant, percentOf, wholeNumber } from './grant.ts'

export interface SubBudget {
  id: string
  label: string
  /** Percent of the annual ceiling. */
  pct: number
}

export interface GrantBudgetPolicy {
  v: 1
  enabled: boolean
  /** The part of the year's opening reserve that may be granted in the year, in percent. */
  annualCeilingPct: number
  refreshMode: 'evergreen' | 'fixed'
  /** 1 is January. */
  fiscalYearStartMonth: number
  subBudgets: SubBudget[]
}

export interface GrantBudgetYear {
  fiscalYear: number
  openingReserve: number
  annualCeiling: number
  grantedThisYear: number
  /** Negative when more was granted than the ceiling allows. */
  remainingCeiling: number
  overCeiling: boolean
  cumulativeGranted: number
  subBudgets: { id: string; label: string; budget: number; granted: number; remaining: number }[]
}

export interface BudgetCompany {
  authorized_shares: number
  option_pool_authorized: number
}

/** Cohort grants draw on this one. */
export const contributionBudgetId = 'contribution'

export const defaultCef: GrantBudgetPolicy = {
  v: 1,
  enabled: false,
  annualCeilingPct: 25,
  refreshMode: 'fixed',
  fiscalYearStartMonth: 1,
  subBudgets: [
    { id: 'new_hires', label: 'New hires', pct: 50 },
    { id: contributionBudgetId, label: 'Contribution', pct: 30 },
    { id: 'retention', label: 'Retention', pct: 15 },
    { id: 'advisors', label: 'Advisors', pct: 5 },
  ],
}

/** Between 0 and 100; what is no number is 0. */
export const clampPercent = (value: unknown): number => clamp(toNumber(value), 0, 100)

function readSubBudget(value: unknown): SubBudget[] {
  const { id, label, pct } = readObject(value)
  const name = readFilled(label)
  if (!name) return []
  return [
    {
      id: readFilled(id) ?? name.toLowerCase().replace(/\s+/g, '_'),
      label: name,
      pct: clampPercent(pct),
    },
  ]
}

export function normalizeCefConfig(value: unknown): GrantBudgetPolicy {
  const stored = isObject(value) ? value : {}
  const { annualCeilingPct: pct, fiscalYearStartMonth: month } = stored
  const subBudgets = Array.isArray(stored.subBudgets)
    ? stored.subBudgets.flatMap(readSubBudget)
    : []
  return {
    v: 1,
    enabled: stored.enabled === true,
    annualCeilingPct: Number.isFinite(pct) ? clampPercent(pct) : defaultCef.annualCeilingPct,
    refreshMode: readOneOf(stored.refreshMode, ['evergreen', 'fixed'], 'fixed'),
    fiscalYearStartMonth:
      typeof month === 'number' && Number.isInteger(month) && month >= 1 && month <= 12
        ? month
        : defaultCef.fiscalYearStartMonth,
    subBudgets: subBudgets.length > 0 ? subBudgets : defaultCef.subBudgets,
  }
}

/** A fiscal year is named after the calendar year in which it ends. */
export function fiscalYearOf(day: Day, startMonth: number): number {
  const next = startMonth > 1 && Number(day.slice(5, 7)) >= startMonth
  return Number(day.slice(0, 4)) + (next ? 1 : 0)
}

/** What a year granted, in all and by sub-budget. */
interface YearUnits {
  total: number
  bySubBudget: Map<string, number>
}

function addUnits(year: YearUnits, units: number, subBudgetId: string | undefined) {
  year.total += units
  if (subBudgetId) {
    year.bySubBudget.set(subBudgetId, (year.bySubBudget.get(subBudgetId) ?? 0) + units)
  }
}

function unitsByYear(grants: Grant[], startMonth: number, today: Day): Map<number, YearUnits> {
  const drawing = grants
    .map((grant) => {
      const day = readDay(grant.grant_date)
      const year = day ? fiscalYearOf(day, startMonth) : undefined
      return { year, units: grantBudgetUnits(grant, today), subBudgetId: grant.terms?.subBudgetId }
    })
    .filter(({ units }) => units > 0)
  // Grants without a date were made before anybody kept dates.
  const dated = drawing.flatMap(({ year }) => year ?? [])
  const earliest = dated.length > 0 ? Math.min(...dated) : 0
  const years = new Map<number, YearUnits>()
  for (const { year = earliest, units, subBudgetId } of drawing) {
    const known = years.get(year) ?? { total: 0, bySubBudget: new Map() }
    addUnits(known, units, subBudgetId)
    years.set(year, known)
  }
  return years
}

export function computeGrantBudgetUsage(
  company: BudgetCompany,
  grants: Grant[],
  policy: GrantBudgetPolicy,
  fiscalYear?: number,
  /** Without it, what people leave behind still counts as theirs. */
  today: Day = '',
) {
  const reserve = wholeNumber(company.option_pool_authorized)
  const units = unitsByYear(grants, policy.fiscalYearStartMonth, today)
  const reported = new Set(units.keys())
  if (fiscalYear !== undefined) reported.add(fiscalYear)

  let granted = 0
  const years = [...reported]
    .sort((a, b) => a - b)
    .map((year): GrantBudgetYear => {
      const openingReserve = Math.max(0, reserve - granted)
      const annualCeiling = percentOf(openingReserve, clampPercent(policy.annualCeilingPct))
      const grantedThisYear = units.get(year)?.total ?? 0
      granted += grantedThisYear
      return {
        fiscalYear: year,
        openingReserve,
        annualCeiling,
        grantedThisYear,
        remainingCeiling: annualCeiling - grantedThisYear,
        overCeiling: grantedThisYear > annualCeiling,
        cumulativeGranted: granted,
        subBudgets: policy.subBudgets.map(({ id, label, pct }) => {
          const budget = percentOf(annualCeiling, clampPercent(pct))
          const used = units.get(year)?.bySubBudget.get(id) ?? 0
          return { id, label, budget, granted: used, remaining: budget - used }
        }),
      }
    })
  return {
    authorizedShares: wholeNumber(company.authorized_shares),
    reserve,
    totalGranted: granted,
    poolRemaining: Math.max(0, reserve - granted),
    years,
    currentYear:
      fiscalYear === undefined
        ? years.at(-1)
        : years.find((year) => year.fiscalYear === fiscalYear),
  }
}

export type GrantBudgetUsage = ReturnType<typeof computeGrantBudgetUsage>

/** The most that one more grant or cohort may take: never more than the pool still holds. */
export function budgetLeft(
  usage: GrantBudgetUsage,
  policy: GrantBudgetPolicy,
  subBudgetId?: string,
): number {
  const year = usage.currentYear
  if (!policy.enabled || !year) return usage.poolRemaining
  const part = year.subBudgets.find(({ id }) => id === subBudgetId)
  return Math.max(
    0,
    Math.min(usage.poolRemaining, year.remainingCeiling, part?.remaining ?? year.remainingCeiling),
  )
}
