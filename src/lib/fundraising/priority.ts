/*
 * Scores how much an investor needs attention and proposes the next step. Five parts are computed
 * apart from one another, from the investor's record and activities, then added up and sorted into
 * a band. The proposal doesn't depend on the score: it looks at the follow-up date first and at
 * the stage after that. One now is handed through to each part, so that they all measure from the
 * same moment.
 */
import { clamp } from '#lib/number.ts'
import type { FundraiseActivity, FundraiseInvestor } from './records.ts'

export const warmthPoints: Readonly<Record<string, number>> = { hot: 20, warm: 13, cold: 6 }

/** Most where a conversation is about to be decided; least where the money is there. */
export const stagePoints: Readonly<Record<string, number>> = {
  identified: 4,
  researched: 6,
  outreach_sent: 8,
  first_meeting: 12,
  partner_meeting: 16,
  due_diligence: 18,
  term_sheet: 20,
  committed: 14,
  wired: 5,
}

/**
 * Stands in for a warmth or stage without an entry. The lookup uses ||, so an entry of 0 would
 * turn into 5 as well.
 */
const unknownPoints = 5

export type PriorityBand = 'critical' | 'high' | 'medium' | 'low'
export type ActionIcon = 'mail' | 'clock' | 'file' | 'calendar' | 'phone' | 'check'

export interface InvestorPriority {
  investorId: string
  /** At most 100; not rounded. */
  total: number
  /**
   * The parts reach at most 25, 20, 20, 20 and 15, which makes 100, provided that the thesis fit
   * score is no higher than 100.
   */
  breakdown: {
    thesisFit: number
    warmth: number
    engagement: number
    stageMomentum: number
    urgency: number
  }
  suggestedAction: string
  actionIcon: ActionIcon
  priority: PriorityBand
}

/** In days, with their parts. What lies ahead is negative. */
const ageOf = (day: string, now: Date) => (now.getTime() - Date.parse(day)) / 86_400_000

const ownOf = (id: string, activities: readonly FundraiseActivity[]) =>
  activities.filter(({ investorId }) => investorId === id)

/** From 0 to 20: how much happened lately, and how lately. */
export function computeInvestorEngagement(
  investorId: string,
  activities: readonly FundraiseActivity[],
  now = new Date(),
): number {
  const ages = ownOf(investorId, activities).map(({ date }) => ageOf(date, now))
  // Must come before the minimum, since Math.min of nothing is Infinity.
  if (ages.length === 0) return 0
  const newest = Math.min(...ages)
  // Three points for each activity of the last 14 days, full at four. Ages of 2, 6 and 20 days
  // give 6 for volume and 8 for recency, so 14.
  const volume = Math.min(12, 3 * ages.filter((age) => age <= 14).length)
  const recency = newest <= 3 ? 8 : newest <= 7 ? 5 : newest <= 14 ? 3 : 0
  return Math.min(20, volume + recency)
}

/** From 3 to 15: how soon they should hear from us. */
export function computeFollowUpUrgency(investor: FundraiseInvestor, now = new Date()): number {
  const { nextFollowUpDate, lastContactDate, stage } = investor
  // A follow-up date wins over the last contact, but one five or more days ahead decides nothing
  // and falls through. Counted from the beginning of the day, today and tomorrow give 12, and two
  // to four days ahead give 8. Three days overdue give 13, and from five on it stays at 15.
  if (nextFollowUpDate) {
    const overdue = ageOf(nextFollowUpDate, now)
    if (overdue > 0) return Math.min(15, 10 + overdue)
    if (overdue > -2) return 12
    if (overdue > -5) return 8
  }
  if (lastContactDate) {
    const silence = ageOf(lastContactDate, now)
    if (silence > 14) return 10
    if (silence > 7) return 6
  }
  return ['partner_meeting', 'due_diligence', 'term_sheet'].includes(stage) ? 8 : 3
}

const nextSteps: Readonly<Record<string, [string, ActionIcon]>> = {
  identified: ['Research background & thesis fit', 'file'],
  researched: ['Send personalized intro email', 'mail'],
  first_meeting: ['Schedule partner meeting', 'calendar'],
  partner_meeting: ['Share data room & financial model', 'file'],
  due_diligence: ['Respond to DD questions promptly', 'phone'],
  term_sheet: ['Review terms & negotiate', 'file'],
  committed: ['Send wire instructions', 'check'],
  wired: ['Send welcome & onboarding docs', 'check'],
}

/** What to do next about an investor. */
export function suggestNextAction(
  { id, stage, nextFollowUpDate }: FundraiseInvestor,
  activities: readonly FundraiseActivity[],
  now = new Date(),
): [text: string, icon: ActionIcon] {
  // Without a date, minus infinity fails both tests below, and the stage decides.
  const overdue = nextFollowUpDate ? ageOf(nextFollowUpDate, now) : Number.NEGATIVE_INFINITY
  if (overdue > 0) return [`Follow-up overdue by ${Math.ceil(overdue)}d — send check-in`, 'mail']
  if (overdue > -2) return ['Follow-up due soon — prepare message', 'clock']
  // Has no entry in nextSteps because the advice depends on the history: more than one activity of
  // any type asks for the second follow-up.
  if (stage === 'outreach_sent') {
    const isSecond = ownOf(id, activities).length > 1
    return [isSecond ? 'Send follow-up #2' : 'Follow up on initial outreach', 'mail']
  }
  return nextSteps[stage] ?? ['Review and plan next steps', 'clock']
}

/**
 * Who deserves attention now. A screen gives each investor's own activities, and the beginning of the day, so that
 * nothing due today is overdue.
 */
export function computeInvestorPriority(
  investor: FundraiseInvestor,
  activities: readonly FundraiseActivity[],
  now = new Date(),
): InvestorPriority {
  // A missing fit, or one of 0, counts as 50 and gives 13 of 25. As an example, a fit of 80 (20),
  // warm (13), engagement 14, first_meeting (12) and urgency 3 make 62, which is high.
  const breakdown = {
    thesisFit: Math.round(((investor.thesisFitScore || 50) / 100) * 25),
    warmth: warmthPoints[investor.warmth] || unknownPoints,
    engagement: computeInvestorEngagement(investor.id, activities, now),
    stageMomentum: stagePoints[investor.stage] || unknownPoints,
    urgency: computeFollowUpUrgency(investor, now),
  }
  const total = clamp(
    Object.values(breakdown).reduce((sum, points) => sum + points, 0),
    0,
    100,
  )
  const [suggestedAction, actionIcon] = suggestNextAction(investor, activities, now)
  return {
    investorId: investor.id,
    total,
    breakdown,
    suggestedAction,
    actionIcon,
    priority: total >= 75 ? 'critical' : total >= 55 ? 'high' : total >= 35 ? 'medium' : 'low',
  }
}
