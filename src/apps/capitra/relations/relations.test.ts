/*
 * Checks the calculations behind the relations views, from health and fit scores through alerts
 * and cadences to the retro and the texts for meetings and references. The cases build their
 * records with `investor` and name just the fields that matter to them. The day is fixed and
 * handed in, so ages in days come out the same whenever the tests run. Expected scores are written
 * as plain numbers, so a changed weight or threshold fails here and has to be confirmed by hand.
 */
import { describe, expect, it } from 'vitest'
import { addDays } from '#lib/day.ts'
import type { FundraiseActivity, FundraiseInvestor } from '#lib/fundraising/records.ts'
import { computeWarRoomAlerts } from './computeWarRoomAlerts.ts'
import { scorecardTier, scoreInvestorDimensions } from './fit/scoreInvestorDimensions.ts'
import { scoreInvestorFit } from './fit/scoreInvestorFit.ts'
import { computeCadenceStatus } from './followUps/computeCadenceStatus.ts'
import { computeRelationshipHealth } from './health/computeRelationshipHealth.ts'
import { computeWeeklyMomentum } from './health/computeWeeklyMomentum.ts'
import { buildMeetingBrief, buildTalkingPoints } from './meetings/buildMeetingBrief.ts'
import { generateSampleMeetingNotes } from './meetings/generateSampleMeetingNotes.ts'
import { referenceBrief } from './references/referenceBrief.ts'
import { raiseTimes, retroFunnel } from './retro/retroFunnel.ts'

const today = '2027-01-20'
/**
 * Midnight in UTC, so the day doesn't shift with the time zone of the machine.
 */
const now = new Date(`${today}T00:00:00Z`)
/**
 * Counts back from the fixed day: ago(5) is 2027-01-15.
 */
const ago = (days: number) => addDays(today, -days)

/**
 * A warm lead at the first meeting. Last contact, check sizes and thesis score are missing on
 * purpose, as several cases test what happens without them. `rest` is spread last, so it wins over
 * these defaults.
 */
const investor = (rest: Partial<FundraiseInvestor> = {}): FundraiseInvestor => ({
  id: 'i',
  name: 'Ada Fund',
  type: 'lead',
  stage: 'first_meeting',
  warmth: 'warm',
  sectorFocus: [],
  portfolioCompanies: [],
  tags: [],
  createdAt: today,
  ...rest,
})

// Each row names only the results it is about, which toMatchObject allows. Somebody never
// contacted is treated as 30 days silent and ends up critical even when wired and hot. The two
// outreach rows stand on both sides of a limit: five days are of low urgency, six of high.
it.each([
  [
    'a warm first meeting',
    { thesisFitScore: 80, lastContactDate: ago(5) },
    { overallScore: 69, trend: 'stable', riskLevel: 'medium', nextActionUrgency: 'high' },
  ],
  [
    'a hot investor who wired',
    { stage: 'wired', warmth: 'hot', thesisFitScore: 90, lastContactDate: ago(3) },
    { overallScore: 93, trend: 'rising', riskLevel: 'low', nextActionUrgency: 'low' },
  ],
  [
    'somebody never contacted',
    { stage: 'wired', warmth: 'hot' },
    { daysSinceContact: 30, recency: 0, trend: 'critical', riskLevel: 'critical' },
  ],
  [
    'outreach of five days',
    { stage: 'outreach_sent', lastContactDate: ago(5) },
    { nextActionUrgency: 'low' },
  ],
  [
    'outreach of six days',
    { stage: 'outreach_sent', lastContactDate: ago(6) },
    { nextActionUrgency: 'high' },
  ],
])('rates the relationship with %s', (_, given, expected) => {
  expect(computeRelationshipHealth(investor(given), now)).toMatchObject(expected)
})

