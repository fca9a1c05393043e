/*
 * Checks the warm-up of sending domains: the volume curves, the forecast of sending days, the
 * reputation score and the daily step from one state to the next. Dates are plain strings handed
 * in, so no clock is involved. The day-by-day test feeds each result of warmUpOn into the next
 * call, since the function keeps no state itself.
 */
import { expect, it } from 'vitest'
import {
  buildWarmupSchedule,
  computeWarmupVolume,
  daysToSend,
  domainWarmupLimits,
  reputationDrop,
  reputationScore,
  type WarmingDomain,
  type WarmupPlan,
  warmUpOn,
} from './warmUp.ts'

const curve = { total_days: 30, daily_volume_start: 50, daily_volume_target: 5000 }

// Days are named from 1 here but counted from 0 by the function. Conservative grows only with each
// fifth index: day 6 is index 5, one of five rises, so 50 + 4950 / 5 = 1040.
it.each([
  ['linear', [50, 221, 903, 2440, 3464, 5000]],
  ['exponential', [50, 56, 197, 1204, 2404, 5000]],
  ['conservative', [50, 50, 1040, 2030, 4010, 5000]],
  ['aggressive', [50, 969, 2105, 3489, 4161, 5000]],
])('lets a %s plan grow', (strategy, volumes) => {
  expect(
    [1, 2, 6, 15, 21, 30].map((day) => computeWarmupVolume(day - 1, { ...curve, strategy })),
  ).toEqual(volumes)
})

/**
 * Three linear days give 500, 600 and 700, short enough to run past the end of the plan.
 */
const plan: WarmupPlan = {
  ...curve,
  id: 'p',
  strategy: 'linear',
  status: 'active',
  start_date: '2027-02-27',
  total_days: 3,
  daily_volume_start: 500,
  daily_volume_target: 700,
  bounce_rate_threshold: 5,
  complaint_rate_threshold: 0.1,
  auto_pause_on_threshold: true,
  day_logs: [],
}
const fresh: WarmingDomain = {
  warmup_status: 'not_started',
  warmup_started_at: null,
  warmup_day: 0,
  warmup_on: null,
  plan_id: null,
  daily_send_limit: null,
}
it('knows in how many days a large campaign goes out, as its limit grows', () => {
  const first = { warmup_day: 1, daily_send_limit: 50 }
  // The limits of the first 12 days add up to 9125, so 10,000 mails need a 13th. A million
  // outlasts the 20 steps, and the rest goes out on day 21, when no limit holds any more.
  expect([50, 51, 10_000, 1_000_000].map((mails) => daysToSend(mails, first))).toEqual([
    1, 2, 13, 21,
  ])
  expect(daysToSend(1200, { warmup_day: 1, daily_send_limit: 500 }, plan)).toBe(3)
  // No limit means that everything goes out today.
  expect(daysToSend(1200, { warmup_day: 0, daily_send_limit: null })).toBe(1)
})

it('tells of a reputation that falls by a grade, and not of each point', () => {
  // Only crossing 70, 50 or 30 downwards counts: 72 to 69 does, while the longer fall from 95 to
  // 71 doesn't. Without an earlier score there is nothing to compare.
  const falls = [
    [95, 71],
    [72, 69],
    [69, 51],
    [80, 20],
    [null, 20],
    [20, 80],
  ] as const
  expect(falls.map(([before, now]) => Boolean(reputationDrop(before, now)))).toEqual([
    false,
    true,
    false,
    true,
    false,
    false,
  ])
})

/**
 * Two bounces stay below the least count of three, so these numbers never pause a plan.
 */
const fine = { sent: 100, bounced: 2, complained: 0 }

it('follows a plan day by day, however often it is asked, and the usual steps from its end', () => {
  expect(buildWarmupSchedule(plan).map(({ date, volume }) => [date, volume])).toEqual([
    ['2027-02-27', 500],
    ['2027-02-28', 600],
    ['2027-03-01', 700],
  ])
  // Before its start date a plan doesn't lead yet, and the very same domain object comes back.
  expect(warmUpOn('2027-02-26', fresh, plan, fine).domain).toBe(fresh)
  let domain = fresh
  let logs: unknown = []
  // The first date is asked twice on purpose: the day must not advance, and its log entry is
  // replaced, which keeps the logs at three. On the last date day 4 exceeds the plan, and the
  // first usual step above 700 is 750, the eighth.
  const limits = ['2027-02-27', '2027-02-27', '2027-02-28', '2027-03-01', '2027-03-02'].map(
    (today) => {
      const next = warmUpOn(today, domain, { ...plan, day_logs: logs }, fine)
      domain = next.domain
      logs = next.plan?.day_logs
      return domain.daily_send_limit
    },
  )
  // The plan is over, and 700 a day are no warm domain yet.
  expect(limits).toEqual([500, 500, 600, 700, 750])
  expect(domain).toMatchObject({ warmup_status: 'warming', warmup_day: 8, plan_id: null })
  expect(logs).toHaveLength(3)
})

it('stops a plan over its threshold, from the third bad mail on', () => {
  // The domain already carries the plan's id. With another id the plan would count as new, and its
  // thresholds wouldn't be looked at on that day.
  const running = {
    ...fresh,
    warmup_status: 'warming',
    warmup_day: 1,
    warmup_on: '2027-02-27',
    plan_id: 'p',
  }
  const on = (counts: typeof fine) => warmUpOn('2027-02-28', running, plan, counts)
  // One complaint in 20 is 5 percent, far above 0.1, but a single one is too few to judge.
  expect(on({ sent: 20, bounced: 2, complained: 1 }).domain.warmup_status).toBe('warming')
  expect(on({ sent: 20, bounced: 3, complained: 0 })).toMatchObject({
    domain: { warmup_status: 'paused', daily_send_limit: 0 },
    plan: { status: 'paused' },
    trouble: expect.stringContaining('3 of 20'),
  })
})

it('takes the usual steps without a plan', () => {
  // Beyond the twentieth day the limit stays at 10000.
  expect([1, 9, 20, 21].map(domainWarmupLimits)).toEqual([50, 1000, 10000, 10000])
  const started = {
    ...fresh,
    warmup_status: 'warming',
    warmup_day: 1,
    warmup_on: '2027-02-27',
    daily_send_limit: 50,
  }
  expect(warmUpOn('2027-02-28', started, null, fine).domain).toMatchObject({
    warmup_day: 2,
    daily_send_limit: 75,
  })
})

it('judges a domain by what comes back, once it sent something', () => {
  // 3 percent bounces cost 30 points and 0.1 percent complaints 20, so 50 remain. One blocklist
  // costs 40, as the last case shows.
  expect(reputationScore({ sent: 1000, bounced: 30, complained: 1 })).toBe(50)
  expect(reputationScore({ sent: 10, bounced: 1, complained: 0 })).toBe(0)
  expect(reputationScore({ sent: 0, bounced: 0, complained: 0 })).toBeNull()
  expect(reputationScore({ sent: 1000, bounced: 0, complained: 0 }, 1)).toBe(60)
})
