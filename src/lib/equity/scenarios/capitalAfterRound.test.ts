/*
 * Runs one SAFE and one priced round through the whole chain: the scenario is computed, the round
 * is closed on a copy of the capital, and that capital is then sold at several prices. Payouts are
 * compared by name, and at each price they must add up to the whole exit.
 */
import { expect, it } from 'vitest'
import { sum } from '#lib/number.ts'
import type { Capital } from '../capital.ts'
import { buildCapTable } from '../fullyDiluted.ts'
import { capitalAfterRound, type RoundRights } from './capitalAfterRound.ts'
import { prepareExit } from './prepareExit.ts'
import { prepareOutcomes } from './prepareOutcomes.ts'

const today = '2027-01-01'
const records = {
  shareholders: [
    { id: 'f', name: 'Ada Founder', type: 'founder', shares: 8_000_000, share_class_id: 'c' },
  ],
  shareClasses: [
    {
      id: 'c',
      name: 'Common',
      class_type: 'common',
      authorized_shares: 20_000_000,
      issued_shares: 8_000_000,
    },
  ],
  grants: [],
  warrants: [],
  safes: [
    {
      id: 's',
      investor_name: 'Bo Angel',
      investment_amount: 1_000_000,
      valuation_cap: 5_000_000,
      cap_type: 'post_money',
      status: 'outstanding',
    },
  ],
}
/**
 * The table comes from the same rows that the capital carries, since the exit looks up table rows
 * by the holders' ids.
 */
const capital: Capital = {
  ...records,
  table: buildCapTable({ ...records, convertibles: records.safes, today }),
}
const options = { poolInProfile: 0, today }
/**
 * The SAFE's 2,000,000 shares make 10,000,000 before the money, so the price is 1.60 and 2,500,000
 * new shares are issued.
 */
const round = {
  id: 'a',
  name: 'Series A',
  raiseAmount: 4_000_000,
  preMoneyValuation: 16_000_000,
  optionPoolExpansion: 0,
}

/** What a sale pays each of them after the round. */
function paid(exit: number, rights?: RoundRights) {
  const scenario = prepareOutcomes(capital, { ...options, digits: 2 }).roundsOf([round])
  const after = capitalAfterRound(capital, scenario, { ...options, rights })!
  const { payouts } = prepareExit(after, today)(exit)!
  expect(sum(payouts.map(({ payout }) => payout))).toBeCloseTo(exit, 2)
  return Object.fromEntries(payouts.map(({ name, payout }) => [name, Math.round(payout)]))
}

it('sells the company as it stands after a round, its SAFEs turned into shares', () => {
  // 20 % for the SAFE, then 20 % of everything for the new money.
  expect(paid(100_000_000)).toEqual({
    'Ada Founder': 64_000_000,
    'Bo Angel': 16_000_000,
    'Series A Investors': 20_000_000,
  })
  // Whoever put in 4,000,000 has them back first.
  expect(paid(5_000_000)['Series A Investors']).toBe(4_000_000)
  // Twice 4,000,000 beats the 2,400,000 that 20 % of the sale would bring as common shares.
  expect(paid(12_000_000, { liquidation_preference: 2 })['Series A Investors']).toBe(8_000_000)
})
