/*
 * Rates how alive a deal is from its mails and activities, in two separate calculations that share
 * no state. One turns the latest open or click into a level of decay with advice to match. The
 * other blends three partial scores, for activity, response and pace, into one score with a label
 * and a trend. Both take the current moment as a parameter, so a caller that passes it gets
 * repeatable results.
 */
import { type Activity, type Deal, daysFrom, halfUp } from './deal.ts'

/** What became of a deal's mails. Figures that can't be counted are missing. */
export interface DealEngagement {
  score: number
  emailsSent: number
  emailsOpened: number | null
  emailsClicked: number | null
  emailsReplied: number | null
  lastOpenAt: string | null
  lastClickAt: string | null
  lastReplyAt: string | null
}

export interface EmailSend {
  id: string
  dealId: string
  toEmail: string
  subject: string
  templateName: string | null
  status: string
  error: string | null
  sentAt: string
  opens: number | null
  clicks: number | null
  replies: number | null
  lastOpenAt: string | null
}

const suggestions = {
  dormant:
    'Re-engage with a personalized email or phone call. Consider a new angle or value proposition.',
  cold: 'Send a follow-up with new information or a compelling case study. Try a different subject line style.',
  cooling: 'Quick check-in email or share relevant content to maintain momentum.',
  active: 'Engagement is healthy — keep the conversation going with next steps.',
}

/** Whether a customer still reads, and what to do where not. */
export function computeEngagementDecay(
  engagement: DealEngagement | undefined,
  sends: readonly Pick<EmailSend, 'sentAt'>[],
  now = Date.now(),
) {
  const { lastOpenAt, lastClickAt } = engagement ?? {}
  // A click counts as reading too, even without a recorded open. The sort compares text, so the
  // timestamps must share one ISO format for the last to be the latest.
  const last = [lastOpenAt, lastClickAt]
    .filter((at) => at != null)
    .sort()
    .at(-1)
  const daysSinceLastOpen = last ? daysFrom(last, now) : undefined
  // Reads the first send alone, so the list must come newest first. An empty list gives undefined.
  const daysSinceLastSend = sends[0] && daysFrom(sends[0].sentAt, now)
  // Limits are exclusive: 14 days is still cold, 3 still active. A customer who never opened
  // anything is dormant.
  const level =
    daysSinceLastOpen === undefined || daysSinceLastOpen > 14
      ? ('dormant' as const)
      : daysSinceLastOpen > 7
        ? ('cold' as const)
        : daysSinceLastOpen > 3
          ? ('cooling' as const)
          : ('active' as const)
  return { level, daysSinceLastOpen, daysSinceLastSend, suggestion: suggestions[level] }
}

/** A deal's pulse: what is done for it, how the customer responds, and how fast it moves. */
export function computeDealEngagementScore(
  deal: Deal,
  activities: readonly Activity[],
  engagement: DealEngagement | undefined,
  sends: readonly EmailSend[],
  now = Date.now(),
) {
  const whole = (from: string, to: number) => Math.trunc((to - Date.parse(from)) / 86_400_000)
  // What is only planned says nothing yet.
  const past = activities
    .filter(({ dealId, scheduledAt }) => dealId === deal.id && Date.parse(scheduledAt) <= now)
    .map(({ scheduledAt }) => whole(scheduledAt, now))
  // With no past activity, 999 brings the recency part below to zero and makes the trend
  // declining.
  const sinceLast = past.length ? Math.min(...past) : 999
  const recent = past.filter((days) => days <= 14).length
  // Last activity 2 days ago and three recent ones: 84 * 0.6 + 45 * 0.4 = 68.4 before rounding.
  const activityScore = halfUp(
    Math.max(0, 100 - sinceLast * 8) * 0.6 + Math.min(recent * 15, 100) * 0.4,
  )

  const opened = sends.filter(({ opens }) => (opens ?? 0) > 0).length
  // A stored score of 0 is kept; the share of opened mails stands in only where there is none. One
  // opened of four gives 25.
  const engagementScore =
    engagement?.score ?? (sends.length ? halfUp((opened / sends.length) * 100) : 0)

  const { probability, expectedCloseDate } = deal
  const age = whole(deal.createdAt, now)
  const toClose = expectedCloseDate
    ? Math.trunc((Date.parse(expectedCloseDate) - now) / 86_400_000)
    : undefined
  const bonus = probability >= 70 ? 20 : probability >= 40 ? 10 : 0
  // A probability of 50 at 20 days gives 50, and the bonus makes it 60. A deal younger than a day
  // gets a flat 50, which avoids dividing by zero.
  const pace = age > 0 ? Math.min(100, (probability / age) * 20) : 50
  const closing = toClose !== undefined && toClose >= 0 && toClose <= 7 ? 15 : 0
  const velocityScore = Math.min(100, halfUp(pace + bonus + closing))

  const score = halfUp(activityScore * 0.35 + engagementScore * 0.35 + velocityScore * 0.3)
  const isFading = sinceLast > 7 || (engagementScore < 30 && sends.length > 3)
  return {
    score,
    label: score >= 70 ? 'Strong' : score >= 40 ? 'Moderate' : 'Weak',
    trend: sinceLast <= 2 && engagementScore >= 50 ? 'rising' : isFading ? 'declining' : 'stable',
    activityScore,
    engagementScore,
    velocityScore,
  }
}
