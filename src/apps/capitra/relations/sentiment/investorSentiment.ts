/*
 * Turns an investor and their activities into a score, a temperature, a trend and counts of
 * engagement. signalOf gives each recent activity its points, and sentimentOf adds these to a
 * base, with warmth and silence weighed in. Nothing is stored: the same input and the same `now`
 * give the same result.
 */
import type { Day } from '#lib/day.ts'
import type { FundraiseActivity, FundraiseInvestor } from '#lib/fundraising/records.ts'
import { clamp, sum } from '#lib/number.ts'
import { daysSince } from '../daysSince.ts'

export interface SentimentSignal {
  id: string
  date: Day
  type: 'positive' | 'negative' | 'neutral'
  event: string
  /** Points of the score. */
  impact: number
}

export interface EngagementMetrics {
  emails: number
  meetings: number
  calls: number
  vdrViews: number
  docsReviewed: number
}

/** How an investor is leaning, from what happened with them. */
export interface InvestorSentiment {
  investor: FundraiseInvestor
  temperature: 'hot' | 'warm' | 'neutral' | 'cool'
  /** From 0 to 100. */
  score: number
  trend: 'up' | 'stable' | 'down'
  /** The newest first. */
  signals: SentimentSignal[]
  engagementMetrics: EngagementMetrics
}

/** What a contact says by itself: an answer is worth more than a letter. */
const impacts: Record<string, number> = {
  commitment: 8,
  wire_received: 8,
  term_sheet_received: 8,
  email_received: 5,
  meeting: 5,
  video_call: 5,
  coffee: 5,
  call: 3,
  intro: 2,
  document: 2,
}

/**
 * Types without an entry, such as intro, are not counted as engagement, though they still bring
 * points.
 */
const kinds: Record<string, keyof EngagementMetrics> = {
  email_sent: 'emails',
  email_received: 'emails',
  message: 'emails',
  meeting: 'meetings',
  coffee: 'meetings',
  call: 'calls',
  video_call: 'calls',
  document_viewed: 'vdrViews',
  document: 'docsReviewed',
}

function signalOf({ id, date, type, title, details }: FundraiseActivity): SentimentSignal {
  // A type not listed brings 1 point.
  const own = impacts[type] ?? 1
  const felt = details?.sentiment
  // A bad feeling costs 6 whatever the type. A good one adds 3, which lifts a call from 3 to 6 and
  // so from neutral to positive.
  const impact = felt === 'negative' ? -6 : felt === 'positive' ? own + 3 : own
  return {
    id,
    date,
    event: title,
    impact,
    type: impact < 0 ? 'negative' : impact >= 5 ? 'positive' : 'neutral',
  }
}

const warmths: Record<string, number> = { hot: 15, warm: 5, cold: -10 }

/** Every two weeks of silence cost as much as a good meeting brings. */
const silenceCost = 5 / 14

/** `activities` are the investor's own. Only the last eight weeks count. */
export function sentimentOf(
  investor: FundraiseInvestor,
  activities: readonly FundraiseActivity[],
  now = new Date(),
): InvestorSentiment {
  // Filtering keeps the order, so the signals are newest first only if the activities came that
  // way.
  const signals = activities
    .filter(({ date, type }) => type !== 'note' && daysSince(date, now) < 56)
    .map(signalOf)
  // `from` is included and `until` is not, so day 14 counts in one fortnight only.
  const within = (from: number, until: number) =>
    sum(
      signals
        .filter(({ date }) => daysSince(date, now) >= from && daysSince(date, now) < until)
        .map(({ impact }) => impact),
    )
  // Without a known contact, four weeks are assumed, which costs 10 points.
  const silence = investor.lastContactDate ? daysSince(investor.lastContactDate, now) : 28
  // For a warm investor with 13 points of signals and 14 days of silence: 45 + 5 + 13 - 5 = 58,
  // which is warm.
  const score = Math.round(
    clamp(45 + (warmths[investor.warmth] ?? 0) + within(0, 56) - silence * silenceCost, 0, 100),
  )
  const change = within(0, 14) - within(14, 28)
  const engagementMetrics = { emails: 0, meetings: 0, calls: 0, vdrViews: 0, docsReviewed: 0 }
  // Counts the whole log, not just the eight weeks.
  for (const { type } of activities) {
    const kind = kinds[type]
    if (kind) engagementMetrics[kind]++
  }
  return {
    investor,
    score,
    temperature: score >= 75 ? 'hot' : score >= 55 ? 'warm' : score >= 35 ? 'neutral' : 'cool',
    trend: change > 2 ? 'up' : change < -2 ? 'down' : 'stable',
    signals,
    engagementMetrics,
  }
}

export const totalEngagement = (metrics: EngagementMetrics): number => sum(Object.values(metrics))
