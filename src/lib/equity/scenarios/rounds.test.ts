/*
 * Checks the share arithmetic of funding rounds against figures worked out by hand: pricing,
 * converting SAFEs, pools made before or after the money, secondary sales and rounds that can't be
 * priced. The scenarios pass through the conversion at the first round, then through the rounds in
 * turn, and are read from the ownership rows and round results. The last table covers the reading
 * of typed figures on its own.
 */
import { describe, expect, it } from 'vitest'
import type { SafeInstrument } from '#lib/equity/records.ts'
import { sum } from '#lib/number.ts'
import { computeRoundScenario } from './computeRoundScenario.ts'
import type { ScenarioRound } from './scenarioRound.ts'
import { validateRoundField } from './simulateRounds.ts'

/**
 * The name doubles as the id, so rounds in one scenario need different names. Without a poolTiming
 * in the rest, a pool is made after the money.
 */
const round = (
  name: string,
  raiseAmount: number,
  preMoneyValuation: number,
  rest: Partial<ScenarioRound> = {},
): ScenarioRound => ({
  id: name,
  name,
  raiseAmount,
  preMoneyValuation,
  optionPoolExpansion: 0,
  ...rest,
})
const safe = (investor_name: string, rest: Partial<SafeInstrument>): SafeInstrument => ({
  id: `safe of ${investor_name}`,
  investor_name,
  investment_amount: 0,
  status: 'outstanding',
  ...rest,
})
/**
 * Each test adds its own share count. A secondary sale finds its seller by the id "f".
 */
const founder = { id: 'f', name: 'Ada Founder', type: 'founder' }
const today = '2027-01-01'

/**
 * Keyed by name, so a comparison with toEqual also fails on a holder too many or too few.
 */
const sharesOf = ({ finalOwnership }: ReturnType<typeof computeRoundScenario>) =>
  Object.fromEntries(finalOwnership.map(({ name, finalShares }) => [name, finalShares]))

it('prices a round over everybody, the pool included', () => {
  // The 600,000 granted lie within the authorized 1,000,000, so the pool adds 1,000,000 and not
  // 1,600,000. The grant has no status and counts as accepted; the angel has no id and gets one
  // from the position in the list.
  const result = computeRoundScenario({
    shareholders: [
      { ...founder, shares: 6_000_000 },
      { name: 'Bo Angel', type: 'angel', shares: 3_000_000 },
    ],
    grants: [{ shares_granted: 600_000 }],
    totalShares: 9_000_000,
    rounds: [round('Seed', 2_000_000, 8_000_000)],
    authorizedPool: 1_000_000,
    today,
  })
  expect(result).toMatchObject({ currentShares: 10_000_000, finalShares: 12_500_000 })
  expect(result.roundResults).toMatchObject([
    { newShares: 2_500_000, pricePerShare: 0.8, postMoneyValuation: 10_000_000 },
  ])
  // Rows come largest final part first. The investors' dilution stops at 0 and doesn't become -20.
  expect(
    result.finalOwnership.map((row) => [row.name, row.currentPct, row.finalPct, row.dilution]),
  ).toEqual([
    ['Ada Founder', 60, 48, 12],
    ['Bo Angel', 30, 24, 6],
    ['Seed Investors', 0, 20, 0],
    ['Option Pool', 10, 8, 2],
  ])
})

it('follows two rounds with SAFEs, pools before and after the money and a secondary sale', () => {
  // "ada founder " differs from the founder's name in case and spacing, yet its shares must land
  // on the founder's row and not on a new one. That SAFE has no cap of its own and takes the
  // 10,000,000 of the one issued after it: 250,000 of that are 2.5 %.
  const result = computeRoundScenario({
    shareholders: [{ ...founder, shares: 8_000_000 }],
    grants: [],
    totalShares: 8_000_000,
    authorizedPool: 2_000_000,
    convertibles: [
      safe('Early Bird', {
        investment_amount: 500_000,
        valuation_cap: 5_000_000,
        cap_type: 'pre_money',
        issue_date: '2026-01-01',
      }),
      safe('ada founder ', {
        investment_amount: 250_000,
        is_mfn: true,
        issue_date: '2026-02-01',
      }),
      safe('Late Fund', {
        investment_amount: 1_000_000,
        valuation_cap: 10_000_000,
        cap_type: 'post_money',
        issue_date: '2026-03-01',
      }),
    ],
    rounds: [
      round('Series A', 5_000_000, 20_000_000, { optionPoolExpansion: 10 }),
      round('Series B', 15_000_000, 60_000_000, {
        optionPoolExpansion: 12,
        poolTiming: 'pre_money',
        secondary: { sellerId: 'f', amount: 3_000_000 },
      }),
    ],
    today,
  })
  // 500,000 at 0.50 a share are 1,000,000 shares. The cap promises 10 % and, to the one who may
  // choose later terms, 2.5 %: 11,000,000 are 87.5 % of 12,571,428.57.
  expect(result.convertedShares).toBe(1_000_000 + 1_257_142 + 314_285)
  expect(result.roundResults).toMatchObject([
    // A fifth of the company for the money, then a tenth of the new whole for the pool.
    { newShares: 3_142_857, poolShares: 1_746_032, postMoneyShares: 17_460_316 },
    // 20 % for the money and 12 % for the pool leave 68 %, which are 17,460,316.
    { newShares: 5_135_387, poolShares: 3_081_232, postMoneyShares: 25_676_935 },
  ])
  // 3 of 75 million are 4 %: the founder's loss and the investors' gain, and no new shares.
  expect(sharesOf(result)).toEqual({
    'Ada Founder': 8_000_000 + 314_285 - 1_027_077,
    'Series B Investors': 5_135_387 + 1_027_077,
    'New Option Pool': 1_746_032 + 3_081_232,
    'Series A Investors': 3_142_857,
    'Option Pool': 2_000_000,
    'Late Fund': 1_257_142,
    'Early Bird': 1_000_000,
  })
  // Shares sold in the second round leave the seller and reach the investors at the same position,
  // so the parts must fill the whole after each round, not just at the end.
  for (const position of [0, 1]) {
    const parts = result.finalOwnership.map(({ pctAfter }) => pctAfter[position] ?? 0)
    expect(sum(parts)).toBeCloseTo(100, 9)
  }
})

