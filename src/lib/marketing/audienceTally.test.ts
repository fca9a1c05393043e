/*
 * Runs four readers through the tally and compares its figures with fixed ones. After each reader
 * the tally is put away as JSON and begun again, so nothing it keeps may depend on living in
 * memory. The clock is fixed, which keeps ages and months the same on every run.
 */
import { expect, it } from 'vitest'
import { audienceTally, type SeenReader } from './audienceTally.ts'
import { readerFigures } from './readerFigures.ts'

const now = Date.parse('2027-03-10T12:00:00Z')
const ago = (days: number) => new Date(now - days * 86_400_000).toISOString()
const reader = (values: Partial<SeenReader>): SeenReader => ({
  id: 'r',
  joined: '2027-01',
  gone: null,
  age: 60,
  tags: [],
  unsubscribed_at: null,
  bounce_type: null,
  lifecycle_stage: 'active',
  sends: 4,
  opens: 0,
  clicks: 0,
  bounces: 0,
  leaves: 0,
  first_sent_at: ago(50),
  last_sent_at: ago(1),
  last_engaged_at: null,
  frequency: 0,
  recent: 0,
  previous: 0,
  first_half: 0,
  second_half: 0,
  months: [],
  devices: 0,
  ...values,
})

it('counts a list from its readers, each once', () => {
  let tally = audienceTally(now)
  const keen = { opens: 4, clicks: 4, last_engaged_at: ago(8), frequency: 4, recent: 4, devices: 2 }
  for (const each of [
    reader({ ...keen, tags: ['vip', 'news'], months: ['2027-02', '2027-03'] }),
    reader({ tags: ['news'], age: 20 }),
    reader({ joined: '2026-09', gone: '2027-03', unsubscribed_at: ago(2), leaves: 1 }),
    reader({ sends: 0, first_sent_at: null, last_sent_at: null, joined: '2027-03', age: 0 }),
  ]) {
    tally.count(each, readerFigures(each, true, now))
    // Other work comes in between.
    tally = audienceTally(now, JSON.parse(JSON.stringify(tally.putAway())))
  }
  const { stages, months, segments, grades, cohorts, tags, mails } = tally.result('2027-03-10')
  expect(stages).toEqual([
    { stage: 'engaged', count: 1, engagement: 95, age: 60, left: 0 },
    { stage: 'at_risk', count: 1, engagement: 0, age: 20, left: 0 },
    { stage: 'churned', count: 1, engagement: 0, age: 60, left: 1 },
    { stage: 'active', count: 1, engagement: 0, age: 0, left: 0 },
  ])
  // Totals add up everybody who joined so far: one in 2026-09, two in 2027-01 and one in 2027-03
  // make 1, 3 and 4. Whoever left still counts in them.
  expect(months.map(({ month, total, left }) => `${month} ${total} ${left}`)).toEqual([
    '2026-10 1 0',
    '2026-11 1 0',
    '2026-12 1 0',
    '2027-01 3 0',
    '2027-02 3 0',
    '2027-03 4 1',
  ])
  // Only two readers get a grade. The one who never read anything counts as 365 days.
  expect(segments.map(({ segment, recency }) => [segment, recency])).toEqual([
    ['loyal', 8],
    ['lost', 365],
  ])
  // Scores 95 and 0 average 47.5, rounded to 48. With two readers the median is the upper one, as
  // more than half must be passed.
  expect(grades).toMatchObject({
    readers: 2,
    average: 48,
    median: 95,
    silent: 1,
    several_devices: 1,
    recency: [0, 1, 0, 0, 1],
    frequency: [1, 0, 1, 0, 0],
  })
  expect(cohorts[1]).toEqual({
    month: '2027-01',
    members: 2,
    active: { '2027-02': 1, '2027-03': 1 },
  })
  // Equal counts keep the order in which the tags were first seen.
  expect(tags.map(({ tag, readers, opens }) => [tag, readers, opens])).toEqual([
    ['news', 2, 4],
    [null, 2, 0],
    ['vip', 1, 4],
  ])
  // Three readers with 4 sends each make 12, though the first has two tags.
  expect(mails).toMatchObject({ readers: 4, sends: 12, opens: 4 })
})
