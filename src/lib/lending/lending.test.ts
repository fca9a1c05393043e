import { expect, it } from 'vitest'
import { buildLoanDecisionsCsv } from './loanDecisionsCsv.ts'
import { computeLoanPipelineStats } from './pipelineStats.ts'
import { readWebsite } from './validateLoan.ts'

const day = (n: number) => new Date(Date.UTC(2027, 0, 1) + (n - 1) * 86_400_000).toISOString()
const loan = (id: string, status: string, submitted?: number) => ({
  id,
  status,
  submitted_at: submitted === undefined ? null : day(submitted),
  legal_name: id,
  trade_name: null,
})
const decision = (loan_application_id: string, to_status: string, at: number) => ({
  loan_application_id,
  to_status,
  created_at: day(at),
})

it('measures how long applications stay in each stage, and which wait too long', () => {
  const stats = computeLoanPipelineStats(
    [
      loan('moved', 'approved', 1),
      loan('late', 'submitted', 12.5),
      loan('later', 'under_review', 1),
      loan('unknown', 'under_review', 1),
      loan('draft', 'draft'),
    ],
    // In the order in which the list has them, the latest first.
    [
      decision('moved', 'approved', 7),
      decision('later', 'under_review', 5),
      decision('moved', 'under_review', 3),
    ],
    Date.parse(day(20)),
  )
  const stage = (status: string) => {
    const found = stats.stages.find((each) => each.status === status)!
    return [found.count, found.medianDays]
  }
  expect(stage('submitted')).toEqual([4, 3]) // 2 and 4 days
  expect(stage('under_review')).toEqual([3, 4])
  expect(stage('approved')).toEqual([1, null])
  expect(stats.slaBreaches.map(({ id, daysInStage }) => [id, daysInStage])).toEqual([
    ['later', 15],
    ['late', 7.5],
  ])
  expect(stats.inFlight).toBe(3)
})

it('takes its rates from those decided and those submitted', () => {
  const many = (status: string, count: number) =>
    Array.from({ length: count }, (_, i) => loan(`${status}${i}`, status, 1))
  const all = [
    ...many('approved', 3),
    ...many('rejected', 1),
    ...many('withdrawn', 2),
    ...many('submitted', 2),
  ]
  expect(computeLoanPipelineStats(all, [])).toMatchObject({
    totalSubmitted: 8,
    approvalRate: 0.75,
    rejectionRate: 0.25,
    withdrawalRate: 0.25,
  })
  expect(computeLoanPipelineStats([], [])).toMatchObject({ approvalRate: 0, withdrawalRate: 0 })
})

it('exports decisions that spreadsheets read and do not run', () => {
  const made = {
    id: 'd1',
    created_at: day(1),
    from_status: 'submitted',
    to_status: 'rejected',
    reviewer_id: 'r1',
    notes: '=HYPERLINK("x"), sorry',
    loan_application_id: 'gone',
  }
  const [, row] = buildLoanDecisionsCsv([made], [], new Map([['r2', 'Cleo']])).split('\r\n')
  expect(row).toBe(`d1,${day(1)},submitted,rejected,r1,,"'=HYPERLINK(""x""), sorry",gone,,,,,,,,,`)
})

it.each([
  ['example.com', 'https://example.com'],
  ['http://example.com/a', 'http://example.com/a'],
  ['javascript:alert(1)', undefined],
  ['data:text/html,x', undefined],
  ['me@example.com', undefined],
])('opens "%s" as %s', (typed, link) => {
  expect(readWebsite(typed)).toBe(link)
})
