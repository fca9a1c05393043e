/*
 * Scores deals and contacts from 0 to 100 by fixed points. A deal starts in the middle and moves
 * up or down by stage, probability, activity, age, due date and labels; the reasons are kept
 * beside the score, worst first. The warning on a card relies on that order and takes the first
 * one. The score for a contact stands apart and adds up four parts.
 */
import { type Day, dayOf, daysBetween } from '../day.ts'
import { type Activity, byDeal, type Deal, daysFrom, halfUp, type Stage, timeOf } from './deal.ts'

export interface HealthFactor {
  key: string
  label: string
  impact: number
  description: string
}

export interface DealHealth {
  dealId: string
  score: number
  level: 'critical' | 'at_risk' | 'on_track'
  factors: HealthFactor[]
}

/**
 * Compares the times as texts, which holds as long as they share one format. An empty list gives
 * undefined.
 */
export const latestOf = (activities: readonly Activity[]): string | undefined =>
  activities.reduce<string | undefined>(
    (latest, { scheduledAt }) => (latest && latest > scheduledAt ? latest : scheduledAt),
    undefined,
  )

/** How each open deal does, and why. */
export function computeDealHealth(
  deals: readonly Deal[],
  stages: readonly Stage[],
  activities: readonly Activity[],
  rotDays = 14,
  now = new Date(),
): Map<string, DealHealth> {
  const held = byDeal(activities)
  // The place of a stage in this list decides the points for progress, so it must be in order;
  // toSorted leaves the caller's array alone.
  const ordered = stages.toSorted((a, b) => a.order - b.order)
  return new Map(
    deals
      .filter(({ outcome }) => outcome === 'open')
      .map((deal) => [deal.id, healthOf(deal, ordered, held.get(deal.id) ?? [], rotDays, now)]),
  )
}

function healthOf(
  deal: Deal,
  stages: readonly Stage[],
  activities: readonly Activity[],
  rotDays: number,
  now: Date,
): DealHealth {
  const factors: HealthFactor[] = []
  let score = 50
  // Without a key the points count but no reason is listed, so the impacts of the factors need not
  // add up to the score.
  const add = (impact: number, key?: string, label = '', description = '') => {
    score += impact
    if (key) factors.push({ key, label, impact, description })
  }
  const { probability } = deal

  const index = stages.findIndex(({ id }) => id === deal.stageId)
  // An unknown stage earns nothing, and a single stage would divide by zero. The fourth of five
  // stages is at 0.75: about 11 points, and listed as it is past 0.6.
  if (index >= 0 && stages.length > 1) {
    const progress = index / (stages.length - 1)
    const isFar = progress >= 0.6
    const place = `Stage ${index + 1}/${stages.length}`
    add(halfUp(progress * 15), isFar ? 'stage_progress' : undefined, 'Advanced stage', place)
  }

  if (probability >= 70) {
    add(15, 'high_prob', 'High probability', `${probability}% win likelihood`)
  } else if (probability <= 20) {
    add(-10, 'low_prob', 'Low probability', `Only ${probability}% likelihood`)
  }

  const latest = latestOf(activities)
  // With no activity, 999 days leads to the full loss of 20 below, and the empty list costs 5
  // more.
  const quiet = latest ? daysFrom(latest, now.getTime()) : 999
  if (quiet <= 3) {
    add(10, 'recent_activity', 'Recent engagement', `Activity ${quiet}d ago`)
  } else if (quiet > 14) {
    // 20 quiet days cost 9 points; from 28 days on the loss stays at 20.
    const loss = Math.min(20, halfUp((quiet - 14) * 1.5))
    add(
      -loss,
      'stale_activity',
      'Engagement gap',
      latest ? `No activity for ${quiet} days` : 'No activity yet',
    )
  } else if (quiet > 7) {
    add(-5, 'aging_activity', 'Activity aging', `Last activity ${quiet}d ago`)
  }
  if (activities.length >= 5) add(8)
  else if (activities.length === 0) {
    add(-5, 'no_activities', 'No activities logged', 'Deal has zero activities')
  }

  const age = daysFrom(deal.createdAt, now.getTime())
  // Tested first, so beyond 60 days the flat 15 replaces the growing loss, whatever rotDays says.
  if (age > 60) add(-15, 'very_stale', 'Deal stagnating', `${age} days in pipeline`)
  else if (age > rotDays) {
    const loss = Math.min(10, halfUp((age - rotDays) * 0.5))
    add(-loss, 'aging_deal', 'Deal aging', `${age}d old (rot threshold: ${rotDays}d)`)
  }

  if (deal.expectedCloseDate) {
    const left = daysBetween(dayOf(now), deal.expectedCloseDate as Day)
    if (left < 0) {
      add(-Math.min(12, -left), 'overdue', 'Past due date', `${-left} days overdue`)
    } else if (left <= 7 && probability >= 50) {
      add(5, 'closing_soon', 'Closing soon', `${left}d until expected close`)
    }
  }

  if (deal.priority === 'urgent' || deal.priority === 'high') add(3)
  if (deal.labels.includes('hot')) add(8, 'hot_label', 'Hot lead', 'Marked as hot')
  else if (deal.labels.includes('cold')) add(-5, 'cold_label', 'Cold lead', 'Marked as cold')

  // The points can leave the range: everything in a deal's favour adds up to 114.
  const whole = Math.min(100, Math.max(0, halfUp(score)))
  return {
    dealId: deal.id,
    score: whole,
    level: whole < 35 ? 'critical' : whole < 55 ? 'at_risk' : 'on_track',
    factors: factors.sort((a, b) => a.impact - b.impact),
  }
}

