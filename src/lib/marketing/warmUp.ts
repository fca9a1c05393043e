import { addDays } from '../day.ts'
import { percent } from './rates.ts'

/** What a young domain may send on each day of its warm-up, from the first on. */
const steps = [
  50, 75, 100, 150, 200, 300, 500, 750, 1000, 1500, 2000, 2500, 3000, 4000, 5000, 6000, 7000, 8000,
  9000, 10000,
]
export const domainWarmupLimits = (day: number): number => steps[day - 1] ?? 10000

export const warmupStrategies = [
  { value: 'linear', label: 'Linear', description: 'Steady daily increase' },
  { value: 'exponential', label: 'Exponential', description: 'Slow start, rapid growth' },
  { value: 'conservative', label: 'Conservative', description: 'Slow ramp with plateaus' },
  { value: 'aggressive', label: 'Aggressive', description: 'Fast ramp for experienced senders' },
] as const

export interface WarmupCurve {
  strategy: string
  total_days: number
  daily_volume_start: number
  daily_volume_target: number
}

/** How many mails a plan lets through on a day, which counts from 0. */
export function computeWarmupVolume(index: number, plan: WarmupCurve): number {
  const {
    strategy,
    total_days: days,
    daily_volume_start: start,
    daily_volume_target: target,
  } = plan
  const progress = Math.min(index / Math.max(days - 1, 1), 1)
  const plateaus = Math.ceil(days / 5)
  const part =
    strategy === 'exponential'
      ? progress ** 2
      : strategy === 'aggressive'
        ? Math.sqrt(progress)
        : strategy === 'conservative'
          ? Math.min(Math.floor(index / 5) / Math.max(plateaus - 1, 1), 1)
          : progress
  return Math.round(start + (target - start) * part)
}

export const buildWarmupSchedule = (plan: WarmupCurve & { start_date: string }) =>
  Array.from({ length: plan.total_days }, (_, index) => ({
    day: index + 1,
    date: addDays(plan.start_date, index),
    volume: computeWarmupVolume(index, plan),
  }))

export interface DomainCounts {
  sent: number
  bounced: number
  complained: number
}

/**
 * From 0 to 100, by how much comes back and is reported, and by the blocklists that name the domain: many receivers
 * take no mail then. Nothing for who sent nothing and stands on none.
 */
export function reputationScore(
  { sent, bounced, complained }: DomainCounts,
  blocklists = 0,
): number | null {
  if (sent === 0 && blocklists === 0) return null
  const complaints = sent ? Math.round((complained / sent) * 10_000) / 100 : 0
  const score = 100 - 10 * percent(bounced, sent) - 200 * complaints - 40 * blocklists
  return Math.min(100, Math.max(0, Math.round(score)))
}

export interface WarmingDomain {
  warmup_status: string
  warmup_started_at: string | null
  warmup_day: number
  warmup_on: string | null
  plan_id: string | null
  daily_send_limit: number | null
}

/**
 * In how many days so many mails go out from a domain that is being warmed up, today's among them: its limit grows from
 * day to day, and ends with the warm-up.
 */
export function daysToSend(
  mails: number,
  { warmup_day, daily_send_limit }: Pick<WarmingDomain, 'warmup_day' | 'daily_send_limit'>,
  plan?: WarmupCurve,
): number {
  const lastDay = plan?.total_days ?? steps.length
  let left = mails - (daily_send_limit ?? mails)
  let days = 1
  for (let day = warmup_day + 1; left > 0; day += 1) {
    days += 1
    if (day > lastDay) break
    left -= plan ? computeWarmupVolume(day - 1, plan) : domainWarmupLimits(day)
  }
  return days
}

/** Where a reputation turns from good to fair, to poor and to critical. */
const lowerBounds = [70, 50, 30]

