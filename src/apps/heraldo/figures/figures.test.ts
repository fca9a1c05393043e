/*
 * Checks the rules behind the marketing figures with small counts whose results can be worked out
 * by hand. Two things are looked at: the numbers that the summaries give, and which advice follows
 * from them. Advice is compared by title where it has a telling one, and otherwise by a pattern
 * over the joined texts. Several cases pin down silence as well, so that no advice appears where
 * there is no data to support it.
 */
import { expect, it } from 'vitest'
import type { Advice } from '#lib/advice.ts'
import type { Cohort } from '#lib/marketing/audienceTally.ts'
import { noSends, type SendCounts, sendRates } from '#lib/marketing/rates.ts'
import {
  benchmarkCampaigns,
  benchmarkInsights,
  type CampaignResult,
  compareInsights,
  funnelInsights,
  funnelStages,
  percentileGrade,
  scoreMatrix,
  strongStreak,
} from './campaigns/campaignRules.ts'
import { analyseSubjects, bySubject, subjectInsights } from './campaigns/subjectRules.ts'
import {
  abTestInsights,
  computeSignificance,
  judgeTest,
  summariseTests,
} from './campaigns/testRules.ts'
import {
  buildStreamInsights,
  deliverability,
  deliverabilityRecommendations,
  inboxPlacementInsights,
  maskEmail,
  placementSummary,
  velocityInsights,
} from './delivery/deliveryRules.ts'
import {
  buildGrowthInsights,
  growthOf,
  lifecycle,
  lifecycleInsights,
  retentionOf,
  rfmInsights,
  tagStats,
} from './readers/readerRules.ts'
import {
  engagementWindows,
  geoInsights,
  normaliseDevice,
  openingTimes,
  windowInsights,
} from './times/timeRules.ts'

const titles = (advice: readonly Advice[]) => advice.map(({ title }) => title)
/**
 * Joined into one string so that a single pattern can check several texts and their order at once.
 */
const texts = (advice: readonly Advice[]) => advice.map(({ text }) => text).join(' ')

/**
 * Counts not given are zero, and the rates are derived from the same counts, so a fixture cannot
 * contradict itself. The name doubles as id, which is what the subject line test below relies on
 * to match a campaign.
 */
const campaign = (name: string, counts: Partial<SendCounts>, subject = name): CampaignResult => {
  const all = { ...noSends, ...counts }
  return {
    id: name,
    name,
    subject,
    preheader: null,
    type: 'regular',
    channel: 'email',
    template_id: null,
    status: 'sent',
    sent_at: '2027-03-01',
    ...all,
    ...sendRates(all),
  }
}

it('says how sure a test is, and names the best', () => {
  // 20% against 25% opened, of 1000 mails each.
  expect(computeSignificance(1000, 200, 1000, 250)).toEqual({ significant: true, confidence: 99.3 })
  // A variant without sends has no rate, so the confidence must be 0 and not NaN.
  expect(computeSignificance(0, 0, 1000, 250).confidence).toBe(0)
  // The first variant always has 200 opens of 1000, so `opens` alone sets the lift: 250 is 25%
  // more.
  const test = (name: string, opens: number, status = 'completed') => {
    const variants = [200, opens].map((each, i) => ({
      variant_label: 'AB'[i]!,
      subject: '',
      sends: 1000,
      opens: each,
      clicks: 0,
      is_winner: false,
    }))
    return { name, status, variants, ...judgeTest(variants) }
  }
  // The running test has by far the largest gap, 900 against 200. A lift of 25 and a best of 'New'
  // show that it is left out until it is completed. 'New' and 'Old' are equal, so the first in the
  // list must win.
  const summary = summariseTests([
    test('New', 250),
    test('Old', 250),
    test('Running', 900, 'running'),
  ])
  expect(summary).toMatchObject({
    total: 3,
    completed: 2,
    significantRate: 100,
    lift: 25,
    best: { name: 'New' },
  })
  expect(titles(abTestInsights(summary))).toEqual([
    'High Significance Rate',
    'Strong Average Lift',
    'Top Test',
  ])
  // No tests at all and none completed yet are different cases with different advice.
  expect(titles(abTestInsights(summariseTests([])))).toEqual(['Keep Testing'])
  expect(titles(abTestInsights(summariseTests([test('Running', 900, 'running')])))).toEqual([
    'Tests In Progress',
  ])
})

