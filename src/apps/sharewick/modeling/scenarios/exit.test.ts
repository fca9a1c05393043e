import { expect, it } from 'vitest'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { prepareExit } from '#lib/equity/scenarios/prepareExit.ts'
import { sum } from '#lib/number.ts'
import type { Capital } from '../../parts/useCapTable.ts'
import { applyEscrowHoldback, patchTranche, validateEscrowTranches } from './escrow.ts'
import { computeScenarioExitWaterfall } from './exitWaterfall.ts'

const today = '2027-01-01'
const seriesA = {
  id: 'a',
  name: 'Series A',
  class_type: 'preferred',
  authorized_shares: 1_000_000,
  issued_shares: 1_000_000,
  price_per_share: 2,
  liquidation_preference: 1,
  participation_type: 'non_participating',
  seniority: 1,
}
const common = {
  id: 'c',
  name: 'Common',
  class_type: 'common',
  authorized_shares: 9_000_000,
  issued_shares: 9_000_000,
}
const holders = [
  {
    id: 'v',
    name: 'Fund',
    type: 'vc',
    shares: 1_000_000,
    share_class_id: 'a',
    invested_amount: 2_000_000,
  },
  { id: 'f', name: 'Founder', type: 'founder', shares: 6_000_000, share_class_id: 'c' },
  {
    id: 'g',
    name: 'Angel',
    type: 'angel',
    shares: 3_000_000,
    share_class_id: 'c',
    invested_amount: 500_000,
  },
]
const grants = [{ id: 'o', status: 'vesting', shares_granted: 600_000, recipient_name: 'Staff' }]

const estimate = (terms: object, exit = 20_000_000, granted: object[] = grants) =>
  computeScenarioExitWaterfall(
    exit,
    10_000_000,
    [{ ...seriesA, ...terms }, common],
    holders,
    granted as typeof grants,
  )
const pay = (terms: object, exit = 20_000_000) => {
  const records = {
    shareholders: holders,
    shareClasses: [{ ...seriesA, ...terms }, common],
    grants,
  }
  const table = buildCapTable({ ...records, today })
  return prepareExit(
    { ...records, warrants: [], safes: [], table } as unknown as Capital,
    today,
  )(exit)
}
const paid = (result: { payouts: { name: string; payout: number }[] } | undefined) =>
  Object.fromEntries(result?.payouts.map(({ name, payout }) => [name, payout]) ?? [])

it('estimates an exit class by class', () => {
  const result = estimate({})
  expect(result).toMatchObject({ fullyDilutedShares: 10_600_000, totalLiqPref: 2_000_000 })
  expect(result?.pricePerShare).toBeCloseTo(1.8868, 4)
  expect(result?.payouts.map((line) => [line.name, line.payout, line.returnMultiple])).toEqual([
    ['Founder', 11_250_000, null],
    ['Angel', 5_625_000, 11.25],
    ['Series A', 2_000_000, 1],
    ['Option Pool (Vested)', 1_125_000, null],
  ])
  expect(estimate({ participation_type: 'full' })?.totalDistributed).toBeCloseTo(21_886_792.45, 2)
  const capped = estimate({ participation_type: 'capped', participation_cap: 1.5 })
  expect(paid(capped)['Series A']).toBe(3_000_000)
  const gone = [
    { ...grants[0]!, shares_exercised: 600_000 },
    { ...grants[0]!, status: 'expired' },
  ]
  expect(estimate({}, 20_000_000, gone)?.fullyDilutedShares).toBe(10_000_000)
  expect(estimate({}, 0)).toBeUndefined()
})

it.each([
  ['a plain preference', {}, 2_000_000],
  ['a capped participation', { participation_type: 'capped', participation_cap: 1.5 }, 3_000_000],
  // 18,000,000 over 10,600,000 shares are 1.698 on top of the 2.00.
  ['full participation', { participation_type: 'full' }, 3_698_113.21],
])('shows people what is really paid with %s', (_, terms, forFund) => {
  const result = pay(terms)
  expect(paid(result).Fund).toBeCloseTo(forFund, 2)
  expect(sum(result!.payouts.map(({ payout }) => payout))).toBeCloseTo(20_000_000, 2)
})

it('holds the same part of every payout back, to the cent', () => {
  const payouts = estimate({})!.payouts
  const { lines, totalEscrowAmount } = applyEscrowHoldback(payouts, 20_000_000, 10)
  expect(totalEscrowAmount).toBe(2_000_000)
  expect(lines[0]).toMatchObject({ escrowHeld: 1_125_000, upfrontPayout: 10_125_000 })
  expect(applyEscrowHoldback(payouts, 20_000_000, 120).escrowPct).toBe(1)

  const odd = pay({ participation_type: 'full' }, 1_234_567.89 * 3)!
  const held = applyEscrowHoldback(odd.payouts, odd.exitVal, 7.5, 2).lines
  expect(sum(held.map(({ escrowHeld }) => Math.round(escrowHeld * 100)))).toBe(
    Math.round(odd.exitVal * 7.5),
  )
  for (const { escrowHeld } of held) expect(escrowHeld).toBe(Number(escrowHeld.toFixed(2)))
})

it('names what is wrong with the tranches, and keeps typed figures in range', () => {
  const tranche = { id: '1', label: ' ', monthsFromExit: 241, percent: 60 }
  expect(
    validateEscrowTranches([tranche, { ...tranche, id: '2', label: 'B', percent: -1 }]),
  ).toEqual({
    '1.label': 'Required',
    '1.months': '≤ 240',
    '2.months': '≤ 240',
    '2.percent': '≥ 0',
  })
  const half = { ...tranche, label: 'A', monthsFromExit: 12 }
  expect(validateEscrowTranches([half, { ...half, id: '2' }])).toEqual({
    total: 'Total escrow > 100% of exit value',
  })
  expect(patchTranche(half, { monthsFromExit: 12.6, percent: 150 })).toMatchObject({
    monthsFromExit: 13,
    percent: 100,
  })
})
