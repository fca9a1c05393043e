/*
 * Checks the fundraising figures and texts against small fixtures whose results can be worked out
 * by hand. One round, one investor factory and one fixed moment serve the tests, and each test
 * overrides only what it is about. Changing a shared default therefore shifts expected numbers in
 * several places.
 */
import { expect, it } from 'vitest'
import { formatCompactCurrency } from './compactCurrency.ts'
import { computeFunnelAnalytics } from './funnelAnalytics.ts'
import { fillLetter, letterProblem, outreachTemplates } from './letters.ts'
import { modelOutreachChannels } from './outreachChannels.ts'
import { pipelineCsv } from './pipelineCsv.ts'
import { type FundraiseInvestor, type FundraiseRound, fundraiseStages } from './records.ts'
import { updateFigures } from './updateFigures.ts'
import { computeRoundVitals, roundAlerts } from './vitals.ts'

/**
 * Midnight UTC on a Wednesday. The expected day counts, weeks and alerts below all hang on this
 * date.
 */
const now = new Date('2027-02-10T00:00:00Z')
/**
 * The cast lets the round leave out fields. That it has no valuation matters: the funnel test
 * expects the usual one in its place.
 */
const round = {
  id: 'r',
  targetAmount: 100,
  committedAmount: 40,
  raisedAmount: 10,
  currency: 'USD',
  startDate: '2027-01-31',
  details: {},
} as FundraiseRound
/**
 * By default there is no firm, no contact date and no agreed follow-up, so a test that needs one
 * has to pass it.
 */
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

// Covers the edges of the units: 1500 is 1.5 thousand and rounds up to "$2K", a negative amount
// stays whole, and a malformed code falls back to dollars.
it.each([
  [999_999, 'USD', '$1000K'],
  [999, 'USD', '$999'],
  [1500, 'USD', '$2K'],
  [1_000_000, 'USD', '$1.0M'],
  [1_200_000_000, 'USD', '$1.2B'],
  [-2_500_000, 'USD', '-$2,500,000'],
  [2500, 'EUR', '€3K'],
  [0, 'no code', '$0'],
])('writes %d %s as %s', (amount, currency, text) => {
  expect(formatCompactCurrency(amount, currency)).toBe(text)
})

it('counts a follow-up as overdue from the next day on, and names eight things at most', () => {
  const due = (nextFollowUpDate: string) => person({ nextFollowUpDate, stage: 'committed' })
  const vitals = computeRoundVitals({ ...round, targetCloseDate: '2027-03-01' }, [], [], now)
  // From 31 January to 10 February are 10 days, from there to 1 March 19 more, together 29.
  expect(vitals).toMatchObject({ daysElapsed: 10, daysRemaining: 19, totalDays: 29, burnRate: 4 })
  const of = (...days: string[]) => roundAlerts(vitals, days.map(due), now).map(({ text }) => text)
  // A follow-up due today raises no alert yet. The 60 is the target of 100 less the 40 committed.
  expect(of('2027-02-10')).toEqual(['$60 still needed'])
  expect(of('2027-02-09')).toEqual(['Follow up with Zoe Day', '$60 still needed'])
  // Twelve overdue follow-ups would make twelve alerts even without the one about the missing
  // money.
  expect(of(...Array.from({ length: 12 }, () => '2027-02-01'))).toHaveLength(8)
})

it('keeps the heat of a contact within its bounds', () => {
  // Four calls two days ago, all with investor "a", to push the heat against its upper bound.
  const calls = Array.from({ length: 4 }, (_, i) => ({
    id: String(i),
    investorId: 'a',
    type: 'call',
    title: '',
    date: '2027-02-08',
  }))
  // The silent investor goes in first and is expected last, so this pins the order of
  // `engagementData` as well as the bounds.
  const [hot, never] = computeRoundVitals(
    round,
    [person({ id: 'b' }), person({ lastContactDate: '2027-02-08' })],
    calls,
    now,
  ).engagementData
  expect([hot?.heat, never?.heat]).toEqual([100, 0])
})

