import { describe, expect, it } from 'vitest'
import { convertAtRound, estimateSafeConversions, inOwnCurrency } from './conversion.ts'
import { accrueInterest, noteConversionAmount } from './noteInterest.ts'
import { previewSafeConversion } from './previewSafeConversion.ts'
import type { SafeInstrument } from './records.ts'

const safe = (id: string, values: Partial<SafeInstrument>): SafeInstrument => ({
  id,
  investor_name: id,
  investment_amount: 1_000_000,
  cap_type: 'post_money',
  status: 'outstanding',
  ...values,
})

describe('the preview of one SAFE', () => {
  const terms = { investment_amount: '500000', valuation_cap: 5_000_000, discount_percent: 20 }

  it('converts at the discount when that is cheaper than the cap', () => {
    const preview = previewSafeConversion({ ...terms, cap_type: 'post_money' }, 9_000_000)
    expect(preview).toMatchObject({
      refPrice: expect.closeTo(0.5556, 4),
      capPrice: 0.5,
      discountPrice: expect.closeTo(0.4444, 4),
      priceSource: 'discount',
      shares: 1_125_000,
      impliedPost: 5_500_000,
      ownershipPct: expect.closeTo(9.09, 2),
      totalAfter: 10_125_000,
      investorOwnershipBySharesPct: expect.closeTo(11.11, 2),
      existingOwnershipAfterPct: expect.closeTo(88.89, 2),
      dilutionPct: expect.closeTo(11.11, 2),
    })
  })

  it.each([
    ['reads an empty cap type as pre-money', { discount_percent: 0 }, { shares: 900_000 }],
    [
      'has no cap price when the investment reaches a post-money cap',
      { valuation_cap: 400_000, cap_type: 'post_money' },
      { capPrice: undefined, priceSource: 'discount' },
    ],
    [
      'takes the round price without cap and discount',
      { valuation_cap: null, discount_percent: null, pre_money_valuation: 4_500_000 },
      { shares: 1_000_000, priceSource: 'round' },
    ],
  ])('%s', (_, change, expected) => {
    expect(previewSafeConversion({ ...terms, ...change }, 9_000_000)).toMatchObject(expected)
  })

  it('needs an investment', () => {
    expect(previewSafeConversion({ ...terms, investment_amount: 'soon' }, 9_000_000)).toBe(
      undefined,
    )
    expect(previewSafeConversion(terms, 0)?.effectivePrice).toBeUndefined()
  })
})

describe('interest', () => {
  const year = { principal: 100_000, annualRate: 0.08, from: '2027-03-01', to: '2028-03-01' }

  it('earns the whole rate in a year with 366 days', () => {
    expect(accrueInterest(year)).toEqual({ years: 1, accrued: 8000, total: 108_000 })
    const monthly = accrueInterest({ ...year, accrual: 'compound', periodsPerYear: 12 })
    expect(monthly.accrued).toBeCloseTo(8299.95, 2)
    expect(accrueInterest({ ...year, to: '2027-01-01' }).total).toBe(100_000)
  })

  it('reads the stored rate as a percentage and adds what is booked', () => {
    const note = safe('note', {
      principal_amount: 100_000,
      interest_rate: 8,
      issue_date: '2027-03-01',
    })
    expect(noteConversionAmount(note, '2028-03-01')).toBe(108_000)
    const booked = { ...note, accrued_interest: 8000, accrued_interest_as_of: '2028-03-01' }
    expect(noteConversionAmount(booked, '2029-03-01')).toBe(116_000)
    expect(noteConversionAmount(safe('safe', {}), '2028-03-01')).toBe(1_000_000)
  })
})

describe('the as-converted estimate', () => {
  it('gives each post-money SAFE its part of the company after conversion', () => {
    const estimate = estimateSafeConversions(
      [
        safe('A', { valuation_cap: 10_000_000 }),
        safe('B', { valuation_cap: 10_000_000, cap_type: null }),
        safe('Uncapped', {}),
        safe('Old', { valuation_cap: 10_000_000, status: 'converted' }),
      ],
      8_000_000,
    )
    expect([...estimate.byName]).toEqual([
      ['A', 1_000_000],
      ['B', 1_000_000],
    ])
    expect(estimate.totalShares).toBe(2_000_000)
    expect(estimate.unconvertible).toEqual([{ name: 'Uncapped', amount: 1_000_000 }])
  })

  it('counts the shares of pre-money SAFEs before it parts the rest', () => {
    const preMoney = safe('Pre', {
      investment_amount: 500_000,
      valuation_cap: 5_000_000,
      cap_type: 'pre_money',
    })
    const postMoney = safe('Post', { valuation_cap: 10_000_000 })
    const { allocations } = estimateSafeConversions([preMoney, postMoney], 10_000_000)
    // 11,000,000 shares are 90 % of the company: the other 10 % are 1,222,222.2.
    expect(allocations.map(({ safe: { id }, shares }) => [id, shares])).toEqual([
      ['Post', 1_222_222],
      ['Pre', 1_000_000],
    ])
  })

  it('allocates nothing when the SAFEs were promised the whole company', () => {
    const half = { investment_amount: 500_000, valuation_cap: 1_000_000 }
    const estimate = estimateSafeConversions([safe('A', half), safe('B', half)], 8_000_000)
    expect(estimate).toMatchObject({ allocations: [], totalShares: 0 })
  })
})

