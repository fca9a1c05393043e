import { expect, it } from 'vitest'
import { estimateExerciseTax } from './exerciseTax.ts'

// 10,000 options at 0.50 on shares worth 10.50: a gain of 100,000.
const exercise = { shares: 10_000, strikePrice: 0.5, fmv: 10.5, grantType: 'nso' }

it('adds federal, payroll and state tax on an NSO in California', () => {
  expect(estimateExerciseTax({ ...exercise, region: 'us', state: 'ca' })).toMatchObject({
    bargainElement: 100_000,
    ordinaryIncome: 100_000,
    federalTax: 22_000 + 6200 + 1450,
    stateTax: 10_230,
    totalTax: 39_880,
    employerWithholding: 39_880,
    effectiveRatePct: 39.88,
    cashRequired: 44_880,
  })
})

it('applies the higher bands only to what lies above them', () => {
  const { lines } = estimateExerciseTax({ ...exercise, shares: 200_000, region: 'us', state: 'TX' })
  expect(lines.map(({ amount }) => amount)).toEqual([
    220_000 + 370_000,
    184_500 * 0.062,
    2900 + 1_800_000 * 0.0235,
    0,
  ])
})

it('taxes an ISO at exercise only outside the United States', () => {
  const iso = { ...exercise, grantType: 'iso' }
  const american = estimateExerciseTax({ ...iso, region: 'us' })
  expect(american).toMatchObject({ ordinaryIncome: 0, totalTax: 0, cashRequired: 5000 })
  expect(american.notes).toEqual([expect.stringContaining('alternative minimum tax')])
  expect(estimateExerciseTax({ ...iso, region: 'uk_eu' }).totalTax).toBe(42_000)
})

it('says so when the tax of a state is missing', () => {
  const { notes, stateTax } = estimateExerciseTax({ ...exercise, region: 'us', state: 'OH' })
  expect(stateTax).toBe(0)
  expect(notes).toContain('State income tax of OH is not included.')
})

it('finds no gain below the strike price, and no price to pay for a SAR', () => {
  expect(estimateExerciseTax({ ...exercise, fmv: 0.4, region: 'india' })).toMatchObject({
    bargainElement: 0,
    effectiveRatePct: 0,
    cashRequired: 5000,
  })
  expect(estimateExerciseTax({ ...exercise, grantType: 'sar', region: 'india' }).cashRequired).toBe(
    31_200,
  )
})
