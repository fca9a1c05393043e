/*
 * Checks the figures for pipelines, stages, forecasts, sources and teams against small sets of
 * deals whose results can be worked out by hand. The deals come from two builders that fill in
 * defaults, so a case names just the fields it depends on. Dates are counted back from one fixed
 * moment or written out in full, and that moment is handed to calculations whose expected result
 * depends on the present.
 */
import { expect, it } from 'vitest'
import type { Activity, Deal, Stage } from './deal.ts'
import {
  computeAnalyticsSummary,
  computeMonthlySeries,
  computeMonthSnapshot,
  computePipelineFigures,
  filterDealsByPeriod,
  inOneCurrency,
  isAtRiskDeal,
  writeValue,
} from './figures.ts'
import { compareForecasts, computeForecastConfidence } from './forecast.ts'
import { computeSourceRoi } from './sourceFigures.ts'
import {
  computeComparisonKpis,
  computeConversionFunnel,
  computeSixMonthTrend,
  computeStageFlow,
  computeStageHealths,
  computeStageVelocity,
} from './stageFigures.ts'
import { computeMemberStats, computeTeamTotals } from './teamFigures.ts'
import { computeLabelWinLoss, computeReasonBreakdown, computeStageWinLoss } from './winLoss.ts'

const now = new Date('2027-04-15T12:00:00Z')
/**
 * UTC keeps month borders the same on whatever machine this runs.
 */
const clock = { now, zone: 'UTC' }
const ago = (days: number) => new Date(now.getTime() - days * 86_400_000).toISOString()

const stages = ['A', 'B', 'C'].map(
  (name, order): Stage => ({ id: name, name, order, color: '#123456', pipelineId: 'p' }),
)
/**
 * Each call builds a new object, which matters because `timesOf` remembers parsed dates per
 * object: changing the dates of a deal already read would have no effect.
 */
const deal = (more: Partial<Deal> = {}): Deal => ({
  id: crypto.randomUUID(),
  title: 'Roof',
  value: 100,
  currency: 'USD',
  pipelineId: 'p',
  stageId: 'A',
  contactName: '',
  contactEmail: '',
  companyName: '',
  probability: 50,
  expectedCloseDate: '',
  createdAt: ago(10),
  ownerId: '',
  notes: '',
  priority: 'medium',
  outcome: 'open',
  position: 0,
  labels: [],
  ...more,
})
/**
 * Closed now and created ten days ago by default, so its cycle is 10 days. Since `more` is spread
 * last, an explicit undefined takes the closing date away.
 */
const closed = (outcome: 'won' | 'lost', more: Partial<Deal> = {}) =>
  deal({ outcome, closedAt: ago(0), ...more })

it('counts deals, and gives zeros where there is nothing to divide by', () => {
  // The set folds all figures into one value, so a single NaN from a division by zero would show.
  expect(new Set(Object.values(computePipelineFigures([])))).toEqual(new Set([0]))
  const figures = computePipelineFigures([
    closed('won', { createdAt: ago(20.9), value: 300 }),
    // Nobody knows when it was closed: its cycle counts as 0 days.
    closed('won', { closedAt: undefined }),
    closed('lost'),
    deal({ value: 200, probability: 25 }),
  ])
  // Two wins of three closed deals give 67. The cycles of 20 and 0 days average 10, as 20.9 is cut
  // to 20. Velocity is 1 * 175 * 67 / 100 / 10 = 11.725, rounded to 12.
  expect(figures).toMatchObject({
    winRate: 67,
    totalPipeline: 200,
    weightedPipeline: 50,
    wonRevenue: 400,
    avgDealSize: 175,
    avgCycleDays: 10,
    velocity: 12,
  })
  expect(computeAnalyticsSummary([deal()])).toMatchObject({ winRate: 0, salesVelocity: 0 })

  // A thousand deals of a file without a column for their beginning would have all deals take no time.
  const imported = closed('won', { isImported: true, createdAt: ago(90), closedAt: ago(90) })
  // The imported deal begins and ends at the same moment, so its cycle is left out. Counted as 0
  // days, it would pull the average down to 5.
  expect(computePipelineFigures([imported, closed('won')])).toMatchObject({ avgCycleDays: 10 })
})

