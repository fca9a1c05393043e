/*
 * Pins the reader figures at their boundaries: first the pure helpers for segment, risk and trend
 * with plain numbers, then readerFigures on whole histories. The histories are spread from one
 * blank reader, each changing only the fields that decide a branch. The clock is a constant passed
 * in as an argument, so ages in days stay the same whenever the tests run.
 */
import { expect, it } from 'vitest'
import {
  churnRiskLevel,
  churnRiskScore,
  classifyRfmSegment,
  engagementTrendOf,
  type FullHistory,
  readerFigures,
} from './readerFigures.ts'

// Each figure earns 1 to 5 points. A score of 50 gives 1 + 1 + 3 = 5, still lost, while 60 gives
// one point more and hibernating. The last row has 2 + 3 + 2 = 7 points, but at_risk is decided
// before the total is looked at.
it.each([
  [999, 0, 50, 'lost'],
  [999, 0, 60, 'hibernating'],
  [7, 10, 80, 'champions'],
  [5, 1, 0, 'new'],
  [45, 4, 30, 'at_risk'],
] as const)(
  'calls a reader of %s days, %s mails and score %s %s',
  (days, often, score, segment) => {
    expect(classifyRfmSegment(days, often, score)).toBe(segment)
  },
)

// 14 days give 2 ** 1.5 * 10, about 28, plus the base of 20: 48. In the last row inactivity is
// capped at 100 before the credit of 30 + 30 comes off, which leaves 60, exactly where high
// begins.
it.each([
  [0, 0, 0, 20, 'low'],
  [14, 0, 0, 48, 'medium'],
  [40, 0, 0, 100, 'critical'],
  [40, 6, 100, 60, 'high'],
] as const)(
  'sees a risk after %s silent days, %s reads and score %s',
  (days, reads, score, risk, level) => {
    expect(churnRiskScore(days, reads, score)).toBe(risk)
    expect(churnRiskLevel(risk)).toBe(level)
  },
)

it('tells whether someone reads more or less than before', () => {
  const counts = [
    [3, 0],
    [0, 4],
    [0, 0],
    [7, 10],
    [13, 10],
    [12, 10],
  ] as const
  // Both bounds are inclusive: 7 of 10 is already declining and 13 of 10 already rising. With
  // nothing before, the ratio counts as 2, so no division by zero happens.
  expect(counts.map(([now, before]) => engagementTrendOf(now, before))).toEqual([
    'rising',
    'declining',
    'inactive',
    'declining',
    'rising',
    'stable',
  ])
})

const now = Date.parse('2027-03-01T12:00:00Z')
const ago = (days: number) => new Date(now - days * 86_400_000).toISOString()
const history: FullHistory = {
  id: 'r',
  unsubscribed_at: null,
  bounce_type: null,
  lifecycle_stage: 'new',
  sends: 0,
  opens: 0,
  clicks: 0,
  bounces: 0,
  leaves: 0,
  first_sent_at: null,
  last_sent_at: null,
  last_engaged_at: null,
  frequency: 0,
  recent: 0,
  previous: 0,
  first_half: null,
  second_half: null,
  months: [],
  devices: 0,
}

it('judges nobody by what they never got, or can’t have read yet', () => {
  expect(readerFigures(history, true, now)).toMatchObject({ score: 0, stage: null })
  expect(readerFigures(history, true, now)).not.toHaveProperty('segment')
  const written = { ...history, sends: 1, first_sent_at: ago(1), last_sent_at: ago(1) }
  expect(readerFigures(written, true, now).stage).toBe('new')
  expect(readerFigures(written, true, now)).not.toHaveProperty('grade')
  // One of one mails read makes nobody the best reader.
  const keen = { ...written, opens: 1, clicks: 1, last_engaged_at: ago(0), frequency: 1, recent: 1 }
  expect(readerFigures(keen, true, now)).not.toHaveProperty('segment')
  // Exactly 30 days since the first mail is enough to be judged.
  expect(readerFigures({ ...keen, first_sent_at: ago(30) }, true, now)).toMatchObject({
    grade: 'A',
  })
  const full = { ...keen, first_sent_at: ago(30), bounce_type: 'soft' }
  expect(readerFigures(full, true, now)).not.toHaveProperty('grade')
  expect(readerFigures(written, false, now)).not.toHaveProperty('segment')
  const silent = { ...written, sends: 9, first_sent_at: ago(200) }
  expect(readerFigures(silent, true, now)).toMatchObject({ segment: 'lost', stage: 'at_risk' })
  // A stage outside the built-in ones yields null, so it is left alone, but leaving overrides even
  // that and gives churned.
  expect(readerFigures({ ...silent, lifecycle_stage: 'VIP' }, true, now).stage).toBeNull()
  expect(readerFigures({ ...silent, unsubscribed_at: ago(3) }, true, now).stage).toBe('churned')
})