it('sets campaigns against each other', () => {
  // The rates are easy to follow: 40% and 10% of the sent mails were opened, which is the 30.0pp
  // expected below.
  const good = campaign('Good', { sent: 1000, delivered: 1000, opened: 400, clicked: 80 })
  const poor = campaign('Poor', { sent: 100, delivered: 94, opened: 10, bounced: 6 })
  // Passed in the wrong order on purpose, to show that the ranking sorts by itself.
  const ranked = benchmarkCampaigns([poor, good])
  expect(ranked.campaigns.map(({ name, percentile, grade }) => [name, percentile, grade])).toEqual([
    ['Good', 100, 'A'],
    ['Poor', 50, 'C'],
  ])
  // Bounce rates of 0% and 6% average 3% by campaign. The worse one stands 3 points behind, so the
  // sign says better or worse and not higher or lower.
  expect(ranked.campaigns[1]!.ahead.bounceRate).toBe(-3)
  expect(titles(benchmarkInsights(ranked))).toContain('High bounce rate')
  // Each limit belongs to the better grade; 19 is the first to fall through to F.
  expect([80, 60, 40, 20, 19].map(percentileGrade).join('')).toBe('ABCDF')
  expect(texts(compareInsights([good, poor]))).toMatch(
    /"Good" outperforms by 30.0pp.*"Poor" has elevated.*\(10x\)/,
  )
  // Scores are relative to the campaigns compared: the better of two gets 100 and the other 0.
  expect(scoreMatrix([good, poor]).map(({ overall }) => overall)).toEqual([100, 0])
  expect(
    strongStreak([
      { openRate: 60, clickRate: 5 },
      { openRate: 25, clickRate: 5 },
    ]),
  ).toBe(1)
})

it('follows mails from sent to clicked, and is silent before any went out', () => {
  const counts = { ...noSends, sent: 1000, delivered: 950, opened: 300, clicked: 60 }
  // `pct` is the share of all sent mails, while `dropoff` is the loss against the stage before.
  // 300 opened are 30% of 1000 sent, but of 950 delivered 68.4% are lost; 60 clicks lose 80% of
  // those 300.
  expect(funnelStages(counts).map(({ pct, dropoff }) => [pct, dropoff])).toEqual([
    [100, 0],
    [95, 5],
    [30, 68.4],
    [6, 80],
  ])
  expect(titles(funnelInsights(counts))).toEqual([
    'Strong Open Rate',
    'High Click-to-Open',
    'Focus: Clicked Stage',
  ])
  expect(funnelInsights(noSends)).toEqual([])
  expect(titles(funnelInsights({ ...counts, opened: 0, clicked: 0 }, false))).toEqual([])
})

it('learns from subject lines only what enough of them show', () => {
  const line = (i: number, subject: string, opened: number) =>
    campaign(`${i}`, { sent: 100, delivered: 100, opened }, subject)
  const few = analyseSubjects([line(1, 'Sale 🎉', 40), line(2, 'News', 20)])
  // The emoji counts as one character, though it takes two units in a JavaScript string, where
  // `length` would say 7.
  expect(few.lines[0]).toMatchObject({ length: 6, traits: ['Emoji'] })
  expect(texts(subjectInsights(few))).toContain('A few more campaigns')
  // Three lines with a number word at 30% opened and three without at 20%. `i + 3` keeps the ids
  // distinct, and 30 against 20 is the lift of 50 below.
  const many = analyseSubjects(
    [1, 2, 3].flatMap((i) => [line(i, `Five of ${i}`, 30), line(i + 3, 'News', 20)]),
  )
  expect(many.traits.find(({ label }) => label === 'Numbers')).toMatchObject({
    isKnown: true,
    lift: 50,
  })
})

