/*
 * Works out when an investor should hear from the founder again, how pressing that is and what to
 * write. The stage drives it all: it picks the days of silence allowed and the playbook step with
 * its letter. `computeFollowUpDecay` measures the silence against that window and has
 * `followUpMessage` fill the letter from the investor and a set of `LetterFacts`. A caller with a
 * round at hand gets those facts from `factsOf`; without them the usual ones apply.
 */
import { addDays, type Day, daysBetween, writeDay } from '#lib/day.ts'
import { clamp } from '#lib/number.ts'
import type { FundraiseActivity, FundraiseInvestor, FundraiseRound } from './records.ts'

/** How many days of silence each stage bears. */
export const followUpCadenceDays: Readonly<Record<string, number>> = {
  identified: 14,
  researched: 10,
  outreach_sent: 5,
  first_meeting: 3,
  partner_meeting: 4,
  due_diligence: 7,
  term_sheet: 2,
  committed: 7,
  wired: 30,
}

/**
 * For a stage missing from the table. `nextContactDay` and `computeFollowUpDecay` both fall back
 * on it, so the due day and the urgency rest on the same window.
 */
const usualWindow = 7

/** The day on which somebody should hear next: the agreed one, else when their stage's silence runs out. */
export const nextContactDay = (investor: FundraiseInvestor): Day =>
  investor.nextFollowUpDate ??
  addDays(
    investor.lastContactDate ?? investor.createdAt.slice(0, 10),
    followUpCadenceDays[investor.stage] ?? usualWindow,
  )

/**
 * Placeholders here have single braces, which `fillLetter` in letters.ts doesn't recognise;
 * `followUpMessage` is what fills them.
 */
interface Play {
  action: string
  /**
   * A placeholder has to match a key of `values` in `followUpMessage`, or it stays in the letter
   * with its braces.
   */
  message: string
}

/** The next step of each stage, with the letter begun. */
export const followUpPlaybook: Readonly<Record<string, Play>> = {
  identified: {
    action: 'Find a warm introduction',
    message:
      'Hi {name},\n\nI have been following how {firm} backs companies in {sector}, and what you built with {portfolio_co}. We recently {recent_milestone}.\n\nMay I show you what we are working on?',
  },
  researched: {
    action: 'Send a personal first letter',
    message:
      'Hi {name},\n\nYour work with {portfolio_co} made me write to you. We are raising a round in {sector} and recently {recent_milestone}.\n\nWould twenty minutes this week suit you?',
  },
  outreach_sent: {
    action: 'Follow up with news',
    message:
      'Hi {name},\n\nA short addition to my last letter: we {recent_milestone}.\n\nIs this something {firm} would like to look at?',
  },
  first_meeting: {
    action: 'Thank them and suggest the next meeting',
    message:
      'Hi {name},\n\nThank you for your time. As discussed, we plan to close within {weeks} weeks.\n\nWhen could we meet your partners?',
  },
  partner_meeting: {
    action: 'Answer open questions and offer the data room',
    message:
      'Hi {name},\n\nThank you for bringing your partners together. The data room is ready for {firm}, with {dd_items}.\n\nWhat else would help you decide?',
  },
  due_diligence: {
    action: 'Ask what is still missing',
    message:
      'Hi {name},\n\nWe have prepared {dd_items}.\n\nIs anything still missing on your side? We would like to finish by {date}.',
  },
  term_sheet: {
    action: 'Settle the open terms',
    message:
      'Hi {name},\n\nThank you for the term sheet. We would like to talk about {terms_summary}.\n\nCould we settle these by {date}?',
  },
  committed: {
    action: 'Send the documents and the wire details',
    message:
      'Hi {name},\n\nWe are glad to have {firm} with us. The closing documents follow; we aim to close by {date}.',
  },
  wired: {
    action: 'Keep them informed',
    message:
      'Hi {name},\n\nA short update: we {recent_milestone}.\n\nI will write again next month. If there is somebody whom we should meet, please tell me.',
  },
}

/** What letters say where nobody said it otherwise. */
export interface LetterFacts {
  /**
   * Follows "we" or "recently" in the letters, so it has to begin with a verb in the past tense,
   * as in "crossed $5M ARR".
   */
  milestone: string
  /**
   * Text, not a number, because it may be a range such as "4-6" or a gap in brackets.
   */
  weeks: string
  /**
   * Has to read well after both "with" and "We have prepared".
   */
  ddItems: string
  terms: string
  /**
   * Follows "by", as in "by end of this month".
   */
  date: string
}

/**
 * Used whole where a caller passes no facts. `factsOf` overrides every entry except `terms`, which
 * is the one that reaches a round's letters.
 */
const usualFacts: LetterFacts = {
  milestone: 'crossed $5M ARR and signed 3 new enterprise customers',
  weeks: '4-6',
  ddItems: 'customer reference list, security audit results, and technical architecture overview',
  terms: 'pre-money valuation, pro-rata rights, and board composition',
  date: 'end of this month',
}

