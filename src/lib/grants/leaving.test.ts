import { expect, it } from 'vitest'
import { grantOf } from './fixture.ts'
import {
  exercisableShares,
  exercisedUnvested,
  grantsEndingWith,
  liveGrantsOf,
  lostEarlyVests,
  postTerminationWindow,
  summarizeTerminatedUnvested,
} from './leaving.ts'

const left = grantOf({ termination_date: '2026-01-31', shares_exercised: 400 })

it('counts the days that a leaver has to exercise vested options', () => {
  expect(postTerminationWindow(left, '2026-04-17')).toEqual({
    deadline: '2026-05-01',
    daysLeft: 14,
    urgency: 'soon',
    title: '14 days to exercise',
    exercisable: 2000,
    unvested: 2400,
  })
  expect(postTerminationWindow(left, '2026-04-16')?.urgency).toBe('open')
  expect(postTerminationWindow(left, '2026-05-01')?.exercisable).toBe(2000)
  expect(postTerminationWindow(left, '2026-05-02')).toMatchObject({
    title: 'PTE window expired',
    exercisable: 0,
  })
  expect(
    postTerminationWindow({ ...left, ptt_window_days_override: 365 }, '2026-05-02')?.deadline,
  ).toBe('2027-01-31')
})

it.each([
  ['vested and not yet exercised', {}, 2300],
  ['all of it when early exercise is allowed', { early_exercise_allowed: true }, 4700],
  ['nothing of an offer that nobody accepted', { status: 'offered' }, 0],
  ['nothing after the options expired', { expiration_date: '2026-01-14' }, 0],
  [
    'nothing before the day of the grant, from which vesting may count back',
    { grant_date: '2026-01-16', vesting_start_date: '2025-01-01' },
    0,
  ],
  ['nothing of an award of shares', { grant_type: 'rsu' }, 0],
])('lets a holder exercise %s', (_, changes, expected) => {
  expect(exercisableShares(grantOf({ shares_exercised: 100, ...changes }), '2026-01-15')).toBe(
    expected,
  )
})

it('finds all live grants of a person, and nobody else’s', () => {
  const ada = { recipient_name: 'Ada Moreno', recipient_email: 'ada@example.com' }
  const grants = [
    grantOf({ id: 'same', ...ada }),
    grantOf({ id: 'no-address', recipient_name: ' ada moreno' }),
    grantOf({ id: 'new-name', ...ada, recipient_name: 'Ada Moreno-Byron' }),
    grantOf({ id: 'holder', recipient_name: 'A. Moreno', shareholder_id: 'h1' }),
    grantOf({ id: 'closed', ...ada, status: 'cancelled' }),
    grantOf({ id: 'namesake', ...ada, recipient_email: 'other@example.com' }),
    grantOf({ id: 'stranger', recipient_name: 'Tom Reyes' }),
  ]
  const known = { name: 'Ada Moreno', email: 'Ada@example.com', shareholderId: 'h1' }
  expect(liveGrantsOf([known], grants).map(({ id }) => id)).toEqual([
    'same',
    'no-address',
    'new-name',
    'holder',
  ])
})

it('lists what goes back to the reserve, without grants that are over', () => {
  const grants = [
    { ...left, id: 'a', shares_granted: 480 },
    { ...left, id: 'b' },
    { ...left, id: 'c', status: 'cancelled' },
    { ...left, id: 'd', termination_date: '2028-02-01' },
    grantOf({ id: 'e' }),
  ]
  // Of the first, 240 had vested and 400 were exercised.
  const summary = summarizeTerminatedUnvested(grants)
  expect(summary).toMatchObject({ totalUnvested: 2480, grantCount: 2 })
  expect(summary.grants.map(({ id }) => id)).toEqual(['b', 'a'])
})

it('tells what had never vested from what lapses when the last day moves to before an exercise', () => {
  const early = [
    { day: '2025-02-01', shares: 300 },
    { day: '2025-12-01', shares: 500 },
  ]
  // 1,700 had vested by then: 1,400 by time, and 300 early.
  const grant = grantOf({
    termination_date: '2025-03-20',
    shares_exercised: 2000,
    early_vests: early,
  })
  expect(exercisedUnvested(grant)).toBe(300)
  expect(postTerminationWindow(grant, '2026-01-31')?.unvested).toBe(2800)
  expect(lostEarlyVests(grant, '2025-03-20', '2026-01-31')).toEqual([early[1]])
})

it('leaves alone what ended with an earlier time at the company', () => {
  const grants = ['2025-06-20', null, '2026-11-15'].map((termination_date, i) =>
    grantOf({ id: `${i}`, termination_date }),
  )
  const ending = (...days: (string | null)[]) => grantsEndingWith(days, grants).map(({ id }) => id)
  expect([ending(null, '2026-11-15'), ending('2025-06-20')]).toEqual([['1', '2'], ['0']])
})