describe('conversion at a round', () => {
  const asOf = '2027-06-30'

  it('lets cap and discount dilute each other', () => {
    const round = convertAtRound(
      [
        safe('cap', { valuation_cap: 10_000_000 }),
        safe('discount', { investment_amount: 500_000, discount_percent: 20 }),
      ],
      { sharesBefore: 8_000_000, preMoney: 20_000_000, asOf },
    )
    // 10 % and 500,000 / 16,000,000 = 3.125 % are promised, so 8,000,000 shares are 86.875 %
    // of 9,208,633.09.
    expect(round?.conversions).toMatchObject([
      { id: 'cap', shares: 920_863, priceSource: 'cap', pricePerShare: expect.closeTo(1.0859, 4) },
      { id: 'discount', shares: 287_769, priceSource: 'discount', pricePerShare: 1.7375 },
    ])
    expect(round?.preRoundShares).toBe(9_208_632)
    expect(round?.pricePerShare).toBeCloseTo(2.171875, 5)
  })

  it('lets a pool that grows before the round lower its price', () => {
    const terms = { sharesBefore: 8_000_000, preMoney: 18_000_000, poolIncrease: 1_000_000, asOf }
    expect(convertAtRound([], terms)?.pricePerShare).toBe(2)
    const discounted = safe('A', { discount_percent: 20 })
    // At 18,000,000 / 9,671,641.8 = 1.8611 a share, less 20 %.
    expect(convertAtRound([discounted], terms)?.conversions).toMatchObject([{ shares: 671_641 }])
  })

  it('takes the price of the round where the cap is dearer, without losing a share', () => {
    const investor = safe('A', { investment_amount: 0.3, valuation_cap: 90_000_000 })
    const round = convertAtRound([investor], { sharesBefore: 1000, pricePerShare: 0.1, asOf })
    expect(round?.conversions).toMatchObject([{ shares: 3, priceSource: 'round' }])
  })

  it('gives a most-favoured-nation SAFE the best later terms, not earlier ones', () => {
    const favoured = safe('MFN', { is_mfn: true, issue_date: '2026-02-01' })
    const others = [
      safe('before', { valuation_cap: 2_000_000, issue_date: '2026-01-01', status: 'converted' }),
      safe('after', { valuation_cap: 10_000_000, issue_date: '2026-03-01' }),
    ]
    const terms = { sharesBefore: 8_000_000, preMoney: 50_000_000, asOf }
    expect(convertAtRound([favoured, ...others], terms)?.conversions).toMatchObject([
      { id: 'MFN', shares: 1_000_000, priceSource: 'cap' },
      { id: 'after', shares: 1_000_000 },
    ])
  })

  it('never sets money of another currency against the round’s price or another’s cap', () => {
    const euros = { currency: 'EUR', discount_percent: 50, issue_date: '2026-01-01' }
    const round = convertAtRound(
      [
        safe('capped', { ...euros, valuation_cap: 10_000_000 }),
        safe('uncapped', { ...euros, is_mfn: true }),
        safe('dollars', { valuation_cap: 10_000_000, issue_date: '2026-02-01' }),
      ],
      { sharesBefore: 8_000_000, preMoney: 10_000_000, asOf },
    )
    expect(round?.conversions).toMatchObject([
      { id: 'capped', shares: 1_000_000, priceSource: 'cap' },
      { id: 'dollars', shares: 1_000_000 },
    ])
  })

  it('converts euros like any money once the company keeps its books in euros', () => {
    const instruments = inOwnCurrency([safe('A', { currency: 'EUR' })], 'EUR')
    const round = convertAtRound(instruments, {
      sharesBefore: 8_000_000,
      preMoney: 5_000_000,
      asOf,
    })
    expect(round?.conversions).toMatchObject([{ shares: 2_000_000, priceSource: 'round' }])
  })

  it('has no answer without a price', () => {
    expect(convertAtRound([safe('A', {})], { sharesBefore: 100, asOf })).toBeUndefined()
  })
})
