/** A round as it is planned, closed and, later, paid back: everybody gets the same in each place. */
import { expect, it } from 'vitest'
import { withWrites } from '#lib/equity/capTablePlan.ts'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { planRoundClose } from '#lib/equity/planRoundClose.ts'
import { prepareExit } from '#lib/equity/scenarios/prepareExit.ts'
import { sum } from '#lib/number.ts'
import type { Capital } from '../parts/useCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import { closingForm, outcomeOfClosing, proposeClosing, requestOf } from './closingProposal.ts'
import { formOfRound, readRoundForm } from './roundForm.ts'

/**
 * This is a year to the day after the note's issue, so 8 % on 500,000 adds 40,000 and the note
 * converts, or is paid back, at 540,000.
 */
const today = '2027-06-30'
const stored = { updated_at: '', archived_at: null, currency: null }
const post = { cap_type: 'post_money', valuation_cap: 10_000_000, status: 'outstanding', ...stored }
const safes = [
  { id: 'angel', investor_name: 'Angel', investment_amount: 1_000_000, ...post },
  // The founder put money in, too.
  { id: 'own', investor_name: 'Maya Chen', investment_amount: 100_000, ...post },
  {
    id: 'note',
    investor_name: 'Lender',
    instrument_type: 'note',
    investment_amount: 500_000,
    principal_amount: 500_000,
    interest_rate: 8,
    issue_date: '2026-06-30',
    discount_percent: 20,
    status: 'outstanding',
    ...stored,
  },
]
const records = {
  shareClasses: [
    { id: 'common', name: 'Common', class_type: 'common', issued_shares: 8e6, ...stored },
  ],
  shareholders: [
    {
      id: 'maya',
      name: 'Maya Chen',
      type: 'founder',
      shares: 8e6,
      share_class_id: 'common',
      ...stored,
    },
  ],
  safes,
  grants: [],
  warrants: [],
  roundEntries: [],
  today,
}
const capital = { ...records, table: buildCapTable(records as never) } as unknown as Capital
const typed = {
  ...formOfRound(),
  name: 'Series A',
  raised_amount: '5000000',
  pre_money_valuation: '20000000',
  lead_investor: 'Northwind',
  pool_increase_shares: '1000000',
}

/** By hand. The caps promise 11 % of all shares before the new money; the note buys at four fifths. */
function byHand(poolIsBefore: boolean) {
  // A pool that grows before the new money is among the shares that 20,000,000 is divided by, so
  // it lowers the price. One that grows afterwards leaves the price alone.
  const pool = poolIsBefore ? 1e6 : 0
  const noteParts = 540_000 / (0.8 * 20e6)
  // The price and the note's shares depend on each other, so the total is solved for: T =
  // 8,000,000 + 0.11 T + 0.03375 (T + pool). Without the pool that is 8,000,000 / 0.85625, about
  // 9,343,066.
  const firstTotal = (8e6 + noteParts * pool) / (1 - 0.11 - noteParts)
  // Without the pool, 2.140625 becomes 2.1406. The shares below must follow from this rounded
  // price, which is why the total is worked out a second time.
  const price = Math.round((20e6 / (firstTotal + pool)) * 1e4) / 1e4
  const noteShares = 540_000 / (0.8 * price)
  const total = (8e6 + noteShares) / 0.89
  const shares = {
    angel: Math.floor(0.1 * total),
    own: Math.floor(0.01 * total),
    note: Math.floor(noteShares),
    lead: Math.floor(5e6 / price),
  }
  // The pool's 1,000,000 are there in both cases, since its timing only moves the price.
  return { price, shares, all: 8e6 + sum(Object.values(shares)) + 1e6 }
}

it.each([
  ['before', true],
  ['after', false],
])('gives founders what it planned, the pool growing %s the new money', (_, poolIsBefore) => {
  const { price, shares, all } = byHand(poolIsBefore)
  const pool_timing = poolIsBefore ? 'pre_money' : 'post_money'
  const round = {
    id: 'a',
    ...readRoundForm({ ...typed, pool_timing }),
    updated_at: '',
  } as FundingRound
  const form = closingForm(round, capital)
  const planned = outcomeOfClosing(form, round, capital, { optionPoolAuthorized: 0, today })!
  // Maya's own SAFE has to land in this group beside her common shares, so the expected part is
  // 8,000,000 plus what the SAFE became.
  const founders = planned.table.groups.find(({ key }) => key === 'founders')!.subtotal
  expect(planned.table.fullyDilutedShares).toBe(all)
  expect(founders.fullyDilutedPct).toBeCloseTo(((8e6 + shares.own) / all) * 100, 9)

  let ids = 0
  const request = requestOf(form, proposeClosing(form, round, capital, today), round)
  const { plan } = planRoundClose(
    request,
    { ...capital, rounds: [round], today },
    () => `n${++ids}`,
  )
  // The plan only says what to write. Laying it over the old records gives the company after the
  // closing, which must have as many shares as the form had foreseen.
  const after = {
    ...capital,
    shareholders: withWrites(capital.shareholders, plan!.shareholders),
    shareClasses: withWrites(capital.shareClasses, plan!.shareClasses),
    safes: withWrites(capital.safes, plan!.safes),
  }
  const table = buildCapTable({ ...after, today })
  expect(table.fullyDilutedShares).toBe(all)
  expect(request.round_terms.price_per_share).toBe(price)

  // Each class gets back what was paid for it, or its part of all that is shared out.
  const payAt = prepareExit({ ...after, table }, today)
  // The lead is owed for whole shares only, so a little less than 5,000,000, and the note with its
  // interest.
  const money = { lead: shares.lead * price, angel: 1e6, own: 1e5, note: 540_000 }
  const names = ['lead', 'angel', 'own', 'note'] as const
  const due = sum(Object.values(money))
  for (const exit of [4_000_000, 12_000_000, 60_000_000]) {
    let common = 0
    // Each of the 16 values of the bit mask is one choice of who converts. An exit that doesn't
    // cover what is due skips the loop, and common gets nothing.
    for (let taking = 0; exit > due && taking < 16; taking++) {
      const converts = names.filter((_, i) => taking & (1 << i))
      const rest = exit - sum(names.map((name) => (converts.includes(name) ? 0 : money[name])))
      const each = rest / (8e6 + sum(converts.map((name) => shares[name])))
      // The comparison with money binds tighter than ===, so a choice holds if exactly those
      // convert who get more that way. At 12,000,000 about 5,360,000 is left for 8,000,000 shares,
      // or 0.67 each, and nobody converts.
      const isSettled = names.every(
        (name) => converts.includes(name) === each * shares[name] > money[name],
      )
      if (isSettled) common = each
    }
    // Too small an exit is shared in proportion: 4,000,000 pays about 60 % of each claim.
    const part = Math.min(1, exit / due)
    const expected = (name: (typeof names)[number]) =>
      Math.max(money[name] * part, common * shares[name])
    const paid = new Map(payAt(exit)!.payouts.map(({ name, payout }) => [name, payout]))
    // Prices that are agreed to four decimals move the last few cents.
    const within = (name: string, amount: number) =>
      expect([exit, name, Math.abs(paid.get(name)! - amount) < 1]).toEqual([exit, name, true])
    within('Northwind', expected('lead'))
    within('Angel', expected('angel'))
    within('Lender', expected('note'))
    within('Maya Chen', 8e6 * common + expected('own'))
  }
})
