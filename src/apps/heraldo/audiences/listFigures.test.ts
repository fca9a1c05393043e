import { expect, it } from 'vitest'
import { engagementHistogram, listHealth, monthlySignups } from './listFigures.ts'

const reader = (
  engagement_score: number | null,
  bounce_type: string | null = null,
  month = '01',
) => ({
  engagement_score,
  bounce_type,
  created_at: `2027-${month}-05T00:00:00Z`,
})

it('judges a list by what is in it, and an empty one not at all', () => {
  expect(listHealth([])).toBeUndefined()
  const scores = [10, 10, 10, 70, 70, 70, 70, 80, 80, 80]
  const readers = scores.map((score, i) => reader(score, i === 0 ? 'hard' : null))
  expect(listHealth(readers)).toEqual({
    score: 35,
    bounceRate: 10,
    inactiveRate: 30,
    avgEngagement: 55,
  })
  const bands = engagementHistogram([100, 90, 89, 0, null].map((score) => reader(score)))
  expect(bands.map(({ pct }) => pct)).toEqual([40, 20, 0, 0, 0, 40])
  expect(monthlySignups([reader(50, null, '02'), reader(49)]).map(({ month }) => month)).toEqual([
    '2027-01',
    '2027-02',
  ])
})
