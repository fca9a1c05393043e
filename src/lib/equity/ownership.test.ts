/*
 * Checks the share arithmetic behind a company's cap table with figures that can be recomputed by
 * hand: fully diluted totals, ownership slices, conversion prices after a down round, and the CSV
 * text. One set of classes and holders is shared by several groups, and its issued counts match
 * the holdings, so changing a number there moves expected values in more than one test. The
 * diluted table is built once, while its group is being set up, and two tests read it.
 */
import { describe, expect, it } from 'vitest'
import { computeAntiDilution } from './antiDilution.ts'
import { capTableProblems } from './capTableProblems.ts'
import { buildCapTable } from './fullyDiluted.ts'
import { ownershipBreakdown } from './ownership.ts'
import type { ShareClass, Shareholder } from './records.ts'
import { fullyDilutedCsv, shareholdersCsv, transactionsCsv } from './tableExports.ts'

/**
 * Spread ahead of the fields that a class sets itself, because the later key wins: the pool's
 * class type and authorized shares replace these.
 */
const stock = { class_type: 'common', authorized_shares: 0, issued_shares: 0 }
/**
 * Series A's 2 votes a share are what set voting apart from ownership below. The pool has no
 * issued shares, only an authorized number that grants draw on.
 */
const shareClasses: ShareClass[] = [
  { id: 'common', name: 'Common', ...stock, issued_shares: 7_000_000 },
  { id: 'a', name: 'Series A', ...stock, issued_shares: 1_000_000, votes_per_share: 2 },
  { id: 'pool', name: 'Pool', ...stock, class_type: 'option_pool', authorized_shares: 1_200_000 },
]
/**
 * The holdings add up to what the classes have issued: 6,900,000 + 100,000 common and 1,000,000 of
 * Series A. One count is a string, so sums must convert before adding, and the archived holder's
 * 50 shares must appear nowhere.
 */
const shareholders: Shareholder[] = [
  { id: '1', name: 'Maya Chen', type: 'founder', shares: 6_900_000, share_class_id: 'common' },
  { id: '2', name: 'Harbor, "Ventures"', type: 'vc', shares: '1000000', share_class_id: 'a' },
  { id: '3', name: 'Ida Berg', type: 'employee', shares: 100_000, share_class_id: 'common' },
  { id: '4', name: 'Gone', type: 'angel', shares: 50, archived_at: '2027-01-01' },
]

