import { engagementScore, type ReaderHistory } from './engagementScore.ts'

/** Everything that someone did with the mails they got. */
export interface FullHistory extends ReaderHistory {
  id: string
  unsubscribed_at: string | null
  /** Why mail to them came back, until some arrives again. */
  bounce_type: string | null
  lifecycle_stage: string
  bounces: number
  leaves: number
  first_sent_at: string | null
  last_sent_at: string | null
  /** Mails of the last 90 days that were opened or clicked. */
  frequency: number
  /** How often they read something in the last 30 days, and in the 30 before. */
  recent: number
  previous: number
  months: string[]
  devices: number
}

export type Segment =
  'champions' | 'loyal' | 'potential' | 'new' | 'at_risk' | 'hibernating' | 'lost'

/** The points for a figure: as many as bounds are reached, from one on. */
const points = (bounds: readonly boolean[]) => 1 + bounds.filter(Boolean).length

/** How someone reads, from how lately, how often and how keenly they do. */
export function classifyRfmSegment(days: number, frequency: number, score: number): Segment {
  const recency = points([60, 30, 14, 7].map((most) => days <= most))
  const often = points([1, 3, 5, 10].map((least) => frequency >= least))
  const keen = points([20, 40, 60, 80].map((least) => score >= least))
  const total = recency + often + keen
  if (total >= 13) return 'champions'
  if (total >= 11) return 'loyal'
  if (total >= 9 && recency >= 3) return 'potential'
  if (recency >= 4 && often <= 2) return 'new'
  if (recency <= 2 && often >= 3) return 'at_risk'
  return total <= 5 ? 'lost' : 'hibernating'
}

/** What speaks against drifting away, in points of the risk. */
const credit = (recent: number, score: number) => Math.min(30, recent * 5) + score * 0.3

/** From 0 to 100: how likely someone drifts away. */
export function churnRiskScore(daysInactive: number, recent: number, score: number): number {
  const inactivity = Math.min(100, (daysInactive / 7) ** 1.5 * 10)
  return Math.min(100, Math.max(0, Math.round(inactivity - credit(recent, score) + 20)))
}

export type RiskLevel = 'critical' | 'high' | 'medium' | 'low'

export const churnRiskLevel = (risk: number): RiskLevel =>
  risk >= 80 ? 'critical' : risk >= 60 ? 'high' : risk >= 35 ? 'medium' : 'low'

/** In how many days the risk turns critical, should they read nothing until then. */
const daysToChurn = (daysInactive: number, recent: number, score: number) =>
  Math.max(0, Math.ceil(7 * ((60 + credit(recent, score)) / 10) ** (2 / 3) - daysInactive))

export function engagementTrendOf(recent: number, previous: number) {
  if (recent === 0) return previous === 0 ? 'inactive' : 'declining'
  const ratio = previous === 0 ? 2 : recent / previous
  return ratio >= 1.3 ? 'rising' : ratio <= 0.7 ? 'declining' : 'stable'
}

const ownStages = ['new', 'active', 'engaged', 'at_risk', 'churned', 'reactivated', '']
const day = 86_400_000

/** Since when somebody was written to, in whole days. */
const daysSince = (first: string, now: number) => Math.floor((now - Date.parse(first)) / day)

/**
 * Whose reading is judged, by grades, risks and segments, in lists of the best and in advice: subscribers whose address
 * works, and who have had time to show how they read. One opened mail of one would make every newcomer a champion, and
 * an unread one of this morning a lost reader.
 */
const isJudged = ({ unsubscribed_at, bounce_type, first_sent_at }: FullHistory, now: number) =>
  !unsubscribed_at && !bounce_type && first_sent_at !== null && daysSince(first_sent_at, now) >= 30

/**
 * What is known of one reader after the daily look at them. Whoever left, or was never written to, has no score, and
 * neither has anybody where opens can't be counted.
 */
export function readerFigures(history: FullHistory, isCounted: boolean, now = Date.now()) {
  const { id, sends, opens, clicks, bounces, leaves, frequency, recent, previous } = history
  const counts = { subscriber_id: id, sends, opens, clicks, bounces, leaves, frequency }
  const seen = {
    last_sent_at: history.last_sent_at,
    last_engaged_at: history.last_engaged_at,
    devices: history.devices,
  }
  const known = { ...counts, ...seen }
  const { unsubscribed_at: left, lifecycle_stage: stage, first_sent_at } = history
  if (!isCounted || !first_sent_at || left) {
    return {
      ...known,
      score: 0,
      open_score: 0,
      click_score: 0,
      recency_score: 0,
      frequency_score: 0,
      stage: left ? 'churned' : null,
    }
  }
  const scored = engagementScore(history, now)
  const { score, days } = scored
  const firstMail = daysSince(first_sent_at, now)
  const silent = days ?? firstMail
  const risk = churnRiskScore(silent, recent, score)
  const scores = {
    ...known,
    score,
    open_score: scored.openScore,
    click_score: scored.clickScore,
    recency_score: scored.recencyScore,
    frequency_score: scored.frequencyScore,
    stage: nextStage(),
  }
  if (!isJudged(history, now)) return scores
  return {
    ...scores,
    grade: scored.grade,
    trend: scored.trend,
    segment: classifyRfmSegment(days ?? 999, frequency, score),
    risk,
    risk_level: churnRiskLevel(risk),
    engagement_trend: engagementTrendOf(recent, previous),
    days_to_churn: daysToChurn(silent, recent, score),
  }

  /** Null leaves it: a stage that somebody named is theirs. */
  function nextStage() {
    if (!ownStages.includes(stage) || (stage === 'reactivated' && recent === 0)) return null
    // One who got the first mail the other day may still read it.
    if (days === null && firstMail < 30) return 'new'
    if (silent >= 90 || days === null) return 'at_risk'
    return score >= 60 && silent <= 30 ? 'engaged' : 'active'
  }
}