it('gives each tried subject line its own readers, and the chosen one everybody else', () => {
  const sent = campaign('Test', {
    sent: 1000,
    delivered: 995,
    opened: 300,
    clicked: 30,
    bounced: 5,
  })
  const tried = (subject: string, opens: number, is_chosen: boolean) => ({
    subject,
    sends: 100,
    opens,
    clicks: 2,
    bounces: 1,
    unsubscribes: 0,
    is_chosen,
  })
  const test = { campaign_id: 'Test', variants: [tried('A', 20, false), tried('B', 40, true)] }
  const lines = bySubject([sent, campaign('Other', { sent: 5 })], [test])
  // The chosen line gets what the other leaves over: 1000 - 100 = 900 sent, 995 - 99 = 896
  // delivered and 300 - 20 = 280 opened. A campaign without a test keeps its own counts.
  expect(lines.map((line) => [line.subject, line.sent, line.delivered, line.opened])).toEqual([
    ['A', 100, 99, 20],
    ['B', 900, 896, 280],
    ['Other', 5, 0, 0],
  ])
})

it('judges delivery by what gets through, against the time before', () => {
  const now = {
    ...noSends,
    sent: 1000,
    delivered: 940,
    bounced: 60,
    complained: 1,
    unsubscribed: 5,
  }
  const before = { ...noSends, sent: 1000, delivered: 990, bounced: 10 }
  const state = deliverability(now, before)
  expect(state).toMatchObject({ score: 20, riskLevel: 'critical', complaintRate: 0.1 })
  // All four got worse: delivery fell from 99% to 94%, while bounces, complaints and unsubscribes
  // rose. This covers both directions in which a change can be bad.
  expect(state.trends.map(({ isGood }) => isGood)).toEqual([false, false, false, false])
  expect(texts(deliverabilityRecommendations(state))).toMatch(
    /Bounce rate at 6%.*\(0.1%\).*\(94%\).*by 5pp/,
  )
  expect(deliverabilityRecommendations(deliverability(noSends, noSends))).toEqual([])
  expect(velocityInsights(noSends, [], undefined)).toEqual([])
  // Four of ten land in promotions and six in the inbox, and just the first fails authentication.
  const seeds = Array.from({ length: 10 }, (_, i) => ({
    provider: 'gmail',
    placement: i < 4 ? 'promotions' : 'inbox',
    auth_passed: i > 0,
  }))
  expect(texts(inboxPlacementInsights(placementSummary(seeds)))).toMatch(/\(60%\).*1 test.*at 40%/)
  expect(['anna@x.example', 'bo@x.example', 'nobody'].map(maskEmail)).toEqual([
    'ann•••@x.example',
    'bo@x.example',
    'nobody',
  ])
  expect(buildStreamInsights([])).toEqual([])
})