/** What a deal's card warns of: the worst, where it is bad. For two weeks, one without any activity is new, not forgotten. */
export function worryOf(
  deal: Pick<Deal, 'createdAt'>,
  { level, factors }: DealHealth,
  now = Date.now(),
): HealthFactor | undefined {
  const isNew = daysFrom(deal.createdAt, now) <= 14
  const isUntouched = factors.some(({ key }) => key === 'no_activities')
  // Relies on healthOf sorting the factors by impact, lowest first.
  return level === 'critical' && !(isNew && isUntouched) ? factors[0] : undefined
}

/** How close somebody is: by deals, activities, how recent they are, and what was won. */
export function scoreContactRelationship(
  deals: readonly Deal[],
  activities: readonly Activity[],
  now = Date.now(),
): { score: number; label: 'Hot' | 'Warm' | 'Cool' | 'Cold' } {
  // Each of the four parts gives at most 25. Two deals, three activities, the latest 5 days ago,
  // and both deals won make 16 + 9 + 20 + 25 = 70, which is Warm.
  let score = Math.min(deals.length * 8, 25) + Math.min(activities.length * 3, 25)
  // Times that cannot be read are dropped, since a single NaN would make the maximum NaN.
  const times = activities.map((each) => Date.parse(timeOf(each))).filter(Number.isFinite)
  if (times.length > 0) {
    const latest = times.reduce((a, b) => Math.max(a, b))
    const days = Math.trunc((now - latest) / 86_400_000)
    score += days <= 3 ? 25 : days <= 7 ? 20 : days <= 14 ? 15 : days <= 30 ? 8 : 2
  }
  const closed = deals.filter(({ outcome }) => outcome !== 'open')
  const won = closed.filter(({ outcome }) => outcome === 'won')
  // With nothing closed yet there is no win share, so having deals at all earns a flat 10.
  if (closed.length > 0) score += halfUp((won.length / closed.length) * 25)
  else if (deals.length > 0) score += 10
  score = Math.min(100, score)
  return {
    score,
    label: score >= 80 ? 'Hot' : score >= 50 ? 'Warm' : score >= 20 ? 'Cool' : 'Cold',
  }
}