it('rates an investor in six dimensions', () => {
  // Keeps the scores alone, in the order of the dimensions, so a reordering fails the test as
  // well.
  const scores = (given: Partial<FundraiseInvestor>) =>
    scoreInvestorDimensions(investor(given), now).map(({ score }) => score)
  // An investor with nothing known still gets a score in each dimension. The fifth is 50 without a
  // thesis score and takes over the given 77 below.
  expect(scores({})).toEqual([44, 55, 10, 15, 50, 20])
  expect(
    scores({
      stage: 'wired',
      warmth: 'hot',
      lastContactDate: ago(3),
      checkSizeMax: 4_000_000,
      thesisFitScore: 77,
      portfolioCompanies: ['a', 'b', 'c', 'd'],
    }),
  ).toEqual([100, 90, 95, 70, 77, 65])
  // The fourth dimension is capacity. With no minimum, a maximum of 2.5 million is described by an
  // average of $1.3M, which is its half, 1.25 million, rounded.
  const [, , , capacity] = scoreInvestorDimensions(investor({ checkSizeMax: 2_500_000 }), now)
  expect(capacity).toMatchObject({ score: 50, detail: '~$1.3M avg' })
  // 80 and 79, 65 and 64, 35 and 34 each stand on both sides of a border, so a tier includes its
  // lowest score. 50 still belongs to the B-Tier.
  expect([80, 79, 65, 64, 50, 35, 34].map((score) => scorecardTier(score).label)).toEqual([
    'S-Tier',
    'A-Tier',
    'A-Tier',
    'B-Tier',
    'B-Tier',
    'C-Tier',
    'D-Tier',
  ])
})

it('judges the fit by what the company is', () => {
  const given = investor({
    sectorFocus: ['SaaS', 'Fintech', 'AI/ML'],
    checkSizeMin: 5_000_000,
    checkSizeMax: 5_000_000,
    portfolioCompanies: ['Rival', 'Friend'],
    warmth: 'hot',
  })
  // Without a company as second argument the function uses assumptions of its own, among them a
  // check of $5M, as the reasoning below shows. The range here starts and ends at that sum, so
  // both ends count as within.
  const usual = scoreInvestorFit(given)
  expect(usual.map(({ score }) => Math.round(score))).toEqual([67, 20, 90, 60, 95])
  expect(usual[2]?.reasoning).toBe('$5M falls within their $5.0M-$5.0M range.')
  // With a company given, one of three sectors fits, which makes 33 instead of 67. A target of 1
  // million lies below the range and lowers the third score from 90 to 40. The rival in the
  // portfolio weighs more than the friend, so the fourth falls from 60 to 35.
  const own = scoreInvestorFit(given, {
    sectors: ['Fintech'],
    targetCheck: 1_000_000,
    competitors: ['Rival'],
    complements: ['Friend'],
  })
  expect(own.map(({ score }) => Math.round(score))).toEqual([33, 20, 40, 35, 95])
})

describe('alerts', () => {
  // Contacted today unless a row says otherwise, so the stale alert stays out of the cases that
  // aren't about it.
  const many = (count: number, rest: Partial<FundraiseInvestor>) =>
    Array.from({ length: count }, () => investor({ lastContactDate: today, ...rest }))
  // Several rows come in pairs around a limit. Progress of 79.6 isn't rounded up to the 80 that
  // brings the closing alert, and 14 days of silence are fine where 15 are stale. Wired investors
  // don't go stale, even after 40 days.
  it.each([
    ['an empty round', [], 79.6, []],
    ['a round that closes', [], 80, ['close']],
    ['six without a term sheet', many(6, { stage: 'identified' }), 0, ['no-ts']],
    ['four targets', many(4, { stage: 'identified' }), 0, ['pipeline']],
    ['two weeks of silence', many(1, { lastContactDate: ago(14) }), 0, []],
    ['a day more', many(1, { lastContactDate: ago(15) }), 0, ['stale']],
    ['money that is there', many(1, { stage: 'wired', lastContactDate: ago(40) }), 0, []],
    ['diligence', many(1, { stage: 'due_diligence' }), 0, ['dd']],
  ])('says what matters in %s', (_, investors, progress, expected) => {
    // Compares the whole list of ids, so an alert too many fails just like one that is missing.
    expect(computeWarRoomAlerts(investors, progress, now).map(({ id }) => id)).toEqual(expected)
  })
})

