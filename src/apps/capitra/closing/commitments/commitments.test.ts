/*
 * Checks how commitments are derived from investors and their log, and how the state of a wire
 * follows from amounts and days. Every case starts from a bare investor and adds only the fields
 * that matter to it. The day is a constant, so the overdue cases don't depend on the clock.
 */
import { expect, it } from 'vitest'
import type { FundraiseActivity, FundraiseInvestor } from '#lib/fundraising/records.ts'
import { commitmentsOf, wireStatusOf } from './commitments.ts'

/**
 * `rest` is spread last and so wins over the defaults. There is no amount among these, which is
 * what keeps 'talks' out of the ledger below.
 */
const investor = (id: string, rest: Partial<FundraiseInvestor>): FundraiseInvestor => ({
  id,
  name: id,
  type: 'angel',
  stage: 'committed',
  warmth: 'hot',
  sectorFocus: [],
  portfolioCompanies: [],
  tags: [],
  createdAt: '2027-01-01',
  ...rest,
})
const today = '2027-02-10'

it('reads what was promised and sent from the investors alone', () => {
  const investors = [
    investor('talks', {}),
    investor('signed', { committedAmount: 1_000_000, details: { commitmentStatus: 'signed' } }),
    investor('half', {
      committedAmount: 2_000_000,
      wiredAmount: 1_000_000,
      details: { commitmentStatus: 'signed', pricePerShare: 3 },
    }),
    investor('full', { committedAmount: 500_000, wiredAmount: 500_000 }),
    investor('odd', { committedAmount: 1, details: { commitmentStatus: 'nonsense' } }),
  ]
  // Sorted by what was committed, not by the order given. 'half' is signed on paper, but its wire
  // decides the status, and the unknown 'nonsense' falls back to verbal.
  const ledger = commitmentsOf(investors, 20_000_000)
  expect(ledger.map(({ id, status }) => [id, status])).toEqual([
    ['half', 'partial_wire'],
    ['signed', 'signed'],
    ['full', 'wired'],
    ['odd', 'verbal'],
  ])
  // 2,000,000 at 3 a share is 666,666.67, rounded to 666,667, and it is 10% of 20,000,000.
  expect(ledger[0]).toMatchObject({ shares: 666_667, ownershipPct: 10 })
})

it('takes the days from the log where nobody typed them', () => {
  // Out of order on purpose: the latest day has to win, not the last entry.
  const log = ['2027-01-05', '2027-01-09', '2027-01-07'].map(
    (date) => ({ investorId: 'a', type: 'wire_received', date }) as FundraiseActivity,
  )
  // Nothing is committed here, so this also shows that a wire alone is enough to be listed.
  const days = (details: FundraiseInvestor['details']) =>
    commitmentsOf([investor('a', { wiredAmount: 5, details })], undefined, log)[0]?.wireDate
  expect([days({}), days({ wireDate: '2027-01-02' })]).toEqual(['2027-01-09', '2027-01-02'])
})

it.each([
  ['today', { details: { expectedWireDate: today } }, 'expected'],
  ['yesterday', { details: { expectedWireDate: '2027-02-09' } }, 'overdue'],
  [
    'yesterday, and came',
    { wiredAmount: 5, details: { expectedWireDate: '2027-02-09' } },
    'received',
  ],
  ['soon, half of it there', { wiredAmount: 2 }, 'partial'],
  ['soon, and is on its way', { details: { wireInitiated: true } }, 'initiated'],
])('knows where the money is that was expected %s', (_, rest, expected) => {
  // Each case has 5 committed. The three without a wired amount differ only in the day and the
  // `wireInitiated` flag.
  const [commitment] = commitmentsOf([investor('a', { committedAmount: 5, ...rest })], undefined)
  expect(wireStatusOf(commitment!, today)).toBe(expected)
})
