/*
 * Runs recordsOn against one small company whose rows hold the present state, and checks what
 * comes back for chosen days. The shared records already include the effects of the shared ledger,
 * so the tests expect an earlier day to show those effects subtracted. Later tests spread these
 * fixtures and override single fields, which ties them to the order of the grants. The days asked
 * for lie just before, on or just after a boundary date.
 */
import { expect, it } from 'vitest'
import { recordsOn } from './capTableOn.ts'

/**
 * Entries spread this first and then set their own shares. The common time, noon on the round's
 * date, lets one choice of day include or exclude them all.
 */
const entry = { shares: 0, created_at: '2027-03-01T12:00:00Z', share_class_id: 'c' }
const records = {
  shareholders: [
    { id: 'maya', name: 'Maya', type: 'founder', shares: 900 },
    { id: 'fund', name: 'Fund', type: 'vc', shares: 300 },
    { id: 'ida', name: 'Ida', type: 'employee', shares: 10 },
  ],
  shareClasses: [
    {
      id: 'seed',
      name: 'Seed',
      class_type: 'preferred',
      authorized_shares: 0,
      issued_shares: 0,
      conversion_price: 1,
    },
    {
      id: 'pool',
      name: 'Pool',
      class_type: 'option_pool',
      authorized_shares: 500,
      issued_shares: 0,
    },
  ],
  grants: [
    {
      id: 'g',
      status: 'exercised',
      grant_date: '2026-01-01',
      shares_granted: 10,
      shares_exercised: 10,
    },
    { id: 'new', status: 'vesting', grant_date: '2027-01-02', shares_granted: 10 },
    ...['2026-11-30', '2027-02-01'].map((closed_on) => ({
      ...{ id: closed_on, status: 'cancelled', grant_date: '2026-01-01', shares_granted: 10 },
      closed_on,
    })),
  ],
  warrants: [],
  safes: [
    {
      id: 'safe',
      investor_name: 'Fund',
      investment_amount: 1,
      status: 'converted',
      issue_date: '2026-01-01',
    },
    {
      id: 'young',
      investor_name: 'Eve',
      investment_amount: 1,
      status: 'outstanding',
      issue_date: '2027-02-01',
    },
  ],
  rounds: [
    {
      id: 'a',
      name: 'A',
      status: 'closed',
      round_date: '2027-03-01',
      closing_effects: {
        pool: { share_class_id: 'pool', added: 200 },
        conversion_prices: [{ share_class_id: 'seed', before: 2, after: 1 }],
      },
    },
  ],
}
/**
 * Entries with an instrument_id also undo the use of that SAFE or grant; the transfer has none and
 * only shifts shares between holders.
 */
const ledger = [
  {
    ...entry,
    id: '1',
    transaction_type: 'conversion',
    shareholder_id: 'fund',
    shares: 200,
    instrument_id: 'safe',
  },
  {
    ...entry,
    id: '2',
    transaction_type: 'transfer',
    from_shareholder_id: 'maya',
    to_shareholder_id: 'fund',
    shares: 100,
  },
  {
    ...entry,
    id: '3',
    transaction_type: 'exercise',
    shareholder_id: 'ida',
    shares: 10,
    instrument_id: 'g',
  },
]

it('moves back what the ledger has moved since a day', () => {
  const then = recordsOn('2026-12-31', records, ledger)
  // Maya gets back the 100 she passed on: 900 + 100. Fund loses both gains, 300 - 200 - 100, and
  // Ida her exercised 10.
  expect(then.shareholders.map(({ shares }) => shares)).toEqual([1000, 0, 0])
  // The length counts too: the SAFE issued in February 2027 must be absent.
  expect(then.safes).toMatchObject([{ id: 'safe', status: 'outstanding' }])
  // The grant of 2 January 2027 is dropped. Of the two cancelled ones, only that closed in
  // February 2027 runs again.
  expect(then.grants).toMatchObject([
    { id: 'g', status: 'vesting', shares_exercised: 0 },
    { status: 'cancelled' },
    { status: 'vesting' },
  ])
  expect(then.rounds).toMatchObject([{ status: 'open' }])
  // The undone round restores the price from its `before` and takes its 200 added shares off the
  // pool: 500 - 200.
  expect(then.shareClasses).toMatchObject([{ conversion_price: 2 }, { authorized_shares: 300 }])
  // On the day of an entry, it has happened.
  expect(recordsOn('2027-03-01', records, ledger)).toMatchObject(records)
})

it('counts an exercise that was taken back later as it stood before', () => {
  const reversal = {
    ...entry,
    id: '4',
    transaction_type: 'reversal',
    from_shareholder_id: 'ida',
    shares: 4,
  }
  const taken = { ...reversal, created_at: '2027-05-01T12:00:00Z', reversed_transaction_id: '3' }
  const now = { ...records, grants: [{ ...records.grants[0]!, shares_exercised: 6 }] }
  // Only the reversal falls after this day, but entry 3 must be passed as well, since it names the
  // grant. The reversal counts as -4, so 6 - (-4) gives 10.
  const [grant] = recordsOn('2027-04-01', now, [...ledger, taken]).grants
  expect(grant).toMatchObject({ shares_exercised: 10 })
})

it('still counts whoever was put away once their shares had gone', () => {
  const archived_at = '2027-04-01T09:00:00Z'
  const left = { id: 'leo', name: 'Leo', type: 'founder', shares: 0, archived_at }
  // Put away with the shares on it, since the list had her twice.
  const twice = { ...left, id: 'twin', name: 'Maya', shares: 900 }
  const warrant = { id: 'w', holder_name: 'Bank', shares: 50, expiration_date: '2027-02-15' }
  const now = {
    ...records,
    shareholders: [left, twice],
    grants: [{ ...records.grants[0]!, archived_at }],
    warrants: [{ ...warrant, status: 'expired' }],
    safes: [{ ...records.safes[0]!, archived_at }],
  }
  const buyBack = { ...entry, transaction_type: 'repurchase', from_shareholder_id: 'leo' }
  const then = recordsOn('2027-02-15', now, [...ledger, { ...buyBack, id: '5', shares: 700 }])
  // Leo had 0 + 700 shares, so his row returns. The twin still holds 900, so its archiving stays.
  expect(then).toMatchObject({
    shareholders: [{ shares: 700, archived_at: null }, { archived_at }],
    grants: [{ shares_exercised: 0, archived_at: null }],
    warrants: [{ status: 'outstanding' }],
    safes: [{ status: 'outstanding', archived_at: null }],
  })
  // One day past the expiration date, the status is left as stored.
  expect(recordsOn('2027-02-16', now, []).warrants).toMatchObject([{ status: 'expired' }])

  const cancelled = { ...warrant, status: 'cancelled', closed_on: '2027-02-10' }
  const statusOn = (day: string) =>
    recordsOn(day, { ...now, warrants: [cancelled] }, []).warrants[0]!.status
  // The closing day itself already counts as closed.
  expect([statusOn('2027-02-09'), statusOn('2027-02-10')]).toEqual(['outstanding', 'cancelled'])

  // A grant that runs is put away by those who entered it by mistake.
  const ended = { ...records.grants[3]!, archived_at }
  // Index 3 is the grant cancelled on 2027-02-01, index 1 the one still vesting.
  const grants = [ended, { ...records.grants[1]!, archived_at }]
  expect(recordsOn('2027-01-15', { ...now, grants }, []).grants).toMatchObject([
    { status: 'vesting', archived_at: null },
    { archived_at },
  ])
})
