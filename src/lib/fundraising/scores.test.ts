import { describe, expect, it } from 'vitest'
import { computeFollowUpDecay, factsOf, followUpMessage, nextContactDay } from './followUps.ts'
import {
  computeFollowUpUrgency,
  computeInvestorEngagement,
  computeInvestorPriority,
  suggestNextAction,
} from './priority.ts'
import type { FundraiseActivity, FundraiseInvestor, FundraiseRound } from './records.ts'
import { investorScoreDimensions } from './scoreDimensions.ts'

const now = new Date('2027-02-10T00:00:00Z')
const ago = (days: number) => new Date(now.getTime() - days * 86_400_000).toISOString().slice(0, 10)
const person = (more: Partial<FundraiseInvestor> = {}): FundraiseInvestor => ({
  id: 'a',
  name: 'Zoe Day',
  type: 'angel',
  stage: 'identified',
  warmth: 'warm',
  sectorFocus: [],
  portfolioCompanies: [],
  tags: [],
  createdAt: '2027-01-01',
  ...more,
})
const activities = (...days: number[]): FundraiseActivity[] =>
  days.map((day, i) => ({
    id: String(i),
    investorId: 'a',
    type: 'call',
    title: '',
    date: ago(day),
  }))

describe('priority', () => {
  it.each([
    [[], 0],
    [[2, 3, 4, 5, 6], 20],
    [[6], 8],
    [[-3, 20], 11],
    [[30], 0],
  ])('rates activities %j days ago with %i', (days, points) => {
    expect(computeInvestorEngagement('a', activities(...days), now)).toBe(points)
  })

  it.each([
    [{ nextFollowUpDate: ago(0) }, 12, 'Follow-up due soon — prepare message'],
    [{ nextFollowUpDate: ago(3) }, 13, 'Follow-up overdue by 3d — send check-in'],
    [{ nextFollowUpDate: ago(-3) }, 8, 'Research background & thesis fit'],
    [
      { nextFollowUpDate: ago(-6), lastContactDate: ago(20) },
      10,
      'Research background & thesis fit',
    ],
    [{ stage: 'term_sheet', lastContactDate: ago(3) }, 8, 'Review terms & negotiate'],
    [{ stage: 'paused' }, 3, 'Review and plan next steps'],
  ])('knows how soon %j is due, and what to do', (more, urgency, text) => {
    expect(computeFollowUpUrgency(person(more), now)).toBe(urgency)
    expect(suggestNextAction(person(more), [], now)[0]).toBe(text)
  })

  it('takes a missing fit for a middling one, and caps the sum', () => {
    const fitOf = (thesisFitScore?: number) =>
      computeInvestorPriority(person({ thesisFitScore }), [], now).breakdown.thesisFit
    expect([undefined, 0, 75, 100].map(fitOf)).toEqual([13, 13, 19, 25])
    const best = person({
      thesisFitScore: 100,
      warmth: 'hot',
      stage: 'term_sheet',
      nextFollowUpDate: ago(9),
    })
    expect(computeInvestorPriority(best, activities(1, 2, 3, 4), now)).toMatchObject({
      total: 100,
      priority: 'critical',
    })
  })
})

it.each([
  [{ stage: 'term_sheet', lastContactDate: ago(5) }, 'critical', 'Today', 100],
  [{ stage: 'first_meeting', lastContactDate: ago(7) }, 'critical', '4 days overdue!', 100],
  [{ lastContactDate: ago(10) }, 'medium', 'Within 4 days', (10 / 14) * 60],
  [{ stage: 'wired', warmth: 'hot', lastContactDate: ago(0) }, 'low', 'Within 30 days', 15],
  [{ stage: 'researched', warmth: 'cold', lastContactDate: ago(9) }, 'medium', 'Tomorrow', 44],
])('measures the silence of %j', (more, urgency, optimalWindow, decayRate) => {
  const decay = computeFollowUpDecay(person(more), [], now)
  expect(decay).toMatchObject({ urgency, optimalWindow })
  expect(decay.decayRate).toBeCloseTo(decayRate)
})

it.each([
  [{ nextFollowUpDate: '2027-03-01', lastContactDate: '2027-01-20' }, '2027-03-01'],
  [{ stage: 'outreach_sent', lastContactDate: '2027-01-20' }, '2027-01-25'],
  [{ createdAt: '2027-01-01T22:00:00Z' }, '2027-01-15'],
])('expects the next contact of %j on %s', (more, day) => {
  expect(nextContactDay(person(more))).toBe(day)
})

it('fills in a letter with whatever a name holds', () => {
  const written = followUpMessage(person({ stage: 'term_sheet', name: '$& Day' }))
  expect(written).toMatch(/^Hi \$&,/)
  expect(written).not.toMatch(/\{/)
})

it.each([
  ['check_size', { checkSizeMin: 500_000 }, 95],
  ['check_size', { checkSizeMin: 1e6, checkSizeMax: 5e6 }, 80 - (2.5 / 7.5) * 40],
  ['check_size', {}, 50],
  ['stage_progress', { stage: 'researched' }, 13],
  ['stage_progress', { stage: 'committed' }, 88],
  ['sector_overlap', { sectorFocus: ['SaaS', 'Food'] }, 50],
  ['sector_overlap', { sectorFocus: ['Enterprise AI/ML'] }, 100],
  [
    'value_add',
    {
      tags: ['top-tier', 'board-seat'],
      type: 'strategic',
      portfolioCompanies: ['a', 'b', 'c', 'd', 'e'],
    },
    100,
  ],
])('scores %s of %j', (id, more, score) => {
  const round = { targetAmount: 25_000_000, details: {} } as FundraiseRound
  const dimension = investorScoreDimensions.find((one) => one.id === id)
  expect(dimension?.evaluate(person(more), round)).toBeCloseTo(score)
})

it.each([
  ['2027-03-02', 'within 9 weeks'],
  ['2027-01-05', 'within 2 weeks'],
  ['2026-12-31', 'within [how many] weeks'],
  [undefined, 'within [how many] weeks'],
])('promises no other close than the round plans: %s', (targetCloseDate, said) => {
  const facts = factsOf({ details: {}, targetCloseDate }, new Date('2027-01-02'))
  expect(followUpMessage(person({ stage: 'first_meeting' }), facts)).toContain(said)
})
