import { describe, expect, it } from 'vitest'
import { allocateCohort, apportionLargestRemainder, cohortCriteria } from './cohort.ts'
import { grantingRoles } from './grantingRoles.ts'
import { cohortGrants, cohortProblem, cohortTerms } from './newGrants.ts'

describe('splitting a budget', () => {
  it.each([
    [[1, 1, 1], 10, [4, 3, 3]],
    [[2, 1, 1], 10, [5, 3, 2]],
    // Equal remainders of a half: the larger weight comes first.
    [[1, 3], 2, [0, 2]],
    [[1, Number.NaN, -4], 7.9, [7, 0, 0]],
    [[0, 0], 10, [0, 0]],
  ])('%j gets of %d', (weights, budget, expected) => {
    expect(apportionLargestRemainder(weights, budget)).toEqual(expected)
  })
})

const member = (id: string, changes = {}) => ({
  id,
  name: id,
  email: '',
  bandId: 'engineering',
  scores: { results: 40, scope: 25, team: 20, outlook: 15 },
  ...changes,
})

const allocation = allocateCohort(
  [
    member('Ada', { cap: 1000 }),
    member('Ben', { scores: { results: 400, scope: 10 } }),
    member('Cy', { bandId: 'unknown' }),
    member('Dee', { bandId: 'advisor', weightOverride: 50 }),
  ],
  2801,
  cohortCriteria,
  grantingRoles,
  1_000_000,
)

it('allocates by band and score, and gives back what caps trim', () => {
  expect(allocation.members).toMatchObject([
    {
      weightedUnits: 100,
      proposedOptions: 1401,
      options: 1000,
      cappedResidue: 401,
      pctOfFdBase: 0.1,
    },
    { score: 50, weightedUnits: 50, options: 700 },
    { weightedUnits: 0, options: 0 },
    { weightedUnits: 50, weightOverridden: true, options: 700 },
  ])
  expect(allocation).toMatchObject({ budget: 2801, totalAllocated: 2400, totalCappedResidue: 401 })
})

it('asks for the fair value before it prices the grants', () => {
  expect(cohortProblem(allocation.members, 0)).toContain('fair value')
  expect(cohortProblem(allocation.members, 1.25)).toBeUndefined()
  const grants = cohortGrants(
    allocation.members,
    { companyId: 'c1', grantDate: '2026-03-15', fairValue: 1.25 },
    (person) => cohortTerms(person, 2026).terms.join('\n'),
  )
  expect(
    grants.map((grant) => [grant.recipient_name, grant.shares_granted, grant.grant_type]),
  ).toEqual([
    ['Ada', 1000, 'iso'],
    ['Ben', 700, 'iso'],
    ['Dee', 700, 'nso'],
  ])
  expect(grants[1]).toMatchObject({
    strike_price: 1.25,
    grant_date_fmv: 1.25,
    vesting_end_date: '2030-03-15',
    notes: [
      'Contribution equity annual allocation FY 2026',
      'Band: Engineering / Tech',
      'Contribution score: 50 / 100',
      'Weighted units: 50 (25.0% of the pool)',
    ].join('\n'),
  })
})
