import { expect, it } from 'vitest'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { prepareGrantWorth } from './grantWorth.ts'

const records = {
  shareClasses: [
    {
      id: 'c',
      name: 'Common',
      class_type: 'common',
      authorized_shares: 9_000_000,
      issued_shares: 7_900_000,
    },
    {
      id: 'a',
      name: 'Series A',
      class_type: 'preferred',
      authorized_shares: 2_000_000,
      issued_shares: 2_000_000,
      price_per_share: 2,
      liquidation_preference: 1,
      seniority: 1,
    },
  ],
  shareholders: [
    { id: 'f', name: 'Founder', type: 'founder', shares: 7_900_000, share_class_id: 'c' },
    { id: 'v', name: 'Fund', type: 'vc', shares: 2_000_000, share_class_id: 'a' },
  ],
  grants: [],
  warrants: [],
  safes: [],
}
const capital = { ...records, table: buildCapTable({ ...records, today: '2027-01-01' }) }

const worth = (exitValue: number, dilutionPct = 0) =>
  prepareGrantWorth(
    capital,
    { shares: 100_000, strikePrice: 0.5, dilutionPct },
    '2027-01-01',
  )(exitValue)

it('pays what a share brings above the strike price', () => {
  // 10,000,000 shares, for which the buyer and this strike price pay 20,050,000.
  expect(worth(20_000_000)).toBe(150_500)
})

it('comes after the investors who take their money back', () => {
  // 4,000,000 go to the fund; the founder alone is paid below 0.50 a share.
  expect(worth(7_000_000)).toBe(0)
  // 8,000,000 shares have 8,050,000 with the strike price.
  expect(worth(12_000_000)).toBe(50_625)
})

it('leaves later investors their part', () => {
  expect(worth(25_000_000, 20)).toBe(worth(20_000_000))
})
