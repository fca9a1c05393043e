import { describe, expect, it } from 'vitest'
import { grantOf } from './fixture.ts'
import {
  buildVestEvents,
  computeVestingState,
  grantVesting,
  nextVestEvent,
  nextVestOf,
} from './vesting.ts'

const vests = (changes: Parameters<typeof grantOf>[0]) =>
  buildVestEvents(grantOf(changes)).map(({ vestDate, shares }) => [vestDate, shares])

describe('schedule', () => {
  it.each([
    [
      'monthly with a cliff',
      {},
      37,
      [
        ['2025-01-15', 1200],
        ['2025-02-15', 100],
      ],
    ],
    [
      'quarterly with a cliff',
      { vesting_schedule: 'quarterly' },
      13,
      [
        ['2025-01-15', 1200],
        ['2025-04-15', 300],
      ],
    ],
    [
      'annual',
      { vesting_schedule: 'annual', cliff_months: 0 },
      4,
      [
        ['2025-01-15', 1200],
        ['2026-01-15', 1200],
      ],
    ],
    [
      'at once after three years',
      { vesting_schedule: 'cliff', cliff_months: 0, vesting_period_months: 36 },
      1,
      [['2027-01-15', 4800]],
    ],
    ['a period shorter than the cliff', { vesting_period_months: 6 }, 1, [['2024-07-15', 4800]]],
    [
      'a cliff that is no whole part',
      { shares_granted: 1000, vesting_period_months: 36, cliff_months: 7 },
      30,
      [
        ['2024-08-15', 194],
        ['2024-09-15', 27],
      ],
    ],
    ['no vesting', { vesting_period_months: 0, cliff_months: 0 }, 1, [['2024-01-15', 4800]]],
  ])('%s', (_, changes, count, first) => {
    const events = buildVestEvents(grantOf(changes))
    expect(events).toHaveLength(count)
    expect(vests(changes).slice(0, first.length)).toEqual(first)
    expect(events.reduce((sum, event) => sum + event.shares, 0)).toBe(
      grantOf(changes).shares_granted,
    )
  })

  it('gives the last vest what rounding left over', () => {
    const changes = { shares_granted: 1000, vesting_period_months: 3, cliff_months: 0 }
    expect(vests(changes).map(([, shares]) => shares)).toEqual([333, 333, 334])
  })

  it('vests the rest at the end of a period that the steps do not reach', () => {
    const changes = { vesting_schedule: 'annual', cliff_months: 0, vesting_period_months: 30 }
    expect(vests(changes)).toEqual([
      ['2025-01-15', 1920],
      ['2026-01-15', 1920],
      ['2026-07-15', 960],
    ])
  })

  it('comes back to the 31st after shorter months', () => {
    const changes = { vesting_start_date: '2024-01-31', cliff_months: 0 }
    expect(
      vests(changes)
        .slice(0, 4)
        .map(([date]) => date),
    ).toEqual(['2024-02-29', '2024-03-31', '2024-04-30', '2024-05-31'])
  })

  it.each([
    ['the day before the anniversary', '2028-01-14', '2028-01-14'],
    ['the anniversary', '2028-01-15', '2028-01-15'],
  ])('reads its length from an end date on %s', (_, end, last) => {
    const changes = { vesting_period_months: null, vesting_end_date: end }
    expect(vests(changes)[0]).toEqual(['2025-01-15', 1200])
    expect(vests(changes).at(-1)).toEqual([last, 100])
  })

  it('follows the period when the end date was left behind', () => {
    expect(vests({ vesting_period_months: 24, vesting_end_date: '2028-01-15' }).at(-1)?.[0]).toBe(
      '2026-01-15',
    )
  })
})

