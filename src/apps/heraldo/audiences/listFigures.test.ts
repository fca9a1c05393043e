/*
 * Checks the list figures against numbers that can be worked out by hand, from readers that differ
 * in score, bounce and month alone.
 */
import { expect, it } from 'vitest'
import { audienceGrowth, engagementHistogram, listHealth, monthlySignups } from './listFigures.ts'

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
  // One bounce in ten gives 10 and three scores below 20 give 30, so the score is 100 - 30 - 45,
  // plus 10 because the average of 55 is above 50.
  expect(listHealth(readers)).toEqual({
    score: 35,
    bounceRate: 10,
    inactiveRate: 30,
    avgEngagement: 55,
  })
  // The same ten readers in three groups: 520 / 7 is the mean of the four 70s and three 80s, so
  // weighting by `readers` must lead to the same result.
  const groups = [
    { ...reader(10, 'hard'), readers: 1 },
    { ...reader(10), readers: 2 },
    { ...reader(520 / 7), readers: 7 },
  ]
  expect(listHealth(groups)).toEqual(listHealth(readers))
  const bands = engagementHistogram([100, 90, 89, 0, null].map((score) => reader(score)))
  expect(bands.map(({ pct }) => pct)).toEqual([40, 20, 0, 0, 0, 40])
  expect(monthlySignups([reader(50, null, '02'), reader(49)]).map(({ month }) => month)).toEqual([
    '2027-01',
    '2027-02',
  ])
})

it('measures growth against the first day, and against one where nobody was there', () => {
  const day = (total_subscribers: number) => ({
    total_subscribers,
    new_subscribers: 5,
    unsubscribes: 1,
  })
  expect(audienceGrowth([day(200), day(230)])).toMatchObject({
    netGrowth: 30,
    growthRate: 15,
    totalNew: 10,
  })
  // A first day of 0 is replaced by 1 as the base of the rate: (50 - 1) / 1 is 4900%, while the
  // net growth still counts from 0.
  expect(audienceGrowth([day(0), day(50)])).toMatchObject({ netGrowth: 50, growthRate: 4900 })
  expect(audienceGrowth([])).toMatchObject({ netGrowth: 0, growthRate: 0 })
})
