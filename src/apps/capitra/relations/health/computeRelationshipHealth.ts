/*
 * Rates one investor relationship from its stage, last contact, warmth and thesis fit. Each input
 * becomes points, a weighted sum of the points gives the overall score, and trend and risk are
 * then read from that score together with the length of the silence. Nothing is stored, so the
 * same investor and the same `now` give the same result.
 */
import type { FundraiseInvestor, StageId } from '#lib/fundraising/records.ts'
import { daysSince } from '../daysSince.ts'

export type HealthTrend = 'rising' | 'stable' | 'declining' | 'critical'
export type RiskLevel = 'low' | 'medium' | 'high' | 'critical'
type Urgency = 'low' | 'medium' | 'high'

/** How well a relationship holds up. All scores go from 0 to 100. */
export interface RelationshipHealth {
  overallScore: number
  /** How far the investor has come. */
  engagementScore: number
  /**
   * Taken from the warmth alone; no reply times go into it.
   */
  responsiveness: number
  /** How well the round fits their thesis. */
  momentum: number
  /**
   * Starts at 100 on the day of contact and loses 4 a day, reaching 0 after 25 days.
   */
  recency: number
  trend: HealthTrend
  riskLevel: RiskLevel
  /** 30 where nobody was ever in touch: a screen says so instead. */
  daysSinceContact: number
  nextAction: string
  nextActionUrgency: Urgency
}

/**
 * The points feed `engagementScore`; the action and its urgency are what the founder is told to do
 * next at that stage.
 */
const steps: Record<StageId, [points: number, action: string, urgency: Urgency]> = {
  identified: [10, 'Research thesis fit & portfolio', 'low'],
  researched: [20, 'Send personalized outreach', 'medium'],
  outreach_sent: [35, 'Follow up if no reply in 5 days', 'low'],
  first_meeting: [55, 'Send materials & schedule partner mtg', 'high'],
  partner_meeting: [70, 'Prepare DD materials proactively', 'high'],
  due_diligence: [80, 'Respond to DD requests within 24h', 'high'],
  term_sheet: [90, 'Review terms with legal counsel', 'high'],
  committed: [95, 'Send wire instructions', 'medium'],
  wired: [100, 'Send thank-you & onboard to updates', 'low'],
}
const warmthPoints: Record<string, number> = { hot: 90, warm: 65, cold: 30 }

type Rated = Pick<FundraiseInvestor, 'stage' | 'lastContactDate' | 'warmth' | 'thesisFitScore'>

export function computeRelationshipHealth(
  { stage, lastContactDate, warmth, thesisFitScore }: Rated,
  now = new Date(),
): RelationshipHealth {
  // The cast only satisfies the type checker. A stage that is not in the table gets the fallback
  // row instead of failing.
  const [engagementScore, nextAction, urgency] = steps[stage as StageId] ?? [
    10,
    'Review relationship',
    'medium' as const,
  ]
  // With 30 days the recency is 0, so an investor without a contact date comes out critical in
  // both trend and risk, whatever the stage or warmth.
  const days = lastContactDate ? daysSince(lastContactDate, now) : 30
  const recency = Math.max(0, 100 - 4 * days)
  const responsiveness = warmthPoints[warmth] ?? 50
  // `||` rather than `??`: a fit of 0 counts as neutral 50, just like a missing one.
  const momentum = thesisFitScore || 50
  // In hundredths, so that a half is a half.
  const overallScore = Math.round(
    (30 * engagementScore + 25 * recency + 25 * responsiveness + 20 * momentum) / 100,
  )
  // For example, a warm investor at first_meeting with a fit of 80 and five days of silence:
  // (30*55 + 25*80 + 25*65 + 20*80) / 100 = 68.75, rounded to 69. That is stable and of medium
  // risk. A sent outreach turns from low to high urgency after more than five days, in line with
  // its action text.
  return {
    overallScore,
    engagementScore,
    responsiveness,
    momentum,
    recency,
    trend: trendOf(overallScore, recency),
    riskLevel: riskOf(overallScore, days),
    daysSinceContact: days,
    nextAction,
    nextActionUrgency: stage === 'outreach_sent' && days > 5 ? 'high' : urgency,
  }
}

/**
 * The order matters: `rising` needs a contact within 10 days, a recency under 20 means more than
 * 20 days, and what lies between 15 and 20 days is declining unless the score is already below 40.
 */
function trendOf(score: number, recency: number): HealthTrend {
  if (score >= 75 && recency >= 60) return 'rising'
  if (score < 40 || recency < 20) return 'critical'
  return recency < 40 ? 'declining' : 'stable'
}

/**
 * Checked from the worst level down, and either a low score or a long silence is enough. A score
 * of 90 after 15 days is still high risk.
 */
function riskOf(score: number, days: number): RiskLevel {
  if (score < 30 || days > 21) return 'critical'
  if (score < 50 || days > 14) return 'high'
  return score < 70 || days > 7 ? 'medium' : 'low'
}
