import { expect, it } from 'vitest'
import { creditMatrices } from './creditMatrices.ts'
import {
  computeContributionCredits,
  creditsByCategory,
  normalizeCreditMatrices,
} from './credits.ts'

const category = (id: string, cap: number) => ({ id, label: id, cap, color: 'red', activities: [] })
const matrix = {
  name: 'Advisors',
  categories: [category('intros', 20), category('advice', 50)],
  overallCap: 60,
  fullPct: 0.6,
}

it('caps each category, then the whole, and turns credits into shares', () => {
  const result = computeContributionCredits({ intros: 30, advice: 9 }, matrix, 10_000_000)
  expect(result.categories[0]).toMatchObject({ raw: 30, capped: 20, overCap: true })
  expect(result).toMatchObject({ rawTotal: 39, awardedCredits: 29, awardedShares: 29_000 })
  expect(computeContributionCredits({ intros: 30, advice: 50 }, matrix, 10_000_000)).toMatchObject({
    awardedCredits: 60,
    overallCapped: true,
    fillFraction: 1,
    awardedShares: 60_000,
  })
})

it('counts verified and awarded contributions only', () => {
  const entry = (status: string) => ({ categoryId: 'intros', credits: 5, status })
  expect(creditsByCategory(['logged', 'verified', 'awarded', 'reversed'].map(entry))).toEqual({
    intros: 10,
  })
})

it('reads stored matrices back as they were, and leaves out what is none', () => {
  const stored = JSON.parse(JSON.stringify({ ...creditMatrices, broken: { categories: [{}] } }))
  expect(normalizeCreditMatrices(stored)).toEqual(creditMatrices)
})
