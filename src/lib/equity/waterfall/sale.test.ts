import { expect, it } from 'vitest'
import { sum } from '#lib/number.ts'
import { buildCapTable } from '../fullyDiluted.ts'
import type { SafeInstrument } from '../records.ts'
import { prepareSale, saleStages } from './sale.ts'
import { toWaterfallClass } from './waterfall.ts'

const today = '2027-06-30'
const shareClasses = [
  { id: 'common', name: 'Common', class_type: 'common', authorized_shares: 0, issued_shares: 0 },
  {
    id: 'seed',
    name: 'Seed',
    class_type: 'preferred',
    authorized_shares: 0,
    issued_shares: 0,
    original_issue_price: 1,
    seniority: 1,
  },
  // Nobody holds it any more, and nobody is paid before others because of it.
  {
    id: 'former',
    name: 'Former',
    class_type: 'preferred',
    authorized_shares: 0,
    issued_shares: 0,
    seniority: 4,
    archived_at: '2026-01-01',
  },
  {
    id: 'pool',
    name: 'Pool',
    class_type: 'option_pool',
    authorized_shares: 500_000,
    issued_shares: 0,
  },
]
const safe = (id: string, more: Partial<SafeInstrument>): SafeInstrument => ({
  id,
  investor_name: id,
  investment_amount: 0,
  cap_type: 'post_money',
  status: 'outstanding',
  ...more,
})
const safes = [
  safe('Low', { investment_amount: 1_000_000, valuation_cap: 10_000_000 }),
  safe('High', { investment_amount: 500_000, valuation_cap: 25_000_000 }),
  safe('Lender', {
    instrument_type: 'note',
    investment_amount: 300_000,
    principal_amount: 300_000,
    interest_rate: 8,
    issue_date: '2026-06-30',
    valuation_cap: 12_000_000,
    cap_type: 'pre_money',
  }),
  safe('Uncapped', { investment_amount: 100_000, discount_percent: 20 }),
]
const records = {
  shareholders: [
    { id: 'f', name: 'Founder', type: 'founder', shares: 7_000_000, share_class_id: 'common' },
    { id: 's', name: 'Seed fund', type: 'vc', shares: 1_000_000, share_class_id: 'seed' },
  ],
  shareClasses,
  grants: [],
  warrants: [],
  safes,
}

/** Worked out here by trying every group of investors that might take shares. */
function expected(price: number): Record<string, number> {
  const held = 8_000_000
  const money = { Low: 1_000_000, High: 500_000, Lender: 324_000 }
  const names = Object.keys(money) as (keyof typeof money)[]
  const groups = Array.from({ length: 8 }, (_, bits) => names.filter((_, i) => bits & (1 << i)))
  for (const group of groups.sort((a, b) => b.length - a.length)) {
    const part = (group.includes('Low') ? 0.1 : 0) + (group.includes('High') ? 0.02 : 0)
    // The note's cap counts the 500,000 shares of the pool, too.
    const lent = group.includes('Lender') ? (324_000 / 12_000_000) * 8_500_000 : 0
    const total = (held + lent) / (1 - part)
    const shares = { Low: 0.1 * total, High: 0.02 * total, Lender: lent }
    const repaid = sum(names.filter((name) => !group.includes(name)).map((name) => money[name]))
    // 100,000 buy common shares at four fifths of their value. The seed fund may keep its preference.
    const left = price - repaid - 125_000
    const seedTakesShares = left / total > 1
    const each = seedTakesShares ? left / total : (left - 1_000_000) / (total - 1_000_000)
    if (group.some((name) => shares[name] * each < money[name])) continue
    return {
      Founder: 7_000_000 * each,
      'Seed fund': seedTakesShares ? 1_000_000 * each : 1_000_000,
      ...Object.fromEntries(
        names.map((name) => [name, group.includes(name) ? shares[name] * each : money[name]]),
      ),
      Uncapped: 125_000,
    }
  }
  throw new Error('Somebody is always paid.')
}

const sale = prepareSale(
  saleStages(
    { ...records, table: buildCapTable({ ...records, today }) },
    shareClasses.map(toWaterfallClass),
    today,
  ),
  { bankerFeePct: 0, escrowHoldbackPct: 0 },
)
const paid = (price: number) => {
  const people: Record<string, number> = {}
  for (const { name, payout } of sale.payAt(price).shareholderPayouts) {
    people[name] = (people[name] ?? 0) + payout
  }
  return people
}

it('pays every SAFE and note its money or its shares, whichever is more', () => {
  for (let price = 3_200_000; price < 60_000_000; price += 317_311.37) {
    const people = paid(price)
    expect(sum(Object.values(people))).toBeCloseTo(price, 2)
    for (const [name, amount] of Object.entries(expected(price))) {
      expect([price, name, Math.abs(people[name]! - amount) < 0.02]).toEqual([price, name, true])
    }
  }
})

it('pays debts first, then SAFEs and preferred shares alike, when there is too little', () => {
  // 324,000 for the note; the rest is half of what the others are due before any common share.
  expect(paid(324_000 + 1_300_000)).toEqual({
    Founder: 0,
    'Seed fund': 500_000,
    Low: 500_000,
    High: 250_000,
    Lender: 324_000,
    Uncapped: 50_000,
  })
})

it('says from which price each takes shares, and draws the curve through it', () => {
  const switches = sale.breakpoints().filter(({ classId }) => ['safes', 'notes'].includes(classId))
  for (const { exitValue, description, event } of switches) {
    if (event !== 'conversion_switch') continue
    const name = /to (\w+) than/.exec(description)![1]!
    expect(paid(exitValue - 2)[name]).toBe(name === 'Lender' ? 324_000 : paid(4_000_000)[name])
    expect(paid(exitValue + 100_000)[name]).toBeGreaterThan(paid(4_000_000)[name]!)
  }
  expect(switches.map(({ event }) => event)).toHaveLength(5)
  const prices = sale.curve.pointsBetween(0, 50_000_000).map(({ exitValue }) => exitValue)
  expect(prices).toEqual(prices.toSorted((a, b) => a - b))
  expect(prices.at(-1)).toBe(50_000_000)
})