describe('the fully diluted cap table', () => {
  const grant = { id: 'g1', status: 'vesting', shares_granted: 400_000, shares_exercised: 100_000 }
  // Fixed, so that expiry does not depend on the clock: the warrant "late" ended one day earlier
  // and must not be counted.
  const today = '2027-05-04'
  // Ida's grant finds her by id. The first warrant has only a name, which differs from the
  // shareholder's in case and by a trailing space, and must still land in that holder's row.
  const table = buildCapTable({
    today,
    shareholders,
    shareClasses,
    grants: [
      { ...grant, shareholder_id: '3' },
      {
        ...grant,
        id: 'g2',
        recipient_name: 'Noor Ali',
        shares_granted: 200_000,
        shares_exercised: 0,
      },
      { ...grant, id: 'g3', recipient_name: 'Left', status: 'cancelled' },
    ],
    warrants: [
      { id: 'w', holder_name: 'HARBOR, "ventures" ', shares: 500_000, status: 'outstanding' },
      {
        id: 'late',
        holder_name: 'Too Late',
        shares: 900_000,
        status: 'outstanding',
        expiration_date: '2027-05-03',
      },
    ],
    convertibles: [
      {
        id: 's',
        investor_name: 'Lena Ortiz',
        investment_amount: 500_000,
        valuation_cap: 10_000_000,
        status: 'outstanding',
      },
    ],
    asConverted: true,
  })

  it('counts every share once', () => {
    // Of the pool's 1,200,000, grants took 400,000 and 200,000, and the cancelled one the 100,000
    // exercised before. Issued 8,000,000, options 300,000 + 200,000, the warrant's 500,000 and the
    // pool's last 500,000 are 95 % of 10,000,000: the SAFE holds the other 5 %.
    const rows = table.groups.flatMap(({ label, rows }) =>
      rows.map((row) => [
        label,
        row.name,
        row.outstandingShares,
        row.outstandingOptions,
        row.convertedShares,
        row.totalSecurities,
      ]),
    )
    expect(rows).toEqual([
      ['Founders', 'Maya Chen', 6_900_000, 0, 0, 6_900_000],
      ['Investors', 'Harbor, "Ventures"', 1_000_000, 500_000, 0, 1_500_000],
      ['Investors', 'Lena Ortiz', 0, 0, 500_000, 500_000],
      ['Employees', 'Ida Berg', 100_000, 300_000, 0, 400_000],
      ['Option and warrant holders', 'Noor Ali', 0, 200_000, 0, 200_000],
      ['Option pool', 'Available option pool', 0, 0, 0, 500_000],
    ])
    expect(table).toMatchObject({ fullyDilutedShares: 10_000_000, issuedShares: 8_000_000 })
    // The two investors have 2,000,000 of 10,000,000 diluted shares, but only 1,000,000 of the
    // 8,000,000 issued. Votes are 2,000,000 of 9,000,000, as Series A counts double.
    expect(table.groups[1]?.subtotal).toMatchObject({
      fullyDilutedPct: 20,
      ownershipPct: 12.5,
      votingPct: expect.closeTo((2 / 9) * 100, 9),
    })
  })

  it('counts a class that a down round protected as the common shares that it converts into', () => {
    const angel = { type: 'angel', share_class_id: 'a' }
    // Each share converts into 1 / 0.6 common ones, so 100 shares are 166.67 and cannot be split
    // evenly in whole numbers.
    const protectedClass = { original_issue_price: 1, conversion_price: 0.6 }
    const { total, sharesOf, issuedAsCommon } = buildCapTable({
      today,
      shareClasses: [{ id: 'a', name: 'Series A', ...stock, ...protectedClass }],
      shareholders: ['1', '2', '3'].map((id) => ({ id, name: id, shares: 100, ...angel })),
      warrants: [
        { id: 'w', holder_name: '1', share_class_id: 'a', shares: 60, status: 'outstanding' },
      ],
    })
    // 300 shares are 500 common ones, split without losing one, and the warrant's 60 are 100.
    expect(['1', '2', '3', 'w'].map(sharesOf)).toEqual([167, 167, 166, 100])
    // The total counts common equivalents, 500 + 100, while the outstanding shares stay at the 300
    // really held.
    expect(total).toMatchObject({ totalSecurities: 600, outstandingShares: 300 })
    // The warrant's 100 are left out here, since nothing has been issued for them.
    expect(issuedAsCommon).toBe(500)
  })

  it('is exported with exact percentages', () => {
    const lines = fullyDilutedCsv(table).split('\n')
    expect(lines[2]).toBe(
      'Investors,"Harbor, ""Ventures""",1500000,15.0000,12.5000,22.2222,1000000,500000,0',
    )
    // The last three columns add up to 9,500,000. The other 500,000 are the available pool, which
    // is in the total but in none of these columns.
    expect(lines.at(-1)).toBe('Total,,10000000,100.0000,100.0000,100.0000,8000000,1000000,500000')

    // 12.34565 % of all, which floating point takes for a little less.
    const holders = [1_234_565, 8_765_435].map((shares, i) => ({
      name: `${i}`,
      type: 'angel',
      shares,
    }))
    // The holder passed in first is expected on the third line, after the header and the larger
    // holding.
    const [, , half] = fullyDilutedCsv(buildCapTable({ today, shareholders: holders })).split('\n')
    expect(half).toContain(',12.3457,')
  })

  it('keeps people apart who share a name but not an address', () => {
    const person = { name: 'Jo Kim', type: 'angel', shares: 1 }
    // The first two addresses differ only in case and count as one person with 2 shares; the third
    // stays apart although the name is the same.
    const people = ['jo@a.test', 'JO@a.test', 'jo@b.test'].map((email) => ({ ...person, email }))
    const [investors] = buildCapTable({ today, shareholders: people }).groups
    expect(investors?.rows.map((row) => row.outstandingShares)).toEqual([2, 1])
  })
})

describe('ownership', () => {
  const warrants = { warrantShares: 500, warrantCount: 2 }

  it('sums by type and by class, warrants among them', () => {
    const entries = (groupBy: 'type' | 'class') =>
      ownershipBreakdown(shareholders, shareClasses, {
        groupBy,
        totalShares: 8_000_000,
        ...warrants,
      })
    // The angel is missing because that holder is archived. Warrants come last here only because
    // 500 is the smallest sum.
    expect(entries('type').map(({ name }) => name)).toEqual([
      'Founder',
      'VC',
      'Employee',
      'Warrants (FD, 2)',
    ])
    // 6,900,000 + 100,000 of 8,000,000. The entry also has an undefined id, which toEqual ignores
    // and toStrictEqual would not.
    expect(entries('class')[0]).toEqual({ name: 'Common', shares: 7_000_000, percentage: 87.5 })
  })

  it('names ten holders, then the others, then the warrants', () => {
    const twelve = Array.from({ length: 12 }, (_, i) => ({
      name: `${i}`,
      type: 'angel',
      shares: i + 1,
    }))
    // Without "as const", the grouping would widen to string and no longer fit the options' type.
    const options = { groupBy: 'holder', ...warrants } as const
    // 78 is the sum of 1 to 12. The ten largest hold 12 down to 3, which leaves 2 + 1 = 3 for the
    // others.
    const entries = ownershipBreakdown(twelve, [], { ...options, totalShares: 78 })
    expect(entries).toHaveLength(12)
    expect(entries.slice(10)).toMatchObject([
      { name: 'Others (2)', shares: 3 },
      { name: 'Warrants (FD, 2)' },
    ])
    // Without a total the warrants are dropped, leaving ten holders and the others, and each
    // percentage must be 0 rather than the result of a division by zero.
    const withoutTotal = ownershipBreakdown(twelve, [], { ...options, totalShares: 0 })
    expect(withoutTotal.map(({ percentage }) => percentage)).toEqual(Array(11).fill(0))
  })

  it('says where a class and its holders disagree', () => {
    expect(capTableProblems({ shareholders, shareClasses })).toEqual([])
    const [first, ...others] = shareholders
    // Only the copy of the first holder changes, so the shared list stays intact for other tests:
    // 1 + 100,000 are held against 7,000,000 issued.
    const problems = capTableProblems({
      shareholders: [{ ...first!, shares: 1 }, ...others],
      shareClasses,
    })
    expect(problems.map(({ message }) => message)).toEqual([
      'Common: 7,000,000 shares issued, 100,001 held',
    ])
  })
})

