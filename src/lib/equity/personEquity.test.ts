/*
 * Checks what one person sees of their equity: the worth of shares and grants, vesting progress,
 * exercises, activity and notices. The tests vary one base grant and one valuation, so expected
 * figures follow from a few numbers. The day is passed in as a plain string, which keeps results
 * independent of the clock.
 */
import { expect, it } from 'vitest'
import { noticesFor, type PersonRows, viewPersonEquity } from './personEquity.ts'

const today = '2027-01-01'
/**
 * 4,800 options over 48 months are 100 a month, so 2,400 have vested after the 24 months up to
 * today. At a value of 3 and a strike of 1, each is worth 2.
 */
const grant = {
  id: 'g',
  status: 'vesting',
  grant_type: 'iso',
  shares_granted: 4800,
  shares_exercised: 0,
  strike_price: 1,
  grant_date: '2025-01-01',
  vesting_period_months: 48,
  cliff_months: 12,
}
const valuation = { status: 'active', valuation_date: '2026-06-01', fmv_per_share: 3 }
/**
 * Given values replace the defaults and are not merged with them, so an empty list of valuations
 * really means none.
 */
const rows = (values: Partial<PersonRows> = {}): PersonRows => ({
  holders: [],
  grants: [],
  transactions: [],
  valuations: [valuation],
  ...values,
})

// With 400 exercised, (2,400 - 400) × 2 = 4,000 remain in value, while the unvested 2,400 × 2 =
// 4,800 do not change. A strike of 5 above the value of 3 counts as 0, not as a loss.
it.each([
  ['half vested', {}, { value: 4800, unvestedValue: 4800 }],
  ['an offer that nobody accepted', { status: 'offered' }, { value: 0, unvestedValue: 0 }],
  ['a cancelled grant', { status: 'cancelled' }, { value: 0, unvestedValue: 0 }],
  ['worth less than its price', { strike_price: 5 }, { value: 0, unvestedValue: 0 }],
  ['partly exercised', { shares_exercised: 400 }, { value: 4000, unvestedValue: 4800 }],
  [
    'left, and the time to exercise is over',
    { status: 'terminated', termination_date: '2026-01-01' },
    { value: 0, unvestedValue: 0 },
  ],
])('values %s', (_, change, worth) => {
  expect(viewPersonEquity(rows({ grants: [{ ...grant, ...change }] }), today)).toMatchObject(worth)
})

// Leaving after 23 months caps both numbers at 2,300. Leaving in March 2027 caps the whole at 26
// months, or 2,600, with 2,400 vested so far. Once a grant has lapsed, only the 500 exercised
// shares remain.
it.each([
  ['a grant that runs', {}, { shares: 2400, of: 4800 }],
  ['what a leaver had earned', { termination_date: '2026-12-01' }, { shares: 2300, of: 2300 }],
  ['what a leaver still earns', { termination_date: '2027-03-15' }, { shares: 2400, of: 2600 }],
  ['exercised before the rest lapsed', { expiration_date: '2026-12-31' }, { shares: 500, of: 500 }],
])('counts %s', (_, change, vested) => {
  const grants = [{ ...grant, shares_exercised: 500, ...change }]
  expect(viewPersonEquity(rows({ grants }), today).vested).toEqual({ ...vested, exercised: 500 })
})

it('shows a leaver the day on which the options really lapse', () => {
  const left = { ...grant, termination_date: '2026-12-01', expiration_date: '2035-01-01' }
  const view = viewPersonEquity(rows({ grants: [left] }), today)
  // Three months after leaving comes before the stored expiration, so the earlier day wins. The
  // stored status still says vesting; "left" is derived from the termination date.
  expect(view.grants[0]).toMatchObject({ expirationDate: '2027-03-01', status: 'left' })
})

it('adds up what someone bought of one class', () => {
  const holder = (id: string, shares: number) => ({ id, name: 'Mia', shares, class: 'Seed' })
  const view = viewPersonEquity(rows({ holders: [holder('a', 100), holder('b', 50)] }), today)
  expect(view).toMatchObject({
    holdings: [{ name: 'Seed', shares: 150, pricePerShare: 3 }],
    value: 450,
  })
})

it('values preferred shares at the price of the last round, and not at that of common ones', () => {
  const terms = { class_type: 'preferred', original_issue_price: 2, conversion_price: 1.6 }
  const seed = { id: 'a', name: 'Mia', shares: 100, class: 'Seed', terms }
  const value = (more: Partial<PersonRows>) =>
    viewPersonEquity(rows({ holders: [seed], ...more }), today).value
  // Each preferred share converts into 2 / 1.6 = 1.25 common ones, so 100 × 8 × 1.25 = 1,000.
  expect(value({ round_price: '8' })).toBe(1000)
  // Without a round, the issue price of 2 is used.
  expect(value({})).toBe(200)
  // What their own shares count at, and not the value of common ones.
  expect(viewPersonEquity(rows({ holders: [seed] }), today)).toMatchObject({
    fmv: null,
    holdings: [{ pricePerShare: 2 }],
  })
  const unpriced = { ...seed, terms: { class_type: 'preferred' } }
  // With neither price the value is null, since 0 would claim that the shares are worthless.
  expect(value({ holders: [unpriced] })).toBeNull()
})

