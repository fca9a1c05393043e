/*
 * Checks the arithmetic behind the closing views: the countdown, the risk score, spending against
 * a budget and the lessons drawn from a raise. The functions get fixed dates and plain objects, so
 * no clock or store is involved. Most of the cases sit on an edge, such as the last minute before
 * a day, an exactly used budget or a raise without investors.
 */
import { expect, it } from 'vitest'
import { type FundraiseActivity, fundraiseStages, type StageId } from '#lib/fundraising/records.ts'
import { buildRaiseRetroInsights, computeRaiseRetroMetrics } from '../relations/retro/raiseRetro.ts'
import { daysToClose, weeksToClose } from './countdown.ts'
import { budgetUse, topVendors } from './expenses/spending.ts'
import { type RiskLevel, riskScore, riskScoreBand } from './risks/riskScore.ts'

it('counts down to the closing day', () => {
  // One minute before the day still counts as 1, because a part of a day is rounded up. From its
  // first moment on the result is 0 and never negative.
  const left = (moment: string) => daysToClose(new Date(moment), '2027-03-10')
  expect(
    ['2027-03-01T00:00Z', '2027-03-09T23:59Z', '2027-03-10T00:00Z', '2027-04-01'].map(left),
  ).toEqual([9, 1, 0, 0])
  // 8 days left are one full week and a begun one, so 2; exactly 7 days are 1.
  expect(weeksToClose(new Date('2027-03-02'), '2027-03-10')).toBe(2)
  expect(weeksToClose(new Date('2027-03-03'), '2027-03-10')).toBe(1)
})

it.each<[RiskLevel, RiskLevel, number, string]>([
  ['low', 'high', 3, 'Low'],
  ['low', 'critical', 4, 'Medium'],
  ['critical', 'medium', 8, 'High'],
  ['high', 'critical', 12, 'Critical'],
])('rates a risk that is %s and would be %s', (likelihood, impact, score, band) => {
  expect(riskScore(likelihood, impact)).toBe(score)
  expect(riskScoreBand(score).label).toBe(band)
})

it('sets spending against its budget, without what was rejected', () => {
  // The status is 'paid' unless a case says otherwise, so only the rejected expense stands out.
  const expense = (vendor: string, amount: number, status = 'paid') => ({ vendor, amount, status })
  const expenses = [
    expense('Law', 100.1),
    expense('Air', 300),
    expense('Law', 200.2),
    expense('Bar', 999, 'rejected'),
  ]
  // 100.1 + 300 + 200.2 is 600.3, the whole budget, and that isn't over yet. The comparison is
  // exact, so a leftover binary fraction in the sum would fail here.
  expect(budgetUse(600.3, expenses)).toEqual({
    spent: 600.3,
    remaining: 0,
    isOver: false,
    usedPercent: 100,
  })
  // Without a budget any spending is over it, and the percentage stays 0 instead of dividing by
  // zero.
  expect(budgetUse(0, expenses)).toMatchObject({ isOver: true, usedPercent: 0 })
  // Law's two expenses are added up to 300.3. The shares are of the 600.3 that count, rounded:
  // 50.02 and 49.98 both become 50.
  expect(topVendors(expenses)).toEqual([
    { vendor: 'Law', total: 300.3, percent: 50 },
    { vendor: 'Air', total: 300, percent: 50 },
  ])
})

it('finds what a raise teaches', () => {
  const look = (stages: StageId[], rest = {}) => {
    const investors = stages.map((stage) => ({ stage }))
    // Every stage gets a list, even an empty one, so a lookup by stage never yields undefined.
    const investorsByStage = Object.fromEntries(
      fundraiseStages.map(({ id }) => [id, investors.filter(({ stage }) => stage === id)]),
    ) as Record<StageId, { stage: StageId }[]>
    // `rest` is spread last, so a case can replace any of these defaults.
    const state = {
      investors,
      investorsByStage,
      activities: [] as Pick<FundraiseActivity, 'type'>[],
      activeRound: { startDate: '2027-01-01', targetAmount: 5_000_000 },
      totalCommitted: 0,
      totalWired: 0,
      progressPercent: 50,
      ...rest,
    }
    const metrics = computeRaiseRetroMetrics(state, new Date('2027-01-11'))
    return { metrics, insights: buildRaiseRetroInsights(metrics, state, 'EUR') }
  }
  const none = look([])
  // With no investors the rate is 0 and the funnel's maximum is still 1, which keeps both usable
  // as plain numbers.
  expect(none.metrics).toMatchObject({ conversionRate: 0, maxFunnel: 1, daysElapsed: 10 })
  expect(none.insights.map(({ type }) => type)).toEqual([
    'improve',
    'learn',
    'improve',
    'learn',
    'improve',
  ])

  const well = look(['wired', 'term_sheet', 'due_diligence', 'due_diligence'], {
    activities: Array.from({ length: 11 }, () => ({ type: 'meeting' })),
    progressPercent: 50.4,
    totalWired: 2_500_000,
  })
  expect(well.insights.map(({ type }) => type)).toEqual([
    'win',
    'win',
    'win',
    'learn',
    'win',
    'win',
  ])
  expect(well.insights[4]?.text).toBe('€2.5M already wired — real capital in the bank')
  // 11 activities in the 10 days since the start give 1.1, which is kept as text.
  expect(well.metrics).toMatchObject({ activitiesPerDay: '1.1', active: 3, committed: 1 })
})
