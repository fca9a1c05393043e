import { expect, it } from 'vitest'
import { grantOf } from './fixture.ts'
import { buildJourneyMilestones, computeEquityLevel, daysUntilText } from './journey.ts'

const achieved = (grants: Parameters<typeof buildJourneyMilestones>[0], day: string) =>
  buildJourneyMilestones(grants, day)
    .filter((milestone) => milestone.achieved)
    .map(({ id, date }) => [id, date])

it('reaches the milestones as the grants vest', () => {
  const grants = [
    grantOf({ accepted_at: '2024-02-01T09:00:00Z' }),
    grantOf({ status: 'cancelled', shares_exercised: 9 }),
  ]
  expect(achieved(grants, '2025-01-14')).toEqual([['grant_accepted', '2024-02-01']])
  expect(achieved(grants, '2025-01-15')).toEqual([
    ['grant_accepted', '2024-02-01'],
    ['cliff_passed', '2025-01-15'],
    ['quarter_vested', undefined],
  ])
  expect(buildJourneyMilestones(grants, '2025-01-15')[3]?.detail).toBe('25% vested overall')
})

it('counts levels by the vested part', () => {
  expect(computeEquityLevel([grantOf()], '2025-07-15')).toEqual({
    level: 3,
    title: 'Growing',
    progressToNext: 0.5,
  })
  expect(computeEquityLevel([grantOf()], '2028-01-15')).toMatchObject({
    level: 6,
    progressToNext: 1,
  })
  expect(computeEquityLevel([grantOf({ status: 'cancelled' })], '2028-01-15').level).toBe(1)
})

it.each([
  ['2026-06-30', 'today'],
  ['2026-07-01', 'tomorrow'],
  ['2026-08-14', 'in 45 days'],
  ['2026-09-13', 'in ~3 months'],
])('%s is %s', (day, text) => {
  expect(daysUntilText('2026-06-30', day)).toBe(text)
})