it('invents no value where nobody has named one', () => {
  const view = viewPersonEquity(rows({ grants: [grant], valuations: [] }), today)
  expect(view).toMatchObject({ value: null, fmv: null, grants: [{ currentFmv: null }] })
})

it('values shares as the latest grant does before the first valuation', () => {
  const holders = [{ id: 'a', name: 'Mia', shares: 100, class: 'Common' }]
  const grants = [{ ...grant, grant_date_fmv: 2 }]
  // 100 shares at 2, plus 2,400 vested options at 2 - 1.
  expect(viewPersonEquity(rows({ holders, grants, valuations: [] }), today).value).toBe(200 + 2400)
})

it('counts an exercise at the value of its day, and an ISO as long-term two years after the grant', () => {
  const exercise = {
    id: 't',
    transaction_type: 'exercise',
    from_shareholder_id: null,
    instrument_id: 'g',
    shares: 100,
    price_per_share: 1,
    total_amount: 100,
    description: 'Option exercise',
    created_at: '2025-06-01T10:00:00Z',
  }
  // Superseded since, but in force on the day of the exercise, so the gain is (2 - 1) × 100 = 100.
  const replaced = { status: 'superseded', valuation_date: '2025-05-01', fmv_per_share: 2 }
  // A second exercise that the reversal takes back in full, so only the first may be listed.
  const undone = { ...exercise, id: 'u' }
  const reversal = {
    ...exercise,
    id: 'r',
    transaction_type: 'reversal',
    reversed_transaction_id: 'u',
  }
  const transactions = [exercise, undone, reversal]
  const { exercises, activity } = viewPersonEquity(
    rows({ grants: [grant], transactions, valuations: [valuation, replaced] }),
    today,
  )
  // What was taken back brings nobody income.
  expect(exercises).toMatchObject([
    { kind: 'iso', bargainElement: 100, longTermFrom: '2027-01-02' },
  ])
  expect(activity.find(({ id }) => id === 't')).toMatchObject({ kind: 'exercise', amount: -100 })

  // Whatever is valued anew since, it was taxed at the value it was approved at.
  const asked = { grant_id: 'g', shares: 100, requested_at: '2025-06-20T10:00:00Z', reason: null }
  // The approved 1.5 goes before the valuation's 2, which gives 0.5 × 100 = 50. The request shows
  // its exercise date and not the later day on which it was entered.
  const approved = { ...asked, status: 'approved', exercise_date: '2025-06-01', fmv: 1.5 }
  const corrected = rows({ grants: [grant], transactions, requests: [approved] })
  expect(viewPersonEquity(corrected, today)).toMatchObject({
    exercises: [{ bargainElement: 50 }],
    grants: [{ requests: [{ date: '2025-06-01' }] }],
  })

  // An exercise must still find a grant that was put away; otherwise its kind would be "other" and
  // its gain 0.
  const putAway = { past_grants: [grant], grants: [], valuations: [valuation, replaced] }
  expect(viewPersonEquity(rows({ ...putAway, transactions }), today).exercises).toEqual(exercises)
})

it('shows the money of a sale that was taken back on the side that paid it', () => {
  const sale = {
    ...{ transaction_type: 'transfer', from_shareholder_id: 'mia', to_shareholder_id: 'bo' },
    ...{ instrument_id: null, shares: 100, price_per_share: 15, total_amount: 1500 },
    ...{ id: 's', description: 'Sale', created_at: '2026-06-01T12:00:00Z' },
  }
  const undone = {
    ...{ ...sale, id: 'r', transaction_type: 'reversal', reversed_transaction_id: 's' },
    ...{ from_shareholder_id: 'bo', to_shareholder_id: 'mia' },
  }
  // The sign depends on whether this person gave the shares: Mia is paid in the sale and pays in
  // the reversal, and Bo the other way round.
  const amounts = (id: string) => {
    const holders = [{ id, name: id, shares: 100, class: 'Common' }]
    const { activity } = viewPersonEquity(rows({ holders, transactions: [sale, undone] }), today)
    return ['s', 'r'].map((entry) => activity.find((row) => row.id === entry)?.amount)
  }
  expect([amounts('mia'), amounts('bo')]).toEqual([
    [1500, -1500],
    [-1500, 1500],
  ])
})

it('warns while vested options can still be exercised', () => {
  const left = { ...grant, status: 'terminated', termination_date: '2026-12-01' }
  // The deadline is 2027-03-01: two months away it is a warning, four days away it is critical,
  // and afterwards there is no notice.
  const on = (day: string) => noticesFor({ grants: [left], offers: [] }, day)
  expect(on(today)).toMatchObject([{ severity: 'warning' }])
  expect(on('2027-02-25')).toMatchObject([{ severity: 'critical' }])
  expect(on('2027-03-15')).toEqual([])
})