/** What a round says for its letters: a gap to fill in where it said nothing. */
export function factsOf(
  { details, targetCloseDate }: Pick<FundraiseRound, 'details' | 'targetCloseDate'>,
  now: Date,
): LetterFacts {
  // The -1 makes a missing close date act like one that has passed: both leave gaps, in the
  // lowercase bracket form that `letterProblem` finds. A close date of today gives 0 and still
  // counts. With 10 days left the letter says 2 weeks, with 15 it says 3.
  const left = targetCloseDate ? daysBetween(now.toISOString().slice(0, 10), targetCloseDate) : -1
  return {
    ...usualFacts,
    milestone: details.milestone || '[your newest milestone]',
    ddItems: '[what you have prepared]',
    // As in "within 2 weeks", which holds for fewer days, too.
    weeks: left >= 0 ? String(Math.max(2, Math.ceil(left / 7))) : '[how many]',
    date: targetCloseDate && left >= 0 ? writeDay(targetCloseDate) : '[the day]',
  }
}

/** The letter of a stage. Of a placeholder that stands there twice, the first is filled. */
export function followUpMessage(
  { stage, name, firm, sectorFocus, portfolioCompanies }: FundraiseInvestor,
  facts = usualFacts,
): string {
  // Only the first name is used: "Zoe Day" becomes "Zoe". The `||` lets an empty firm, sector or
  // company take the fallback as well, which `??` would not.
  const values = {
    name: name.split(' ')[0] ?? '',
    firm: firm || 'your firm',
    sector: sectorFocus[0] || 'tech',
    portfolio_co: portfolioCompanies[0] || 'portfolio companies',
    recent_milestone: facts.milestone,
    weeks: facts.weeks,
    dd_items: facts.ddItems,
    terms_summary: facts.terms,
    date: facts.date,
  }
  // With a function, since "$&" in a name would mean something in a text.
  return Object.entries(values).reduce(
    (text, [key, value]) => text.replace(`{${key}}`, () => value),
    followUpPlaybook[stage]?.message ?? '',
  )
}

export interface FollowUpDecay {
  investor: FundraiseInvestor
  /**
   * Critical begins once the silence exceeds twice the window. With a window of 7 days, up to 4
   * days are low, 5 to 7 medium, 8 to 14 high and 15 or more critical.
   */
  urgency: 'critical' | 'high' | 'medium' | 'low'
  daysSinceContact: number
  /**
   * A phrase for display. One to three days over still read "Today"; from the fourth on the days
   * are counted out.
   */
  optimalWindow: string
  /**
   * Empty, like the message, for a stage that the playbook lacks.
   */
  suggestedAction: string
  suggestedMessage: string
  /** From 0 to 100: how far the relationship has cooled. */
  decayRate: number
  /**
   * Has its own threshold, apart from urgency: with a window of 3 days, 4 days over is already
   * critical, yet the talk of going cold starts at 6.
   */
  reason: string
  /**
   * Counts this investor's entries among those passed in, whatever their type or date.
   */
  activityCount: number
}

/**
 * Stages in which silence weighs more: each adds 10 points to the decay.
 */
const lateStages = ['term_sheet', 'partner_meeting', 'due_diligence']

/** How far the silence has run into what the stage bears, and the letter that ends it. */
export function computeFollowUpDecay(
  investor: FundraiseInvestor,
  activities: readonly FundraiseActivity[],
  now = new Date(),
  facts = usualFacts,
): FollowUpDecay {
  const { stage, warmth, lastContactDate, createdAt } = investor
  // An investor never contacted is measured from the day the record was made. An agreed
  // `nextFollowUpDate` plays no part here, unlike in `nextContactDay`.
  const since = Date.parse(lastContactDate ?? createdAt)
  // Full spans of 24 hours. A plain date is parsed as midnight UTC, so 8 February counts as 2 days
  // from the first moment of 10 February in UTC.
  const days = Math.floor((now.getTime() - since) / 86_400_000)
  const window = followUpCadenceDays[stage] ?? usualWindow
  // Zero on the last day of the window, which is not overdue yet; negative before that.
  const over = days - window
  // Points on top of the silence, which alone gives 60 when the window is just used up. A hot
  // investor in due diligence after 7 days gets 60 + 15 + 10 = 85. Since the silence is capped at
  // 100 before the shares are added, a cold investor outside the late stages never passes 90.
  const warmthShare = warmth === 'hot' ? 15 : warmth === 'cold' ? -10 : 0
  const stageShare = lateStages.includes(stage) ? 10 : 0
  // Stays true once the window has passed, so the choices below must test `over` first.
  const isNear = days > 0.7 * window
  // Read only where `over` is 0 or less, so it is never negative there.
  const left = window - days
  return {
    investor,
    urgency: over > window ? 'critical' : over > 0 ? 'high' : isNear ? 'medium' : 'low',
    daysSinceContact: days,
    optimalWindow:
      over > 3
        ? `${over} days overdue!`
        : over > 0
          ? 'Today'
          : left <= 1
            ? 'Tomorrow'
            : `Within ${left} days`,
    suggestedAction: followUpPlaybook[stage]?.action ?? '',
    suggestedMessage: followUpMessage(investor, facts),
    decayRate: clamp(clamp((days / window) * 60, 0, 100) + warmthShare + stageShare, 0, 100),
    reason:
      over > 5
        ? `${over} days overdue — risk of going cold`
        : over > 0
          ? `${over} days past optimal follow-up window`
          : isNear
            ? 'Approaching follow-up window'
            : 'On track — follow up coming soon',
    activityCount: activities.filter(({ investorId }) => investorId === investor.id).length,
  }
}
