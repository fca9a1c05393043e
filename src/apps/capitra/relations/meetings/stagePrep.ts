/*
 * Holds fixed advice for each stage of a raise and picks the objections to expect. stagePrep looks
 * up what to ask for, the goal and the name of the next stage. objectionsFrom starts with one of
 * two base lists, chosen by stage, then adds to it for a cold contact and for a large minimum
 * check. buildMeetingBrief joins both results in its brief.
 */
import type { FundraiseInvestor, StageId } from '#lib/fundraising/records.ts'

interface StagePrep {
  ask: string
  goal: string
  /**
   * The next stage as text to show and not as an id, so it can't serve to look up the advice for
   * that stage.
   */
  next: string
}

/**
 * The Record type makes the compiler demand an entry for each StageId, so a new stage can't be
 * forgotten here.
 */
const preparations: Record<StageId, StagePrep> = {
  identified: {
    ask: 'An introduction by somebody whom both of you trust',
    goal: 'Find out whether they invest in companies like yours at this stage',
    next: 'Researched',
  },
  researched: {
    ask: 'Twenty minutes for a first call',
    goal: 'Make them curious with one sentence and one number',
    next: 'Outreach Sent',
  },
  outreach_sent: {
    ask: 'A first meeting this week or next',
    goal: 'Learn who decides, and how long a decision takes',
    next: '1st Meeting',
  },
  first_meeting: {
    ask: 'A meeting with the partners',
    goal: 'Win one person who argues for you when you are not in the room',
    next: 'Partner Meeting',
  },
  partner_meeting: {
    ask: 'A decision to begin due diligence, with a date',
    goal: 'Answer what the partners doubt, and agree on what they still need',
    next: 'Due Diligence',
  },
  due_diligence: {
    ask: 'The open questions as one list, and the day of the term sheet',
    goal: 'Leave no request unanswered for longer than a day',
    next: 'Term Sheet',
  },
  term_sheet: {
    ask: 'The two or three terms that matter most to you',
    goal: 'Agree on the terms, and keep the others interested until it is signed',
    next: 'Committed',
  },
  committed: {
    ask: 'Signed documents, and the day of the wire',
    goal: 'Settle the last conditions and send the wire instructions by a safe way',
    next: 'Wired',
  },
  wired: {
    ask: 'Help with one thing that they are good at',
    goal: 'Agree on how often they hear from you, and on what',
    next: 'Investor',
  },
}

/**
 * Takes any string. An unknown stage gets the advice for identified instead of undefined, so a
 * caller can destructure the result at once.
 */
export const stagePrep = (stage: string): StagePrep =>
  preparations[stage as StageId] ?? preparations.identified

export interface ExpectedObjection {
  /**
   * BriefView uses this text as the key of its list, so two objections of one investor must not
   * share it.
   */
  objection: string
  answer: string
}

const early: ExpectedObjection[] = [
  {
    objection: 'It’s too early for us.',
    answer: 'Ask what they would need to see, write it down, and send it when it is there.',
  },
  {
    objection: 'Why can’t a large company build this?',
    answer: 'Say what it would have to give up for it, and name one that tried.',
  },
]
const late: ExpectedObjection[] = [
  {
    objection: 'The valuation is high for your revenue.',
    answer: 'Show growth and margin beside rounds that closed lately, then the next twelve months.',
  },
  {
    objection: 'Too much depends on a few customers.',
    answer: 'Bring the share of the largest ones over time, and what is signed beside them.',
  },
]

/** What an investor is likely to hold against the company, with the way to answer it. */
export function objectionsFrom({
  stage,
  warmth,
  checkSizeMin = 0,
}: Pick<FundraiseInvestor, 'stage' | 'warmth' | 'checkSizeMin'>): ExpectedObjection[] {
  // For these two stages no objections are prepared, and the empty list makes BriefView leave out
  // the whole panel.
  if (stage === 'committed' || stage === 'wired') return []
  // The other stages that get this far, first_meeting among them, count as early.
  const isLate = ['partner_meeting', 'due_diligence', 'term_sheet'].includes(stage)
  // Spreading an empty array adds nothing, so each condition gives one more entry or none. A cold
  // investor at first_meeting with a minimum check of 5,000,000 gets 2 + 1 + 1 = 4 objections: the
  // limit itself counts, while a minimum left out is taken as 0. The base lists are copied into a
  // new array, so they stay as they are.
  return [
    ...(isLate ? late : early),
    ...(warmth === 'cold'
      ? [
          {
            objection: 'We haven’t heard from you for a while.',
            answer: 'Begin with what has changed since then, in figures.',
          },
        ]
      : []),
    ...(checkSizeMin >= 5_000_000
      ? [
          {
            objection: 'The round is too small for us to lead.',
            answer: 'Say how much room there is, and what a larger round would be used for.',
          },
        ]
      : []),
  ]
}