describe('anti-dilution', () => {
  // The default price applies only when the argument is left out. An explicit null is passed on,
  // which lets a case below test a class without a conversion price.
  const protectedClass = (
    anti_dilution: string,
    conversion_price: number | null = 1,
  ): ShareClass => ({
    id: 'a',
    name: 'Series A',
    ...stock,
    issued_shares: 2_000_000,
    original_issue_price: 1,
    anti_dilution,
    conversion_price,
  })
  // The round raises 500,000, which would have bought 500,000 shares at the old price of 1.
  // Broad-based, that gives (9,000,000 + 500,000) / (9,000,000 + 1,000,000) = 0.95; with 0 narrow
  // shares it gives 0.5, the same as a full ratchet.
  const round = {
    newRoundPrice: 0.5,
    newRoundShares: 1_000_000,
    outstandingSharesBroad: 9_000_000,
    outstandingSharesNarrow: 0,
  }

  // Common shares are 2,000,000 × 1 / conversion price. A null price starts from the issue price
  // of 1, a price equal to the round's is not lowered, and a price of 0 leaves the count at
  // 2,000,000 instead of dividing by it.
  it.each([
    ['broad_based_wa', 1, 0.95, 2_105_263],
    ['full_ratchet', 1, 0.5, 4_000_000],
    ['narrow_based_wa', 1, 0.5, 4_000_000],
    ['broad_based_wa', null, 0.95, 2_105_263],
    ['broad_based_wa', 0.5, 0.5, 4_000_000],
    ['broad_based_wa', 0, 0, 2_000_000],
    ['none', 1, 1, 2_000_000],
  ])('%s from %s to %s', (type, oldPrice, newPrice, commonShares) => {
    const result = computeAntiDilution(protectedClass(type, oldPrice), round)
    expect(result.newConversionPrice).toBeCloseTo(newPrice, 10)
    expect(Math.round(result.newCommonEquivalentShares)).toBe(commonShares)
    // Uses ?? so that only null becomes 1. With || the price of 0 would be read as 1, and that
    // case would wrongly expect a trigger.
    expect(result.triggered).toBe(newPrice < (oldPrice ?? 1))
  })

  it('explains the weighted average', () => {
    // The 500000.00 is the money raised divided by the old price, 1,000,000 × 0.5 / 1.
    expect(computeAntiDilution(protectedClass('broad_based_wa'), round).reason).toBe(
      'Broad-based weighted average: NCP = 1.0000 × ((9,000,000 + 500000.00) / (9,000,000 + 1,000,000))',
    )
  })
})

describe('exports', () => {
  it('writes holders and transactions', () => {
    // A missing email becomes an empty field and a missing investment 0, so the columns stay
    // aligned. The percentage comes from the callback and not from the shares.
    expect(shareholdersCsv(shareholders.slice(1, 2), shareClasses, () => 12.5)).toBe(
      'Name,Email,Type,Shares,Ownership %,Invested,Share class\n' +
        '"Harbor, ""Ventures""",,vc,1000000,12.5000,0,Series A',
    )
    const sale = {
      id: 't',
      transaction_type: 'transfer',
      shareholder_id: '1',
      shares: 5,
      price_per_share: 1.5,
      total_amount: 10,
      description: '=SUM(A1), then more',
      created_at: '2027-05-04T23:30:00Z',
    }
    // The stored total of 10 is written, not 5 × 1.5. The apostrophe keeps a spreadsheet from
    // reading the description as a formula, the semicolon replaces a comma that would split the
    // column, and the day is the one in UTC.
    expect(transactionsCsv([sale], shareholders).split('\n')[1]).toBe(
      "2027-05-04,transfer,Maya Chen,5,1.5000,10.00,'=SUM(A1); then more",
    )
  })
})