it('counts whoever left as gone, and judges nobody before they were written to', () => {
  // All 20 active readers have left, so 80 of 100 remain and the retention is 80.
  const stages = [
    { stage: 'new', count: 80, engagement: 0, age: 1, left: 0 },
    { stage: 'active', count: 20, engagement: 0, age: 1, left: 20 },
  ]
  const known = lifecycle(stages)
  expect(known.retention).toBe(80)
  expect(titles(lifecycleInsights(known, { joined: 5, left: 9 }, null))).toEqual([
    'Negative Net Growth',
  ])
  expect(rfmInsights([])).toEqual([])
  const day = (
    date: string,
    total_subscribers: number,
    new_subscribers: number,
    unsubscribes: number,
  ) => ({ date, total_subscribers, new_subscribers, unsubscribes })
  const growth = growthOf([day('2027-03-01', 100, 6, 1), day('2027-03-02', 105, 0, 2)], 103)
  // The best day gained 6 and lost 1, the worst gained none and lost 2.
  expect(growth).toMatchObject({
    growth: 3,
    growthRate: 3,
    churnRate: 2.9,
    best: { net: 5 },
    worst: { net: -2 },
  })
  expect(titles(buildGrowthInsights(growth, { label: 'Form', pct: 60 }))).toEqual([
    'Steady Growth',
    'Top Source: Form',
  ])
  const cohorts: Cohort[] = [
    { month: '2026-12', members: 3, active: { '2026-12': 3, '2027-01': 1 } },
    { month: '2027-01', members: 4, active: {} },
  ]
  // January is the month still running. Its values show in the rows, 33.3 for the older cohort and
  // 0 for the younger, but stay out of the averages, which leaves 100 for the first month and
  // nothing for the second.
  expect(retentionOf(cohorts, '2027-01')).toMatchObject({
    rows: [{ retention: [100, 33.3] }, { retention: [0] }],
    average: [100, undefined],
  })
  const tag = (name: string, opens: number, clicks: number, bounces: number, leaves: number) => ({
    tag: name,
    readers: 9,
    sends: 100,
    opens,
    clicks,
    bounces,
    leaves,
  })
  const tags = [tag('a', 10, 1, 4, 2), tag('b', 40, 5, 0, 0), tag('c', 60, 20, 0, 0)]
  // Readers with two tags stand in both rows, and once in all.
  const scores = tagStats(tags, tag('all', 30, 5, 0, 0))
  // `vsOpen` is measured against the 30% of the row for all, not against the mean of the three
  // tags: 60, 40 and 10 become 30, 10 and -20.
  expect(scores.map(({ tag, score, vsOpen }) => [tag, score, vsOpen])).toEqual([
    ['c', 100, 30],
    ['b', 70, 10],
    ['a', 7, -20],
  ])
})

it('judges an hour by the mails that were sent in it, and only by many', () => {
  // `opened` says how many of the mails sent in this hour were opened at some time, `opens` how
  // many openings fell into the hour, whenever the mail went out.
  const hour = (weekday: number, at: number, sent: number, opened: number, opens = 0) => ({
    weekday,
    hour: at,
    sent,
    delivered: sent,
    opened,
    clicked: 0,
    opens,
  })
  // Tuesday's single mail has an open rate of 100% and would win if small numbers counted. The
  // Sunday hour has openings but no sends.
  const hours = [
    hour(1, 9, 100, 40),
    hour(2, 9, 1, 1),
    hour(6, 20, 100, 10, 30),
    hour(0, 3, 0, 0, 12),
  ]
  const windows = engagementWindows(hours)
  expect(windows.best.map(({ weekday }) => weekday)).toEqual([1, 6])
  expect(windows.worst).toEqual([])
  // The 30pp are 40% less 10%, without the single mail. The overall rate does include it: 51 of
  // 201 make 25.4%.
  expect(texts(windowInsights(windows))).toMatch(
    /Mon at 9 AM with 40%.*Weekdays outperform weekends by 30pp.*Overall 25.4% open rate/,
  )
  // Scores are relative to the busiest hour: 12 openings against 30 give 40.
  expect(openingTimes(hours)).toMatchObject({
    total: 42,
    quality: 'Limited data',
    slots: [
      { score: 100, confidence: 'High' },
      { score: 40, confidence: 'Medium' },
    ],
  })
})

it('takes nobody whose mail service loads the pictures for a desktop', () => {
  expect(['iPad', 'Android tablet', 'Macintosh', 'Smart TV', ''].map(normaliseDevice)).toEqual([
    'Tablet',
    'Mobile',
    'Desktop',
    'Smart TV',
    'Unknown',
  ])
  const unknown = [{ name: 'Unknown', opens: 90 }]
  expect(geoInsights(unknown, unknown)).toEqual([])
  // Shares are taken among known places and devices: 11 openings are 100% from India despite 90
  // unknown ones.
  const known = [...unknown, { name: 'IN', opens: 11 }]
  expect(
    titles(
      geoInsights(known, [...unknown, { name: 'mobile', opens: 6 }, { name: 'desktop', opens: 4 }]),
    ),
  ).toEqual(['100% from India', 'Concentrated Audience', 'Mobile-First Audience'])
})
