import { expect, it } from 'vitest'
import { grantOf } from './fixture.ts'
import { computeIssuanceWindow, issuanceProfileFor, projectIssuanceBurn } from './issuance.ts'

const profile = { ...issuanceProfileFor('us', 'USD'), reviewPoint: 1000, planningMarker: 2000 }
const today = '2026-06-30'
const issued = (id: string, grant_date: string | null, changes = {}) =>
  grantOf({ id, grant_date, shares_granted: 100, strike_price: 3, ...changes })

it('counts what was issued in the 365 days up to today', () => {
  const window = computeIssuanceWindow(
    [
      issued('before', '2025-06-29'),
      issued('first day', '2025-06-30'),
      issued('award', '2026-06-01', { grant_type: 'rsu', grant_date_fmv: 9 }),
      issued('declined', '2026-06-02', { status: 'declined' }),
      issued('undated', null),
    ],
    profile,
    today,
  )
  expect(window).toMatchObject({
    totalValue: 1200,
    status: 'review',
    pctOfMarker: 60,
    excludedCount: 1,
  })
  expect(window.contributors.map(({ grant, inWindow }) => [grant.id, inWindow])).toEqual([
    ['award', true],
    ['first day', true],
    ['before', false],
  ])
  // 900 in 90 days is 10 a day; 800 are left to the marker.
  expect(projectIssuanceBurn(window)).toEqual({
    toReviewPoint: 0,
    toPlanningMarker: 800,
    monthlyBurnLast90Days: 300,
    daysUntilReviewAtCurrentBurn: 0,
    daysUntilMarkerAtCurrentBurn: 80,
  })
})

it('only tracks where no threshold is set, or where it is in another currency', () => {
  const window = computeIssuanceWindow([issued('a', today)], issuanceProfileFor('us', 'EUR'), today)
  expect(window).toMatchObject({ status: 'tracking', pctOfReviewPoint: undefined })
  expect(projectIssuanceBurn(window).daysUntilMarkerAtCurrentBurn).toBeUndefined()
})
