import { describe, expect, it } from 'vitest'
import {
  budgetLeft,
  computeGrantBudgetUsage,
  defaultCef,
  fiscalYearOf,
  normalizeCefConfig,
} from './budget.ts'
import { grantOf } from './fixture.ts'

const company = { authorized_shares: 10_000_000, option_pool_authorized: 1_000_000 }
const policy = { ...defaultCef, enabled: true, annualCeilingPct: 10 }
const granted = (grant_date: string | null, shares_granted: number, changes = {}) =>
  grantOf({ grant_date, shares_granted, ...changes })

describe('stored policy', () => {
  it('falls back field by field', () => {
    expect(normalizeCefConfig(undefined)).toEqual(defaultCef)
    const policy = normalizeCefConfig({
      enabled: 'yes',
      annualCeilingPct: 140,
      fiscalYearStartMonth: 4.5,
      subBudgets: [
        { label: ' Core Team ', pct: 60 },
        { label: ' ', pct: 40 },
      ],
    })
    expect(policy).toMatchObject({ enabled: false, annualCeilingPct: 100, fiscalYearStartMonth: 1 })
    expect(policy.subBudgets).toEqual([{ id: 'core_team', label: 'Core Team', pct: 60 }])
  })

  it('names a fiscal year after the year in which it ends', () => {
    expect(fiscalYearOf('2026-06-30', 7)).toBe(2026)
    expect(fiscalYearOf('2026-07-01', 7)).toBe(2027)
    expect(fiscalYearOf('2026-12-31', 1)).toBe(2026)
  })
})

describe('usage by fiscal year', () => {
  it('opens each year with what the years before it left', () => {
    const terms = { subBudgetId: 'contribution' }
    const grants = [granted('2025-03-01', 50_000), granted(null, 10_000, { terms })]
    const usage = computeGrantBudgetUsage(company, grants, policy, 2026)
    expect(usage.years).toMatchObject([
      {
        fiscalYear: 2025,
        openingReserve: 1_000_000,
        annualCeiling: 100_000,
        remainingCeiling: 40_000,
      },
      { fiscalYear: 2026, openingReserve: 940_000, annualCeiling: 94_000, grantedThisYear: 0 },
    ])
    expect(usage.years[0]?.subBudgets[1]).toEqual({
      id: 'contribution',
      label: 'Contribution',
      budget: 30_000,
      granted: 10_000,
      remaining: 20_000,
    })
    expect(budgetLeft(usage, policy, 'contribution')).toBe(28_200)
    expect(budgetLeft(usage, { ...policy, enabled: false })).toBe(940_000)
  })

  it('returns the shares of cancelled grants, except those exercised', () => {
    const grants = [
      granted('2025-03-01', 120_000),
      granted('2025-04-01', 80_000, { status: 'cancelled', shares_exercised: 5000 }),
    ]
    const usage = computeGrantBudgetUsage(company, grants, policy)
    expect(usage).toMatchObject({ totalGranted: 125_000, poolRemaining: 875_000 })
    expect(usage.currentYear).toMatchObject({ remainingCeiling: -25_000, overCeiling: true })
    expect(budgetLeft(usage, policy)).toBe(0)
  })
})