/** Says that a domain's reputation fell by a whole grade. */
export const reputationDrop = (before: number | null, now: number | null): string | undefined =>
  before !== null && now !== null && lowerBounds.some((bound) => now < bound && before >= bound)
    ? `Its reputation fell from ${before} to ${now} of 100: too many mails come back or are reported as spam.`
    : undefined

export interface WarmupPlan extends WarmupCurve {
  id: string
  status: string
  start_date: string
  bounce_rate_threshold: number
  complaint_rate_threshold: number
  auto_pause_on_threshold: boolean
  day_logs: unknown
}

/** One bad address in fifty mails is no rate yet. */
export const leastToJudge = 3

/** Why a plan should stop, or nothing. */
function overThreshold(plan: WarmupPlan, { sent, bounced, complained }: DomainCounts) {
  const isOver = (count: number, threshold: number) =>
    count >= leastToJudge && (count / sent) * 100 > threshold
  if (isOver(complained, plan.complaint_rate_threshold))
    return `${complained} of ${sent} mails were reported as spam.`
  if (isOver(bounced, plan.bounce_rate_threshold)) return `${bounced} of ${sent} mails came back.`
  return undefined
}

/**
 * Where the warm-up of a domain stands on a day: its plan says how much may be sent, else the usual steps, and what
 * became of its last mails whether it may go on. Called several times on one day, it says the same.
 */
export function warmUpOn(
  today: string,
  domain: WarmingDomain,
  plan: WarmupPlan | null,
  counts: DomainCounts,
  countsOfToday = counts,
) {
  const leads = plan && plan.start_date <= today ? plan : null
  const isNew = leads !== null && domain.plan_id !== leads.id
  if (!isNew && !['warming', 'paused'].includes(domain.warmup_status)) return { domain }
  const pause = { ...domain, warmup_status: 'paused', daily_send_limit: 0 }
  if (leads?.status === 'paused') return { domain: pause }
  // Without its plan, a domain that somebody paused stays so.
  if (!leads && domain.warmup_status === 'paused') return { domain }

  const reason = !isNew && leads?.auto_pause_on_threshold && overThreshold(leads, counts)
  if (leads && reason) {
    return {
      domain: pause,
      plan: { id: leads.id, status: 'paused' },
      trouble: `${reason} Its warm-up is paused, and campaigns wait. Look at the list, then let it go on.`,
    }
  }
  const isSameDay = domain.warmup_on !== null && domain.warmup_on >= today
  const day = isNew ? 1 : isSameDay ? domain.warmup_day : domain.warmup_day + 1
  const isOver = day > (leads?.total_days ?? steps.length)
  const logs = Array.isArray(leads?.day_logs) ? leads.day_logs : []
  // A plan that ends low leads to the usual steps: from twenty mails a day to any number is what warming up prevents.
  const next = leads && isOver ? steps.findIndex((step) => step > leads.daily_volume_target) : -1
  if (leads && next >= 0) {
    return {
      domain: {
        ...domain,
        warmup_status: 'warming',
        warmup_day: next + 1,
        warmup_on: today,
        plan_id: null,
        daily_send_limit: domainWarmupLimits(next + 1),
      },
      plan: { id: leads.id, status: 'completed', day_logs: logs },
    }
  }
  const limit = leads ? computeWarmupVolume(day - 1, leads) : domainWarmupLimits(day)
  return {
    domain: {
      ...domain,
      warmup_status: isOver ? 'completed' : 'warming',
      warmup_started_at: isNew ? `${today}T00:00:00Z` : domain.warmup_started_at,
      warmup_day: day,
      warmup_on: today,
      plan_id: leads?.id ?? null,
      daily_send_limit: isOver ? null : limit,
    },
    plan: leads && {
      id: leads.id,
      status: isOver ? 'completed' : 'active',
      day_logs: isOver
        ? logs
        : [
            ...logs.filter((log) => log?.date !== today),
            { day, date: today, limit, ...countsOfToday },
          ],
    },
  }
}