// With five ideal days and ten at most, the score grows by 3 a day up to the seventh: 4 gives 12,
// 5 gives 15, 7 gives 21. Day 13 is past the maximum and jumps to 129, far above those still in
// time.
it.each([
  [4, 'on_track', 12],
  [5, 'due_today', 15],
  [7, 'due_soon', 21],
  [13, 'overdue', 129],
])('knows after %d days whether to write', (days, urgency, score) => {
  // Handed in so that the case doesn't depend on the built-in cadences.
  const cadences = { first_meeting: { idealDays: 5, maxDays: 10, priority: 'high' as const } }
  const contacted = investor({ lastContactDate: ago(days) })
  expect(computeCadenceStatus(contacted, now, cadences)).toMatchObject({ urgency, score })
})

it('lets those who committed be until their time is over', () => {
  // No cadences are passed here, so this holds the built-in one for committed investors: on track
  // up to the seventh day and overdue on the eighth, with no due state between.
  const after = (days: number) =>
    computeCadenceStatus(investor({ stage: 'committed', lastContactDate: ago(days) }), now).urgency
  expect([6, 7, 8].map(after)).toEqual(['on_track', 'on_track', 'overdue'])
})

it('counts what moved in each week', () => {
  // The weeks run from oldest to newest. Contact seven days ago already counts as last week, and
  // contact 70 days ago is gathered into the oldest week instead of being dropped. The investor
  // without a contact date adds no meeting to this week.
  const weeks = computeWeeklyMomentum(
    [
      investor({ stage: 'partner_meeting', lastContactDate: today }),
      investor({ stage: 'wired', lastContactDate: ago(7) }),
      investor({ stage: 'outreach_sent', lastContactDate: ago(70) }),
      investor(),
    ],
    now,
  )
  expect(weeks).toHaveLength(6)
  expect(weeks[0]).toMatchObject({ label: '5w ago', outreach: 1 })
  expect(weeks[4]).toMatchObject({ label: 'Last Week', wired: 1 })
  expect(weeks[5]).toMatchObject({ label: 'This Week', meetings: 1, advanced: 1 })
})

it('prepares a meeting from what is known', () => {
  const labels = (given: Partial<FundraiseInvestor>) =>
    buildTalkingPoints(investor(given), []).map(({ label }) => label)
  // Sectors bring in the point about the thesis. An identified investor with a maximum check but
  // no minimum gets only the closing point.
  expect(labels({ sectorFocus: ['a', 'b', 'c'] })).toEqual([
    'Traction Update',
    'Thesis Alignment',
    'Vision & Moat',
  ])
  expect(labels({ stage: 'identified', checkSizeMax: 1 })).toEqual(['Vision & Moat'])
  // The currency is the third argument. Amounts below a million are shortened to K and larger ones
  // to M with one decimal.
  const [size] = buildTalkingPoints(
    investor({ stage: 'committed', checkSizeMin: 500_000, checkSizeMax: 2_000_000 }),
    [],
    'EUR',
  )
  expect(size?.content).toContain('€500K - €2.0M.')

  // Seven activities from ten days ago up to four days ago, so id 0, the only meeting, is also the
  // oldest.
  const activities = Array.from(
    { length: 7 },
    (_, i): FundraiseActivity => ({
      id: String(i),
      investorId: 'i',
      type: i === 0 ? 'meeting' : 'note',
      title: i === 0 ? 'First call' : `Note ${i}`,
      date: ago(10 - i),
    }),
  )
  const brief = buildMeetingBrief(investor({ lastContactDate: ago(11) }), activities, now)
  expect(brief).toMatchObject({ prepTime: '30 min', riskLevel: 'medium' })
  // The latest five, newest first, although they were handed in oldest first.
  expect(brief.recentActivities.map(({ id }) => id)).toEqual(['6', '5', '4', '3', '2'])
  // The first call isn't among those five, so the talking points draw on more than the recent
  // activities.
  expect(brief.talkingPoints.some(({ content }) => content.includes('"First call"'))).toBe(true)
})