it('lets a pool before the money and discounted SAFEs settle each other', () => {
  // The SAFE pays 80 % of the round's price, so its 800,000 buy shares worth 1,000,000 of the
  // 12,000,000 after the round. What is left for the founder is 100 - 25 - 10 - 8.33, or 56.67 %.
  const { finalShares, convertedShares, roundResults } = computeRoundScenario({
    shareholders: [{ ...founder, shares: 9_000_000 }],
    grants: [],
    totalShares: 9_000_000,
    convertibles: [safe('Fund', { investment_amount: 800_000, discount_percent: 20 })],
    rounds: [
      round('Seed', 3_000_000, 9_000_000, { optionPoolExpansion: 10, poolTiming: 'pre_money' }),
    ],
    today,
  })
  // 25 % for the money, 10 % for the pool and 1 of 12 million, 8.33 %, for the SAFE.
  expect(finalShares / (9_000_000 / 0.566_666_667)).toBeCloseTo(1, 6)
  // Ratios are compared because share counts are rounded to whole shares, which shifts them by far
  // less than the sixth decimal here.
  expect(convertedShares / finalShares).toBeCloseTo(1 / 12, 6)
  expect(roundResults[0]!.poolShares / finalShares).toBeCloseTo(0.1, 6)
})

describe('what is counted once', () => {
  it('leaves exercised options and cancelled grants out of the pool', () => {
    // The 100,000 exercised are already among the founder's shares, so the pool counts 900,000 of
    // its 1,000,000. The cancelled grant adds nothing on top.
    const { currentShares } = computeRoundScenario({
      shareholders: [{ ...founder, shares: 1_100_000 }],
      grants: [
        { shares_granted: 300_000, shares_exercised: 100_000, status: 'vesting' },
        { shares_granted: 200_000, status: 'cancelled' },
      ],
      totalShares: 1_100_000,
      rounds: [],
      authorizedPool: 1_000_000,
      today,
    })
    expect(currentShares).toBe(2_000_000)
  })

  it('sells no more than the seller has', () => {
    // At a price of 1 a share, 9000 would buy 9000 shares, but the sale stops at the 1000 held.
    // With the 500 new ones the investors have 1500, and the founder's row stays with 0.
    const result = computeRoundScenario({
      shareholders: [{ ...founder, shares: 1000 }],
      grants: [],
      totalShares: 1000,
      rounds: [round('Seed', 500, 1000, { secondary: { sellerId: 'f', amount: 9000 } })],
      today,
    })
    expect(sharesOf(result)).toEqual({ 'Ada Founder': 0, 'Seed Investors': 1500 })
  })
})

// In the second case half of the company is left after the money and the pool asks for 60 %, which
// puts the existing part at -10 %. Both cases end with a price of 0.
it.each([
  ['no valuation', round('A', 1000, 0)],
  [
    'a pool that leaves nobody else',
    round('A', 500, 500, { optionPoolExpansion: 60, poolTiming: 'pre_money' }),
  ],
])('issues nothing with %s', (_, impossible) => {
  const shareholders = [{ ...founder, shares: 1000 }]
  const convertibles = [safe('Fund', { investment_amount: 100 })]
  const given = { shareholders, grants: [], totalShares: 1000, convertibles, today }
  // The SAFE must stay unconverted as well, or the total would move away from 1000.
  expect(computeRoundScenario({ ...given, rounds: [impossible] })).toMatchObject({
    finalShares: 1000,
    convertedShares: 0,
    roundResults: [{ pricePerShare: 0, newShares: 0, poolShares: 0 }],
  })
})

// An error doesn't always discard the figure: 120 is cut to 99 and 60 is kept with a warning,
// while unreadable or negative input becomes 0. The limits on size apply to the pool alone.
it.each([
  ['raiseAmount', '', 0, 'Required'],
  ['raiseAmount', 'x', 0, 'Must be a number'],
  ['preMoneyValuation', -1, 0, 'Cannot be negative'],
  ['optionPoolExpansion', 120, 99, 'Pool expansion must be < 100%'],
  ['optionPoolExpansion', '60', 60, 'Unusually large pool — double-check'],
  ['preMoneyValuation', '60', 60, undefined],
] as const)('reads %s of "%s" as %s', (field, typed, value, error) => {
  // toEqual treats an undefined error like a missing one, so the last row passes though the result
  // has no such key.
  expect(validateRoundField(field, typed)).toEqual({ value, error })
})
