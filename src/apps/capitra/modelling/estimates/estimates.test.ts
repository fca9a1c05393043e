/*
 * Pins the estimates and the plan arithmetic to figures that can be followed by hand. The cases
 * sit on both sides of the points where a rule changes, such as a preference just covered or a
 * conversion that just starts to pay. Shared inputs are constants that the tests spread or pass
 * on, so a changed figure there moves the expectations of each test that uses it.
 */
import { expect, it } from 'vitest'
import { sum } from '#lib/number.ts'
import { annualizedIrr } from '../annualizedIrr.ts'
import { nextQuarter, projectQuarters } from '../plans/projectQuarters.ts'
import { growthOf, scenarioMetrics } from '../plans/scenarioMetrics.ts'
import { computeLiquidationWaterfall, type WaterfallHolder } from './computeLiquidationWaterfall.ts'
import { computeNoteConversions } from './computeNoteConversions.ts'
import { simulateRound } from './simulateRound.ts'
import { splitCapTableExit } from './splitCapTableExit.ts'
import { stakeholderExitProceeds } from './stakeholderExitProceeds.ts'

/**
 * The price is 150,000,000 / 1,000,000 = 150, and the pool grows by 5 % of the existing shares,
 * which is 50,000.
 */
const round = {
  roundSize: 25_000_000,
  preMoneyValuation: 150_000_000,
  optionPoolIncrease: 5,
  existingShares: 1_000_000,
  founderOwnershipPre: 80,
  esopPre: 10,
  existingInvestorsPre: 10,
  monthlyBurn: 100_000,
  currentCash: 2_000_000,
}

it('tells what a round leaves everybody', () => {
  const result = simulateRound(round)
  expect(result).toMatchObject({
    postMoneyValuation: 175_000_000,
    pricePerShare: 150,
    newShares: 166_667,
    totalShares: 1_216_667,
    runwayMonths: 270,
    impliedARRMultiple: 126,
  })
  const parts = [
    result.founderOwnershipPost,
    result.esopPost,
    result.existingInvestorsPost,
    result.newInvestorsPost,
  ]
  // The pool counts the old 100,000 and the new 50,000 shares, so it rises from 10 to 12.33 %
  // while founders and earlier investors are diluted. The four parts add up to 100.
  expect(parts.map((part) => part.toFixed(2))).toEqual(['65.75', '12.33', '8.22', '13.70'])
  expect(result.dilution).toBeCloseTo(14.25, 2)
  // No burn takes the branch for endless runway instead of dividing by zero.
  expect(simulateRound({ ...round, monthlyBurn: 0 }).runwayMonths).toBe(999)
  // 175,000,000 / 10,000,000 is 17.5, which rounds up. The call above without a second argument
  // uses the default revenue.
  expect(simulateRound(round, 10_000_000).impliedARRMultiple).toBe(18)
})

it.each([
  [20, [0, 20, 0]],
  [25, [0, 25, 0]],
  [26, [0.7666, 25, 0.2334]],
  [200, [131.4, 28.6, 40]],
])('splits an exit of %d million among three kinds of holders', (exitValuation, expected) => {
  // The preference of 25 takes everything up to 25. At 26 a single million is left, split by
  // 821,250 and 250,000 shares. At 200 the investors' 14.3 % is worth 28.6, more than the
  // preference, so they take that instead.
  const rows = stakeholderExitProceeds([{ id: 'x', exitValuation }])
  const paid = rows.map(({ proceeds }) => proceeds.x!)
  for (const [i, amount] of expected.entries()) expect(paid[i]).toBeCloseTo(amount, 3)
  // Whatever the branch, the three payouts have to use up the whole exit.
  expect(sum(paid)).toBeCloseTo(exitValuation, 9)
  expect(rows.map(({ shares }) => shares)).toEqual([821_250, 178_750, 250_000])
})

it('finds the yearly rate of a return', () => {
  // Doubling in one year and growing fourfold in two are the same yearly rate. A total loss is
  // -100, and zero years have no rate.
  expect(annualizedIrr(25, 50, 1)).toBeCloseTo(100, 9)
  expect(annualizedIrr(25, 100, 2)).toBeCloseTo(100, 9)
  expect(annualizedIrr(25, 0, 3)).toBe(-100)
  expect(annualizedIrr(25, 50, 0)).toBeUndefined()
})

it('pays convertibles between preferred and common holders', () => {
  const notes = [{ principal: 900_000, interest: 100_000 }]
  const paid = (exit: number) =>
    splitCapTableExit(exit, notes).distributions.map((one) => one.amount)
  // Below the preference of 25,000,000 the preferred holders take it all, and the later ranks get
  // 0 rather than a negative amount.
  expect(paid(20_000_000)).toEqual([20_000_000, 0, 0, 0])
  // The notes are owed 1,000,000 and get 1.2 times that. The exit is chosen so that 987,500
  // remains for 987,500 common shares, which makes each share worth exactly 1.
  const [preferred, converted, founders, options] = paid(27_187_500)
  expect([preferred, converted]).toEqual([25_000_000, 1_200_000])
  expect(founders).toBeCloseTo(800_000, 6)
  expect(options).toBeCloseTo(187_500, 6)
})

