import { describe, expect, it } from 'vitest'
import { buildSbcExpenseSchedule } from './expense.ts'
import { defaultAssumptions } from './fairValue.ts'
import { grantOf } from './fixture.ts'
import { buildRecognizedExpense, type MeasuredGrant } from './recognizedExpense.ts'

// 4,800 shares at 1.00: 100.00 for each of 48 months.
const award: MeasuredGrant = grantOf({ grant_type: 'rsu', grant_date_fmv: 1 })
const graded = { ...defaultAssumptions, attribution: 'graded' }
const totals = (change: Partial<MeasuredGrant> = {}, assumptions = defaultAssumptions) =>
  buildRecognizedExpense([{ ...award, ...change }], assumptions).map(
    ({ monthKey, total }) => [monthKey, total] as const,
  )
const cumulative = (change: Partial<MeasuredGrant>, assumptions = defaultAssumptions) =>
  buildRecognizedExpense([{ ...award, ...change }], assumptions).at(-1)?.cumulative

it.each([
  ['evenly', defaultAssumptions],
  ['by vest', graded],
])(
  'is the plain schedule, expensed %s, while nobody leaves or was hired earlier',
  (_, assumptions) => {
    for (const change of [{}, { cliff_months: 12, vesting_schedule: 'quarterly' }]) {
      const grant = { ...award, ...change }
      expect(buildRecognizedExpense([grant], assumptions)).toEqual(
        buildSbcExpenseSchedule([grant], assumptions),
      )
    }
  },
)

it.each([
  ['evenly', defaultAssumptions],
  ['by vest', graded],
])('costs vested shares in full, expensed %s, whatever was expected to be forfeited', (_, plan) => {
  const expecting = { ...plan, forfeitureRate: 0.2 }
  expect(cumulative({}, expecting)).toBe(4800)
  // 13 months had vested by then.
  const left = { termination_date: '2025-02-20', status: 'terminated' }
  expect(cumulative(left, expecting)).toBe(1300)
  // Less is booked as long as the cliff is ahead, and the rest on the way there.
  const early = totals({ cliff_months: 12 }, expecting)
  expect(early[0]![1]).toBeLessThan(totals({ cliff_months: 12 }, plan)[0]![1])
})

it('leaves past months as they were once a grant is put away that was exercised or left behind', () => {
  const archived_at = '2029-02-01T09:00:00Z'
  for (const over of [{ shares_exercised: 4800 }, { termination_date: '2025-02-20' }]) {
    expect(totals({ ...over, archived_at })).toEqual(totals(over))
  }
  expect(totals({ archived_at })).toEqual([])
})

it('begins with the grant, and with what had vested by then', () => {
  const months = totals({ vesting_start_date: '2024-01-01', grant_date: '2025-01-15' })
  // 12 months had vested; 36 months of service are left for the other 3,600.
  expect(months.slice(0, 2)).toEqual([
    ['2025-01', 1300],
    ['2025-02', 100],
  ])
  expect(months).toHaveLength(36)
  expect(cumulative({ grant_date: '2025-01-15', termination_date: '2025-01-31' })).toBe(1200)
})

describe('a grant that was measured', () => {
  const option = { ...award, grant_type: 'iso', strike_price: 1 }
  it('keeps its cost when the company’s assumptions change', () => {
    const changed = { ...defaultAssumptions, volatility: 0.9 }
    const before = buildRecognizedExpense([option], defaultAssumptions)
    const { forfeitureRate: _, ...measured_with } = defaultAssumptions
    expect(buildRecognizedExpense([{ ...option, measured_with }], changed)).toEqual(before)
    expect(buildRecognizedExpense([option], changed)).not.toEqual(before)
  })
})

it('costs a met condition in full on its day, and takes a missed one back', () => {
  const part = { sharesPct: 40 }
  const met = { ...part, status: 'met', resolved: '2024-06-20' }
  const missed = { ...part, status: 'missed', resolved: '2024-06-20' }
  const june = (condition: object) =>
    buildRecognizedExpense(
      [{ ...award, terms: { conditions: [condition as never] } }],
      defaultAssumptions,
    ).find(({ monthKey }) => monthKey === '2024-06')!.cumulative
  // 60 a month by time, and the 1,920 shares of the condition.
  expect(june(met)).toBe(360 + 1920)
  expect(june(missed)).toBe(360)
})

it('costs what vests early in full on its day', () => {
  const months = totals({ early_vests: [{ day: '2024-06-20', shares: 1000 }] })
  // 600 for half a year of service, but 1,000 have vested: the service catches up in November.
  expect(months.slice(4, 7)).toEqual([
    ['2024-05', 100],
    ['2024-06', 500],
    ['2024-11', 100],
  ])
  expect(cumulative({ early_vests: [{ day: '2024-06-20', shares: 1000 }] })).toBe(4800)
})