it('counts a deal without a rate in no sum and no average', () => {
  const deals = inOneCurrency(
    [closed('won', { value: 300 }), closed('won', { value: 50_000, currency: 'JPY' })],
    ({ value, currency }) => (currency === 'USD' ? value : undefined),
  )
  // Both wins are counted, but the one in yen adds 0 to the sum and is left out of the average,
  // which would otherwise be 150.
  expect(computeAnalyticsSummary(deals)).toMatchObject({
    wonCount: 2,
    wonValue: 300,
    avgWonSize: 300,
  })
  const money = (value: number, currency = 'USD') => `${value} ${currency}`
  expect(deals.map((each) => writeValue(money, each))).toEqual(['300 USD', '50000 JPY'])
})

it('calls an open deal at risk once it is older than 30 days and unlikely', () => {
  const isRisk = (days: number, probability: number) =>
    isAtRiskDeal(deal({ createdAt: ago(days), probability }), now)
  // 30.9 days are cut to 30 and so aren't over the limit, and a probability of exactly 40 is no
  // longer unlikely.
  expect([isRisk(30.9, 39), isRisk(31, 39), isRisk(31, 40)]).toEqual([false, true, false])
})

it('puts a win at 23:30 on 31 March into the workspace’s month, wherever it is looked at', () => {
  const won = closed('won', { createdAt: '2027-03-02T00:00Z', closedAt: '2027-03-31T20:30:00Z' })
  const marchIn = (zone: string) =>
    computeSixMonthTrend([won], { now, zone }).find(({ month }) => month === 'Mar')?.won
  // Half past eleven in Athens, where the clocks stand three hours before UTC; April in Tokyo.
  expect([marchIn('Europe/Athens'), marchIn('Asia/Tokyo')]).toEqual([1, 0])
  const series = computeMonthlySeries([won], clock)
  expect(series).toHaveLength(8)
  // The last row is the running month, April, so March is the one before. Rows go by the month a
  // deal was created in, and this one was created in March too.
  expect(series.at(-2)).toMatchObject({
    month: '2027-03',
    monthLabel: 'Mar 27',
    created: 1,
    won: 1,
  })
})

it('holds in a period what was open in it', () => {
  const [old, recent, open] = [
    closed('won', { createdAt: ago(400), closedAt: ago(100) }),
    closed('won', { createdAt: ago(400), closedAt: ago(10) }),
    deal({ createdAt: ago(400) }),
  ]
  // The period starts 90 days back: the win closed 100 days ago is out, the one closed 10 days ago
  // is in. An open deal stays in, whatever its age.
  expect(filterDealsByPeriod([old, recent, open], '90d', now)).toEqual([recent, open])
})

it('ages a deal since it came into its stage, and not after it was closed', () => {
  const deals = [
    deal({ createdAt: ago(90), stageEnteredAt: ago(20) }),
    // A win stands in the last stage, but was closed from the second one.
    closed('won', {
      stageId: 'C',
      closedStageId: 'B',
      createdAt: ago(300),
      stageEnteredAt: ago(206),
      closedAt: ago(200),
    }),
  ]
  const velocities = computeStageVelocity(deals, stages, [], now.getTime())
  // The open deal counts 20 days since it entered A, not the 90 since it was created. The win
  // counts for B, with the 6 days between entering and closing.
  expect(velocities.map(({ avgDays, isBottleneck }) => [avgDays, isBottleneck])).toEqual([
    [20, true],
    [6, false],
    [0, false],
  ])
  expect(computeComparisonKpis(deals, velocities, now.getTime())).toMatchObject({
    bottleneck: 'A',
    bottleneckDays: 20,
  })
  expect(computeStageWinLoss(deals, stages)).toMatchObject([{ segment: 'B', winRate: 100 }])
  // Without a `stageEnteredAt`, the stage change five days ago sets the start, not the creation
  // fifty days ago.
  const moved = { dealId: 'm', type: 'stage_change', scheduledAt: ago(5) } as Activity
  const known = deal({ id: 'm', createdAt: ago(50) })
  expect(computeStageVelocity([known], stages, [moved], now.getTime())[0]?.avgDays).toBe(5)
})