const holder = (id: string, rest: Partial<WaterfallHolder>): WaterfallHolder => ({
  id,
  name: id,
  type: 'investor',
  invested: 0,
  ownershipPct: 0,
  liquidationPref: 1,
  participating: false,
  participationCap: null,
  seniority: 1,
  ...rest,
})
/**
 * S and P share the first rank, J comes after them. C has no preference, so its seniority plays no
 * part. P participates up to twice its 5,000,000, which is 10,000,000 including the preference.
 */
const holders = [
  holder('C', { type: 'founder', ownershipPct: 80, liquidationPref: 0, seniority: 99 }),
  holder('S', { invested: 10_000_000, ownershipPct: 10 }),
  holder('P', { invested: 5_000_000, ownershipPct: 5, participating: true, participationCap: 2 }),
  holder('J', { invested: 2_000_000, ownershipPct: 5, seniority: 2 }),
]

// All preferences come to 17,000,000. J converts once 5 % of the exit is more than its 2,000,000,
// so at 40e6 it is level and keeps the preference, and at 41e6 it converts. S is level at 100e6 in
// the same way. At 150e6 the cap cuts 2,250,000 from P, and the payouts add up to 147,750,000.
it.each([
  ['nothing', 0, [0, 0, 0, 0]],
  ['less than the first preferences', 12e6, [0, 8e6, 4e6, 0]],
  ['less than all preferences', 16e6, [0, 10e6, 5e6, 1e6]],
  ['all preferences', 17e6, [0, 10e6, 5e6, 2e6]],
  ['a junior who keeps the preference', 40e6, [21_647_058.82, 10e6, 6_352_941.18, 2e6]],
  ['a junior who converts to its loss', 41e6, [23_111_111.11, 10e6, 6_444_444.44, 1_444_444.44]],
  ['a junior who converts', 60e6, [40e6, 10e6, 7.5e6, 2.5e6]],
  ['a senior at the point of converting', 100e6, [75_555_555.56, 10e6, 9_722_222.22, 4_722_222.22]],
  ['a cap that cuts off', 150e6, [116e6, 14.5e6, 10e6, 7.25e6]],
])('estimates the waterfall with %s', (_, exit, expected) => {
  const payouts = computeLiquidationWaterfall(exit, holders)
  // The amounts below are compared by position, so the payouts have to keep the order of the
  // holders.
  expect(Object.keys(payouts)).toEqual(['C', 'S', 'P', 'J'])
  for (const [i, amount] of expected.entries())
    expect(Object.values(payouts)[i]).toBeCloseTo(amount, 2)
})

it('converts each note at its better price', () => {
  const note = { principal: 0, interest: 0, issueDate: '', discount: 0.2 }
  const notes = [
    { ...note, id: 'a', holder: 'Capped', totalOwed: 400_000, cap: 4_000_000 },
    { ...note, id: 'b', holder: 'Uncapped', totalOwed: 800_000, cap: null },
  ]
  // The round's price is 10, so the first note converts at its cap's 4 and the second at 8 after
  // the discount. Both end with 100,000 shares.
  const shares = { totalShares: 1_000_000, founders: { shares: 700_000 } }
  const summary = computeNoteConversions(10_000_000, 2_000_000, notes, shares)
  expect(summary.conversions).toMatchObject([
    { method: 'cap', conversionPrice: 4, sharesIssued: 100_000 },
    { method: 'discount', conversionPrice: 8, sharesIssued: 100_000 },
  ])
  // 1,000,000 before, 200,000 converted and 200,000 for the new money.
  expect(summary.dilutionFromConvertibles).toBeCloseTo(14.2857, 4)
  expect(summary.dilutionFromNewRaise).toBeCloseTo(14.2857, 4)
  expect(summary.foundersPct).toBeCloseTo(50, 9)
  // Without notes and new money the divisor is still the shares from before, so the result is 0
  // and not NaN.
  expect(computeNoteConversions(10_000_000, 0, [], shares).dilutionFromConvertibles).toBe(0)
})

it('drafts a plan from a few figures, and knows how long its money lasts', () => {
  const start = { arr: 1_000_000, growth: 10, burn: 100_000, burnGrowth: 0, cash: 2_000_000 }
  // The last day of a year leads to the first day of the next one.
  expect(nextQuarter('2027-12-31')).toBe('2028-01-01')
  const quarters = projectQuarters(start, '2027-04-01').map((quarter, i) => ({
    id: String(i),
    scenario: 'base',
    ...quarter,
  }))
  // In thousands: each quarter spends three months of 100, and the balance may go below zero.
  expect(quarters.map(({ cashBalance }) => cashBalance / 1000)).toEqual([
    1700, 1400, 1100, 800, 500, 200, -100, -400,
  ])
  // The first quarter has already grown once, so the eighth holds 1,000,000 × 1.1 to the power of
  // 8.
  expect(quarters[7]).toMatchObject({ quarter: '2029-01-01', arr: 2_143_589 })
  // 2,000,000 at 100,000 a month.
  expect(scenarioMetrics(quarters)?.runway).toBe(20)
  // Two quarters leave 1,400,000, or 14 months more after the first 6, so a shorter plan gives the
  // same answer.
  expect(scenarioMetrics(quarters.slice(0, 2))?.runway).toBe(20)
  expect(scenarioMetrics([])).toBeUndefined()
  expect(growthOf(5, 0)).toBe(0)
})