it('reads the funnel, the weeks and the days as a calendar has them', () => {
  const one = (date: string) => ({ id: date, type: 'call', title: '', date })
  const data = computeFunnelAnalytics(
    fundraiseStages.map(({ id }) => person({ id, stage: id })),
    // A Sunday, the Saturday before it, and the first and the last day that are too old.
    ['2027-02-07', '2027-02-06', '2026-11-13', '2026-11-12'].map(one),
    round,
    '2027-02-10',
  )
  // One investor stands at each of nine stages and counts for the earlier ones too: 9 of 9 is 100,
  // 8 of 9 is 89, and so on down to 1 of 9, which is 11.
  expect(data.stageConversions.map(({ rate }) => rate)).toEqual([
    100, 89, 78, 67, 56, 44, 33, 22, 11,
  ])
  // Weeks begin on Sunday, so 6 and 7 February fall into different ones although they are
  // neighbours.
  expect(data.weeks.slice(-2).map(({ count }) => count)).toEqual([1, 1])
  // The map covers 90 days including today, which makes 13 November its first day and leaves 12
  // November out.
  expect(data.dailyHeatmap[0]).toMatchObject({ date: '2026-11-13', count: 1 })
  expect(data.benchmarks[0]).toMatchObject({ yourValue: '$150.0M' })
})

it('models the channels of samples', () => {
  // Ten samples, one of them still at the first stage. They carry nothing but a stage, so the
  // channels are modelled from that alone.
  const stages = ['identified', ...Array.from({ length: 9 }, () => 'first_meeting')]
  expect(modelOutreachChannels(stages.map((stage) => ({ stage })))).toMatchObject([
    { sent: 24, opened: 18, replied: 9, meetings: 5 },
    { sent: 12, replied: 6 },
    { sent: 5, replied: 8 },
    { sent: 3, replied: 1 },
  ])
})

it('takes the mean of the updates’ rates', () => {
  const update = { clickCount: 0, replyCount: 0 }
  // The rates are 50 and, for an update without recipients, 0, which makes 25. Pooling opens and
  // recipients would give 50 instead.
  expect(
    updateFigures([
      { ...update, openCount: 10, recipientCount: 20 },
      { ...update, openCount: 0, recipientCount: 0 },
    ]).openRate,
  ).toBe(25)
  // No updates must give 0 rather than the NaN of a division by zero.
  expect(updateFigures([]).openRate).toBe(0)
})

it('writes a pipeline that no spreadsheet runs', () => {
  // Without investors the header still stands, alone and with no line break after it.
  expect(pipelineCsv([])).toMatch(/^Name,Firm,.*,Tags$/)
  const [, line] = pipelineCsv([
    person({ name: 'Zoe "Z" Day', firm: '=SUM(A1)', title: '-Head', committedAmount: 0 }),
  ]).split('\n')
  // Quotes are doubled, a leading "=" or "-" gets an apostrophe so that a spreadsheet reads text,
  // and a commitment of 0 is written as "0", not left blank.
  expect(line).toBe(
    `"Zoe ""Z"" Day","'=SUM(A1)","'-Head","","Angel","Identified","Warm","","","","0","","","","","",""`,
  )
})

it('lets no ready-made letter go out as it stands', () => {
  const values = { company: 'Halden', tagline: 'robots', round: 'Seed', sender: 'Ann', link: 'x' }
  // Subject and body are checked as one text, so a gap in either holds the letter back.
  const open = outreachTemplates.map(({ subject, body }) =>
    letterProblem(fillLetter(`${subject}\n${body}`, person(), values)),
  )
  // Only the last template has neither brackets nor a placeholder outside these values. The third
  // fails on `{{topic}}` alone.
  expect(open.map(Boolean)).toEqual([true, true, true, true, false])
  expect(open[2]).toBe('Fill in {{topic}} first, or take it out.')
})