it('finds where investors were lost, and why', () => {
  const reached = { identified: '2027-01-01', researched: '2027-01-03' }
  const row = (rest: Partial<FundraiseInvestor>) => investor({ reached, ...rest })
  // One investor went all the way, one passed after research, one still waits there and one never
  // got beyond the first stage.
  const investors = [
    row({ stage: 'wired' }),
    row({ stage: 'researched', passedOn: '2027-01-09', passReason: 'Too early' }),
    row({ stage: 'researched' }),
    row({ stage: 'identified', reached: { identified: '2027-01-01' } }),
  ]
  // Four enter the first stage and three go on. Of those three, one converts, one waits and one is
  // dropped with the reason given. The wired investor also counts in the third stage, though
  // `reached` has no date for it.
  const [first, second, third] = retroFunnel(investors, today, false)
  expect(first).toMatchObject({ entered: 4, converted: 3, waiting: 1, dropped: [] })
  expect(second).toMatchObject({ entered: 3, converted: 1, waiting: 1, dropped: ['1 — Too early'] })
  expect(third).toMatchObject({ entered: 1, converted: 1 })
  // Without the `false` as third argument nobody is counted as waiting.
  expect(retroFunnel(investors, today)[1]?.waiting).toBe(0)
  expect(retroFunnel([], today).every(({ entered }) => entered === 0)).toBe(true)
})

it('knows how long it took until the money came', () => {
  const row = (name: string, wired: string) =>
    investor({ name, reached: { first_meeting: '2027-01-01', term_sheet: '2027-01-05', wired } })
  // Has a wire date but no first meeting, so there is nothing to measure from. It changes none of
  // the figures and alone yields no fastest.
  const entered = investor({ reached: { wired: '2027-01-02' } })
  const investors = [row('Slow', '2027-01-25'), row('Fast', '2027-01-15'), entered]
  // The wire is timed from the term sheet, 20 days for Slow and 10 for Fast, so 15 on average.
  // Fastest and slowest are timed from the first meeting instead, which gives 14 and 24.
  expect(raiseTimes(investors)).toEqual({
    toTermSheet: 4,
    toWire: 15,
    fastest: { name: 'Fast', days: 14 },
    slowest: { name: 'Slow', days: 24 },
  })
  expect(raiseTimes([entered]).fastest).toBeUndefined()
})

it('writes a reference’s brief, with its headings even where nothing stands below', () => {
  const brief = referenceBrief({
    id: 'r',
    name: 'Hana',
    title: 'Head of Quality',
    company: 'Robotics',
    category: 'client',
    relationship: 'First customer',
    yearsKnown: 3,
    contactMethod: 'Phone',
    briefingNotes: 'We raise.\nThey will call.',
    talkingPoints: ['Less downtime'],
    anticipatedQuestions: [{ question: 'Why them?', suggestedFraming: 'The numbers' }],
    doNots: [],
    proTip: 'Ask first',
  })
  // The text is compared as a whole, so the three spaces before the arrow count, and so does the
  // single blank line that an empty list leaves below its heading.
  expect(brief).toBe(`REFERENCE BRIEF: Hana
Head of Quality — Robotics
Category: Client
Relationship: First customer
Years Known: 3
Contact: Phone

BRIEFING NOTES:
We raise.
They will call.

KEY TALKING POINTS:
1. Less downtime

ANTICIPATED QUESTIONS:
Q: Why them?
   → The numbers

DO NOT DISCUSS:

PRO TIP: Ask first`)
})

it('leaves who is still being researched without a meeting note', () => {
  // The first stage yields no note, so three investors make two notes.
  const stages = ['identified', 'partner_meeting', 'due_diligence']
  const notes = generateSampleMeetingNotes(
    stages.map((stage) => investor({ id: stage, stage, type: 'family_office' })),
    now,
  )
  // Only the day is compared, whatever follows it in the date.
  expect(notes.map(({ type, date }) => [type, date.slice(0, 10)])).toEqual([
    ['partner_meeting', ago(2)],
    ['dd_session', ago(5)],
  ])
  expect(notes.map((note) => note.actionItems.map(({ done }) => done))).toEqual([
    [true, false, true],
    [false, false, false],
  ])
  // Tags are written with hyphens, so the underscores of stage and type are replaced.
  expect(notes[0]?.tags).toEqual(['partner-meeting', 'warm', 'family-office'])
})