it('follows deals through the stages', () => {
  // The win keeps the default stage A, yet counts as having passed through all three. So A was
  // entered by 4 deals and left forwards by 3, which is 75%.
  const deals = [...stages.map(({ id }) => deal({ stageId: id })), closed('won')]
  expect(
    computeStageFlow(deals, stages, now.getTime()).map((entry) => [
      entry.totalEntered,
      entry.movedForward,
      entry.conversionRate,
    ]),
  ).toEqual([
    [4, 3, 75],
    [3, 2, 67],
    [2, 1, 50],
  ])
  const lost = [closed('lost', { stageId: 'B' })]
  // A deal lost in B has reached A and B but not C.
  expect(computeConversionFunnel(lost, stages).map((each) => each.count)).toEqual([1, 1, 0])
  expect(computeStageFlow(lost, stages)[1]).toMatchObject({ dropped: 1, dropOffRate: 100 })
})

it('rates the health of stages, with what to do', () => {
  // Both deals stand in the first stage, 40 and 10 days old, which makes the average of 25. The
  // second stage has none.
  const [first, second] = computeStageHealths(
    [40, 10].map((days) => deal({ createdAt: ago(days), probability: days === 40 ? 10 : 50 })),
    stages,
    now,
  )
  // 70, less 5 for the age and 5 for the stale deal, and more for its conversion and for few deals.
  expect(first).toMatchObject({
    healthScore: 75,
    avgDaysInStage: 25,
    recommendations: ['1 stale deal need attention'],
  })
  expect(second).toMatchObject({
    healthScore: 70,
    healthLabel: 'Good',
    recommendations: ['No active deals — pipeline gap detected'],
  })
})

it('counts at the end of a month what was open then', () => {
  const old = { createdAt: '2027-01-10T10:00Z', probability: 20 }
  const late = { closedAt: '2027-04-03T10:00Z', createdAt: old.createdAt, probability: 0 }
  // At the end of March the first three are open. The fourth was already lost by then, and the
  // fifth didn't exist yet.
  const deals = [
    deal(old),
    closed('lost', { ...late, closedProbability: 20, priority: 'high' }),
    // How likely it was before it came from elsewhere, nobody knows.
    closed('lost', late),
    closed('lost', { ...late, closedAt: '2027-03-03T10:00Z', closedProbability: 20 }),
    deal({ createdAt: '2027-04-01T10:00Z' }),
  ]
  const march = computeMonthSnapshot(deals, [], new Date('2027-03-31T23:59:59Z'), 'UTC')
  // The third deal counts as medium but not as at risk: without a `closedProbability` it is taken
  // as 50, not as the 0 it carries now.
  expect([march.atRiskCount, march.byPriority]).toEqual([
    2,
    { urgent: 0, high: 1, medium: 2, low: 0 },
  ])
  // By mid-April the two late deals are lost, which leaves the first one at risk.
  expect(computeMonthSnapshot(deals, [], now, 'UTC').atRiskCount).toBe(1)
})

