/*
 * Builds the brief for a meeting from plain records. buildMeetingBrief first narrows the
 * activities to the investor and sorts them, and both the talking points and the recent activities
 * depend on that order. Stage, warmth, check size and the days since the last contact then decide
 * the rest, with the wording for the stage taken from stagePrep. Neither function changes what it
 * is given.
 */
import {
  Crosshair,
  Flame,
  FolderCheck,
  History,
  type LucideIcon,
  Mountain,
  Network,
  Swords,
  TrendingUp,
  Wallet,
} from 'lucide-react'
import { formatCompactCurrency } from '#lib/fundraising/compactCurrency.ts'
import type { FundraiseActivity, FundraiseInvestor } from '#lib/fundraising/records.ts'
import { daysSince } from '../daysSince.ts'
import { type ExpectedObjection, objectionsFrom, stagePrep } from './stagePrep.ts'

export interface TalkingPoint {
  icon: LucideIcon
  /**
   * Serves as the React key in BriefView, so it must differ between the points of one brief.
   */
  label: string
  content: string
  priority: 'high' | 'medium' | 'low'
}

export interface MeetingBrief {
  investor: FundraiseInvestor
  /**
   * At most five, the newest first.
   */
  recentActivities: FundraiseActivity[]
  talkingPoints: TalkingPoint[]
  objections: readonly ExpectedObjection[]
  recommendedAsk: string
  meetingGoal: string
  /**
   * Text to show, such as “45 min”, and not a number to reckon with.
   */
  prepTime: string
  riskLevel: 'high' | 'medium' | 'low'
  /** 999 where nobody was ever in touch: a screen says so instead. */
  daysSinceContact: number
  nextStage: string
}

/** What to say, from what is known of an investor. Their activities come with the newest first. */
export function buildTalkingPoints(
  investor: FundraiseInvestor,
  activities: readonly Pick<FundraiseActivity, 'type' | 'title'>[],
  currency = 'USD',
): TalkingPoint[] {
  const { stage, warmth, sectorFocus, portfolioCompanies, checkSizeMin, checkSizeMax } = investor
  const compact = (amount: number) => formatCompactCurrency(amount, currency)
  // The first match is the latest meeting only because the activities come newest first; in
  // another order an old title would be quoted.
  const lastMeeting = activities.find(({ type }) => type === 'meeting')
  // A condition that fails leaves false in its place, to be dropped at the end. The order here is
  // the order on the screen, whatever the priority. The last point has no condition, so the list
  // is never empty. A minimum check of 0, or none, leaves out the investment size; a minimum
  // without a maximum ends in a plus sign, and both together give a range.
  const points: (TalkingPoint | false)[] = [
    (stage === 'first_meeting' || stage === 'partner_meeting') && {
      icon: TrendingUp,
      label: 'Traction Update',
      content: 'Lead with latest ARR/growth metrics. Highlight month-over-month acceleration.',
      priority: 'high',
    },
    sectorFocus.length > 0 && {
      icon: Crosshair,
      label: 'Thesis Alignment',
      content: `Connect your value proposition to their focus: ${sectorFocus.slice(0, 3).join(', ')}. Reference relevant portfolio companies.`,
      priority: 'high',
    },
    portfolioCompanies.length > 0 && {
      icon: Network,
      label: 'Portfolio Synergies',
      content: `Mention potential synergies with ${portfolioCompanies.slice(0, 2).join(' and ')}. Prepare specific integration scenarios.`,
      priority: 'medium',
    },
    Boolean(checkSizeMin) && {
      icon: Wallet,
      label: 'Investment Size',
      content: `Their typical range is ${compact(checkSizeMin ?? 0)}${checkSizeMax ? ` - ${compact(checkSizeMax)}` : '+'}. Tailor your ask accordingly.`,
      priority: 'medium',
    },
    warmth === 'cold' && {
      icon: Flame,
      label: 'Re-engagement Strategy',
      content:
        'Lead with a compelling new data point or milestone. Acknowledge the gap since last contact.',
      priority: 'high',
    },
    lastMeeting !== undefined && {
      icon: History,
      label: 'Previous Meeting Context',
      content: `Reference your last interaction: "${lastMeeting.title}". Build on topics discussed.`,
      priority: 'medium',
    },
    stage === 'due_diligence' && {
      icon: FolderCheck,
      label: 'DD Preparedness',
      content: 'Have all requested documents ready. Proactively share materials before asked.',
      priority: 'high',
    },
    stage === 'term_sheet' && {
      icon: Swords,
      label: 'Competitive Positioning',
      content:
        'If you have other term sheets, mention them tactfully. Create urgency without pressure.',
      priority: 'high',
    },
    {
      icon: Mountain,
      label: 'Vision & Moat',
      content:
        'Articulate your unique insight and why the timing is right. Connect market tailwinds to your roadmap.',
      priority: 'low',
    },
  ]
  // The comparison also narrows the type to TalkingPoint, which filter(Boolean) would not do.
  return points.filter((point) => point !== false)
}

/**
 * Stages that are not listed get 15 min where the brief is put together.
 */
const prepTimes: Record<string, string> = { partner_meeting: '45 min', first_meeting: '30 min' }

/**
 * The activities may be in any order and belong to several investors. With a given `now` the
 * result is repeatable; without one the clock at the moment of the call is used.
 */
export function buildMeetingBrief(
  investor: FundraiseInvestor,
  activities: readonly FundraiseActivity[],
  now = new Date(),
  currency = 'USD',
): MeetingBrief {
  // filter returns a new array, so sorting it in place leaves the caller's list untouched. Equal
  // dates give 0 and keep their order.
  const own = activities
    .filter(({ investorId }) => investorId === investor.id)
    .sort((a, b) => (a.date < b.date ? 1 : a.date > b.date ? -1 : 0))
  const { lastContactDate, stage } = investor
  // The 999 for a missing contact date lies above both limits of the risk level, so such an
  // investor counts as high.
  const days = lastContactDate ? daysSince(lastContactDate, now) : 999
  const { ask, goal, next } = stagePrep(stage)
  // The limits of the risk are exclusive: 10 days is still low, 11 is medium, 21 is still medium
  // and 22 is high.
  return {
    investor,
    recentActivities: own.slice(0, 5),
    talkingPoints: buildTalkingPoints(investor, own, currency),
    objections: objectionsFrom(investor),
    recommendedAsk: ask,
    meetingGoal: goal,
    prepTime: prepTimes[stage] ?? '15 min',
    riskLevel: days > 21 ? 'high' : days > 10 ? 'medium' : 'low',
    daysSinceContact: days,
    nextStage: next,
  }
}