describe('state on a day', () => {
  const terms = {
    sharesGranted: 48_000,
    startDate: '2024-01-15',
    endDate: '2028-01-15',
    cliffMonths: 12,
  }

  it('vests nothing before the cliff and catches up on it', () => {
    const before = computeVestingState({ ...terms, asOf: '2024-12-15' })
    expect(before).toMatchObject({ vestedShares: 0, cliffPassed: false, cliffDate: '2025-01-15' })
    expect(before.progressPct).toBeCloseTo(22.9, 1)
    expect(computeVestingState({ ...terms, asOf: '2025-01-15' })).toMatchObject({
      vestedShares: 12_000,
      unvestedShares: 36_000,
      cliffPassed: true,
      fullyVested: false,
    })
    expect(computeVestingState({ ...terms, asOf: '2028-01-15' })).toMatchObject({
      vestedShares: 48_000,
      progressPct: 100,
      fullyVested: true,
    })
  })

  it('vests everything at the start when the end is not later', () => {
    const terms = { sharesGranted: 500, startDate: '2024-06-01', endDate: '2024-05-01' }
    expect(computeVestingState({ ...terms, asOf: '2024-05-31' }).vestedShares).toBe(0)
    expect(computeVestingState({ ...terms, asOf: '2024-06-01' }).fullyVested).toBe(true)
  })

  it('stops on the day the holder leaves, the 31st included', () => {
    const grant = grantOf({ vesting_start_date: '2024-01-31', termination_date: '2025-03-31' })
    expect(grantVesting(grant, '2026-01-01')).toMatchObject({
      vestedShares: 1400,
      unvestedShares: 3400,
    })
    expect(
      grantVesting({ ...grant, termination_date: '2025-03-30' }, '2026-01-01').vestedShares,
    ).toBe(1300)
    expect(nextVestEvent(grant, '2025-03-31')).toBeUndefined()
  })

  it('holds shares back until their condition is met', () => {
    const condition = { sharesPct: 50, status: 'pending' }
    const grant = grantOf({ terms: { conditions: [condition] } })
    expect(grantVesting(grant, '2028-01-15')).toMatchObject({
      vestedShares: 2400,
      fullyVested: false,
    })
    const met = { ...condition, status: 'met', resolved: '2024-06-01' }
    expect(
      grantVesting({ ...grant, terms: { conditions: [met] } }, '2024-06-01').vestedShares,
    ).toBe(2400)
  })

  it('leaves of a cancelled grant only what was exercised', () => {
    const grant = grantOf({ status: 'cancelled', shares_exercised: 300 })
    expect(grantVesting(grant, '2026-01-15')).toMatchObject({
      vestedShares: 300,
      unvestedShares: 0,
    })
  })
})

describe('next vest', () => {
  const grant = grantOf({ shares_granted: 48_000 })

  it.each([
    ['2024-12-15', { date: '2025-01-15', shares: 12_000 }],
    ['2025-01-15', { date: '2025-02-15', shares: 1000 }],
    ['2028-01-15', undefined],
  ])('after %s', (today, next) => {
    expect(nextVestEvent(grant, today)).toEqual(next)
  })

  it('adds up the grants that vest on the same day', () => {
    const later = grantOf({ vesting_start_date: '2024-02-15' })
    expect(nextVestOf([grant, grantOf(), later], '2025-01-01')).toEqual({
      date: '2025-01-15',
      shares: 13_200,
      grants: 2,
    })
  })
})

describe('what vests on a day of its own', () => {
  const early_vests = [{ day: '2024-06-01', shares: 1000 }]
  const vested = (changes: Parameters<typeof grantOf>[0], day: string) =>
    grantVesting(grantOf({ early_vests, ...changes }), day).vestedShares

  it('comes off the end of the schedule', () => {
    expect(vested({}, '2024-05-31')).toBe(0)
    expect(vested({}, '2024-06-01')).toBe(1000)
    expect(vested({}, '2025-01-15')).toBe(2200)
    expect(vested({}, '2027-02-15')).toBe(4700)
    expect(vested({}, '2028-01-15')).toBe(4800)
  })

  it('leaves shares alone that wait for a condition', () => {
    const terms = { conditions: [{ sharesPct: 50, status: 'pending' }] }
    expect(vested({ terms }, '2028-01-15')).toBe(2400)
  })

  it('is kept by whoever leaves later, before the cliff as well', () => {
    expect(vested({ termination_date: '2024-09-01' }, '2026-01-01')).toBe(1000)
    expect(vested({ termination_date: '2024-05-01' }, '2026-01-01')).toBe(0)
  })
})