it('compares months with what they were to bring, not with what their deals say now', () => {
  const won = closed('won', { value: 150, closedAt: '2027-03-10T10:00Z', probability: 100 })
  // 150 won against 200 forecast is a variance of -25%. A month without a stored forecast gets
  // undefined, not 0.
  const months = compareForecasts([won], new Map([['2027-03', 200]]), clock)
  // The running month has missed nothing yet.
  expect(months.at(-1)).toEqual({ key: '2027-03', forecast: 200, actual: 150, variance: -25 })
  expect(months.at(-2)).toMatchObject({ forecast: undefined, variance: undefined })
  const confidence = computeForecastConfidence({
    open: [deal({ value: 150, probability: 60 })],
    wonHistory: [closed('won', { value: 100 })],
    historyMonths: 1,
    horizonMonths: 1,
    expectedTotal: 0,
    winRate: 0.5,
    accuracy: [-20, 20, 0, 5, -21].map((variance) => ({ forecast: 100, variance })),
  })
  // Four of the five variances lie within 20 either way, limits included, which gives 80. An open
  // value of 150 against 100 won in one month gives a coverage of 1.5.
  expect(confidence).toMatchObject({
    pipelineCoverage: 1.5,
    forecastAccuracy: 80,
    confidenceScore: 60,
  })
})

it('explains wins by reason and label', () => {
  const won = (more: Partial<Deal>) => closed('won', more)
  const deals = [won({ outcomeReason: 'Price' }), won({ outcomeReason: 'Team' }), won({})]
  // The win without a reason is left out of the total, or each share would be 33.
  expect(computeReasonBreakdown(deals, 'won').map(({ pct }) => pct)).toEqual([50, 50])
  const labels = computeLabelWinLoss([won({ labels: ['hot', 'x'] }), closed('lost')])
  // A deal with two labels counts once under each, so the rows can add up to more than the number
  // of deals.
  expect(labels.map(({ segment, won: wins }) => [segment, wins])).toEqual([
    ['Hot', 1],
    ['x', 1],
    ['(none)', 0],
  ])
})

it('sets the cost of a year against its wins', () => {
  const source = { id: 's', name: 'Fair', color: '', icon: '', isActive: true, position: 0 }
  const deals = [
    ...Array.from({ length: 3 }, () => closed('won', { sourceId: 's', value: 10_000 })),
    ...Array.from({ length: 7 }, () => deal({ sourceId: 's' })),
    deal({ sourceId: 'deleted' }),
  ]
  const [fair, none] = computeSourceRoi([{ ...source, monthlyCost: 1000 }], deals)
  // The monthly cost is taken for twelve months: 12,000 against 30,000 won is a return of 150%.
  // Spread over ten deals that is 1,200 each, over three wins 4,000.
  expect(fair).toMatchObject({ roi: 150, costPerDeal: 1200, costPerWin: 4000 })
  // A deal whose source is not in the list is still counted, in a row of its own that has no cost
  // and therefore no `roi`.
  expect(none).toMatchObject({ source: { name: 'Unattributed' }, totalDeals: 1 })
  expect(none).not.toHaveProperty('roi')
})

it('adds up a team by its counts, not by its rates', () => {
  const members = ['ann', 'ben'].map((userId) => ({
    userId,
    displayName: userId,
    avatarUrl: null,
    role: 'editor',
  }))
  const deals = [
    closed('won', { ownerId: 'ann' }),
    ...Array.from({ length: 3 }, () => closed('lost', { ownerId: 'ben' })),
    deal({ ownerId: 'ben', value: 100 }),
    deal({ ownerId: 'ben', value: 201, id: 'his' }),
    deal({ value: 999 }),
  ]
  const stats = computeMemberStats(members, deals, [{ dealId: 'his' } as Activity])
  // Ben's average covers his open deals, 301 / 2 = 150.5, without the lost ones. The activity
  // names no user and is credited through the owner of its deal.
  expect(stats[1]).toMatchObject({ avgDealSize: 151, activitiesLogged: 1 })
  // One win of four closed deals is 25%, where the mean of the members' rates, 100 and 0, would be
  // 50. The deal of 999 without an owner belongs to no member and stays out.
  expect(computeTeamTotals(stats)).toMatchObject({ winRate: 25, totalPipeline: 301 })
})
