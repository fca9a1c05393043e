/*
 * Pins the wording, severity and score of each factor at the edges of its ranges, then follows
 * three contracts through judging and summing up. Fixed moments are passed as `now`, so the
 * results don't depend on the day of the run.
 */
import { expect, it } from 'vitest'
import {
  judgeContract,
  scoreAutoRenewRisk,
  scoreExpirationProximity,
  scoreKeyDates,
  summarizeContractHealth,
} from './contractHealth.ts'

const base = {
  id: '1',
  title: 'Lease',
  effective_date: '2026-01-01',
  expiration_date: '2028-01-01',
  auto_renew: false,
  renewal_notice_date: null,
}
/**
 * Noon leaves half days on both sides: a date of the same day still counts as 0 days, not as past.
 */
const noon = Date.parse('2027-01-01T12:00:00Z')
const saying = ({ severity, score, message }: ReturnType<typeof scoreKeyDates>) =>
  `${severity} ${score} ${message}`

it.each([
  [null, 'warning 60 No expiration date set'],
  ['2026-12-31', 'danger 0 Expired 1 days ago'],
  ['2027-01-01', 'danger 20 Expires in 0 days'],
  ['2027-01-31', 'danger 20 Expires in 30 days'],
  ['2027-02-01', 'warning 60 Expires in 31 days'],
  ['2027-04-02', 'good 100 Expires in 91 days'],
])('judges an end on %s: %s', (expiration_date, said) => {
  expect(saying(scoreExpirationProximity({ ...base, expiration_date }, noon))).toBe(said)
})

// The scorer itself treats the notice day as passed; `judgeContract` is what softens this, as
// checked below.
it.each([
  [null, 'warning 50 Auto-renews without notice date'],
  ['2027-01-01', 'danger 10 Notice deadline has passed'],
  ['2027-01-31', 'warning 40 Notice deadline in 30d'],
  ['2027-02-01', 'good 80 Notice deadline in 31d'],
])('judges notice until %s: %s', (renewal_notice_date, said) => {
  const contract = { ...base, auto_renew: true, renewal_notice_date }
  expect(saying(scoreAutoRenewRisk(contract, noon))).toBe(said)
})

it('sums up how all contracts fare, and takes nobody’s last day away', () => {
  const today = Date.parse('2027-01-01')
  const undated = { ...base, effective_date: null, expiration_date: null }
  expect(saying(scoreKeyDates(undated))).toBe('danger 30 Missing: effective date, expiration date')
  const lastDay = { ...base, auto_renew: true, renewal_notice_date: '2027-01-01' }
  const all = [base, undated, lastDay].map((contract) => judgeContract(contract, today))
  expect(all[2]?.factors[2]?.message).toBe('Notice deadline in 1d')
  // The scores are 100, 49 and 60, so one contract is healthy and two are warnings. The undated
  // one raises two issues, the last-day one the third.
  expect(summarizeContractHealth(all)).toMatchObject({
    totalContracts: 3,
    healthyCount: 1,
    warningCount: 2,
    topIssues: [{ count: 1 }, { count: 1 }, { count: 1 }],
  })
  expect(summarizeContractHealth([])).toMatchObject({ avgScore: 0, topIssues: [] })
})
