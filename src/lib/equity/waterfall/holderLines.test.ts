import { expect, it } from 'vitest'
import { buildCapTable } from '../fullyDiluted.ts'
import { findWaterfallBreakpoints } from './breakpoints.ts'
import { preparePayoutCurve } from './curve.ts'
import { holderLines } from './holderLines.ts'
import { preparePayouts } from './payouts.ts'
import { toWaterfallClass } from './waterfall.ts'

const today = '2027-03-01'
const shareClass = (id: string, class_type: string, more = {}) => ({
  id,
  name: id,
  class_type,
  authorized_shares: 0,
  issued_shares: 0,
  ...more,
})
const shareClasses = [
  shareClass('common', 'common'),
  shareClass('A', 'preferred', {
    original_issue_price: 2,
    liquidation_preference: 1,
    seniority: 1,
  }),
  shareClass('pool', 'option_pool', { authorized_shares: 1000 }),
]
const holder = (id: string, name: string, share_class_id: string, shares: number, more = {}) => ({
  id,
  name,
  type: 'founder',
  share_class_id,
  shares,
  ...more,
})
const grant = (id: string, more = {}) => ({
  id,
  recipient_name: 'Mei Chou',
  status: 'vesting',
  grant_date: '2026-01-01',
  shares_granted: 100,
  shares_exercised: 0,
  strike_price: 0.5,
  ...more,
})
const warrant = (id: string, more = {}) => ({
  id,
  holder_name: 'Bank',
  share_class_id: 'A',
  shares: 50,
  strike_price: 2,
  status: 'outstanding',
  ...more,
})
const records = {
  shareClasses,
  shareholders: [
    holder('1', 'Ann Berg', 'common', 500, { invested_amount: 5 }),
    holder('2', 'ann berg ', 'common', 100, { invested_amount: 1 }),
    holder('3', 'Ann Berg', 'A', 200, { invested_amount: 400 }),
    holder('4', 'Gone', 'common', 900, { archived_at: '2026-01-01' }),
  ],
  grants: [
    grant('g1'),
    grant('g2', { shares_exercised: 40 }),
    grant('g3', { strike_price: 0.75 }),
    grant('g4', { status: 'cancelled' }),
    grant('g5', { shares_exercised: 100 }),
  ],
  warrants: [warrant('w1'), warrant('w2', { expiration_date: '2027-02-28' })],
}
const table = buildCapTable({ ...records, today })
const lines = holderLines({ ...records, table }, today)

it('lists what people hold by class, and their live rights by price', () => {
  const listed = lines.map((line) => [line.name, line.type, line.shareClassId, line.shares])
  expect(listed).toEqual([
    ['Ann Berg', 'founder', 'common', 600],
    ['Ann Berg', 'founder', 'A', 200],
    ['Mei Chou', 'option at 0.50', 'pool', 160],
    ['Mei Chou', 'option at 0.75', 'pool', 100],
    ['Bank', 'warrant at 2.00', 'A', 50],
  ])
  expect(lines[0]).toMatchObject({ id: '1', investedAmount: 6 })
})

it('counts shares that a SAFE turned into at what they cost', () => {
  const entry = { shareholder_id: '3', share_class_id: 'A', total_amount: 75, created_at: today }
  const conversion = { ...entry, transaction_type: 'conversion', instrument_id: 'safe' }
  const roundEntries = [
    { ...conversion, id: 'again', shares: 150 },
    {
      ...entry,
      id: 'back',
      transaction_type: 'reversal',
      shares: 180,
      reversed_transaction_id: 'first',
    },
    { ...conversion, id: 'first', shares: 180 },
  ]
  const held = holderLines({ ...records, table, roundEntries }, today)
  expect(held.filter((line) => line.shareClassId === 'A')).toMatchObject([
    { shares: 150, issuePrice: 0.5, investedAmount: 75 },
    { shares: 50, investedAmount: 325 },
    { name: 'Bank' },
  ])
  const classes = shareClasses.map(toWaterfallClass)
  const free = { bankerFeePct: 0, escrowHoldbackPct: 0 }
  const [, paid] = preparePayouts(classes, held, free)(175).classPayout
  expect(paid).toMatchObject({ className: 'A', liquidationPref: 175 })
})

it('draws the curve through what is paid, and gives unissued shares no preference', () => {
  const classes = shareClasses.map(toWaterfallClass)
  const expenses = { bankerFeePct: 10, escrowHoldbackPct: 0, escrowHoldbackAmount: 50 }
  const payAt = preparePayouts(classes, lines, expenses)
  const curve = preparePayoutCurve(classes, lines, expenses)
  const points = curve.pointsBetween(0, 5000)
  // Between two points of the curve, the payouts lie on the straight line.
  for (const [i, point] of points.slice(1).entries()) {
    const before = points[i]!
    const middle = (before.exitValue + point.exitValue) / 2
    for (const { classId, total } of payAt(middle).classPayout) {
      const drawn = (before.totals[classId]! + point.totals[classId]!) / 2
      expect(Math.abs(drawn - total)).toBeLessThan(0.02)
    }
  }
  const free = { bankerFeePct: 0, escrowHoldbackPct: 0 }
  expect(findWaterfallBreakpoints(classes, lines, free)[0]).toMatchObject({ exitValue: 400 })
})
