/*
 * Holds the advice for running a round: whom to approach in which order, what to do in which week,
 * and which terms to negotiate. The tiers are worked out from an investor list on each call, while
 * the milestones and terms are constant text. A milestone's status isn't stored either: it follows
 * from the ticked ids, the start of the round and today, read against the constant list. The
 * functions change nothing that they are given, so a caller can run them again whenever its data
 * moves.
 */
import type { Day } from '#lib/day.ts'
import type { FundraiseInvestor } from './records.ts'

/**
 * One step of the plan, ready to show. Its investors are finished labels and not ids, so a reader
 * of a tier can't get back from them to the records.
 */
export interface SequencingTier {
  tier: number
  label: string
  description: string
  timing: string
  investors: string[]
  rationale: string
}

/** In which order to speak with the investors of a round. Some stand in two tiers, and some in none. */
export function investorSequencingTiers(
  investors: readonly Pick<FundraiseInvestor, 'name' | 'firm' | 'warmth' | 'type'>[],
): SequencingTier[] {
  // Writes "Name (Firm)", or the bare name where the firm is missing or empty. The order of the
  // input is kept, here and in the filters below, so whoever calls decides who comes first in a
  // tier.
  const named = (list: typeof investors) =>
    list.map(({ name, firm }) => (firm ? `${name} (${firm})` : name))
  // Both conditions must hold. A lead that is merely warm falls under the next filter instead, and
  // a hot investor that is neither lead nor follow_on, such as a hot angel, is in no tier.
  const leads = investors.filter(({ warmth, type }) => warmth === 'hot' && type === 'lead')
  // Either condition is enough, so a follow_on belongs here whatever its warmth. A hot one is thus
  // in this list and not among the leads, and a cold one is in this list and in the cold one as
  // well.
  const warm = investors.filter(({ warmth, type }) => warmth === 'warm' || type === 'follow_on')
  const cold = investors.filter(({ warmth }) => warmth === 'cold')
  // The first tier takes the first three of the warm list, and the third takes that whole list
  // again. With five warm investors, three are named for practice and all five as follow-ons. A
  // tier without investors is still returned, with an empty list, so the result has four entries
  // for any input.
  return [
    {
      tier: 0,
      label: 'Practice Round',
      description:
        'Start with friendly investors for pitch refinement. Get honest feedback before approaching top targets.',
      timing: 'Week 1-2',
      investors: named(warm.slice(0, 3)),
      rationale:
        'Refine your pitch narrative and anticipate tough questions before meeting dream investors.',
    },
    {
      tier: 1,
      label: 'Tier 1 — Dream Leads',
      description:
        'Top-tier VCs with highest thesis fit and check size. These are your ideal lead investors.',
      timing: 'Week 2-3',
      investors: named(leads),
      rationale:
        'Approach after pitch is refined. Schedule meetings close together to create parallel processes.',
    },
    {
      tier: 2,
      label: 'Tier 2 — Strong Follow-ons',
      description:
        'Well-known funds that can fill allocation. Approach once you have lead interest.',
      timing: 'Week 3-5',
      investors: named(warm),
      rationale:
        'Use lead investor interest as social proof. These investors often move fast once a lead is secured.',
    },
    {
      tier: 3,
      label: 'Tier 3 — Strategic & Angels',
      description: 'Strategic investors, angels, and remaining targets to fill round.',
      timing: 'Week 5-8',
      investors: named(cold),
      rationale:
        'Engage once round is largely committed. Strategic investors add operational value beyond capital.',
    },
  ]
}

export type MilestoneCategory = 'prep' | 'outreach' | 'diligence' | 'close'

/**
 * A step of the raise. Its week is a place in the plan and no date: steps that share a week become
 * active together, and nothing here converts a week into a day.
 */
export interface FundraiseMilestone {
  /**
   * Ticks refer to this id, so it has to stay unique and unchanged. A renamed id would make a
   * finished step look open again.
   */
  id: string
  week: number
  title: string
  description: string
  category: MilestoneCategory
}

/** What a raise goes through, week by week. */
export const raiseMilestones: readonly FundraiseMilestone[] = [
  {
    id: 'm1',
    week: 1,
    title: 'Finalize Materials',
    description: 'Complete the deck, the financial model and the data room before the first call.',
    category: 'prep',
  },
  {
    id: 'm2',
    week: 1,
    title: 'Build Target List',
    description:
      'List investors who fit your stage and sector. Begin with those whom somebody can introduce.',
    category: 'prep',
  },
  {
    id: 'm3',
    week: 2,
    title: 'Secure Warm Intros',
    description:
      'Ask founders, advisors and investors for introductions, and give each a few lines to pass on.',
    category: 'outreach',
  },
  {
    id: 'm4',
    week: 2,
    title: 'Begin Tier 1 Outreach',
    description:
      'Speak with less important investors first, and with your top targets once the pitch holds.',
    category: 'outreach',
  },
  {
    id: 'm5',
    week: 3,
    title: 'First Meetings Wave',
    description: 'Put first meetings close together, and change the pitch by what you hear.',
    category: 'outreach',
  },
  {
    id: 'm6',
    week: 4,
    title: 'Partner Meetings',
    description: 'Turn good first meetings into meetings with the whole partnership.',
    category: 'diligence',
  },
  {
    id: 'm7',
    week: 5,
    title: 'Create Competitive Tension',
    description:
      'Let everybody know, truthfully, that others are moving, and by when you will decide.',
    category: 'diligence',
  },
  {
    id: 'm8',
    week: 6,
    title: 'Due Diligence Support',
    description: 'Answer within a day, and have references ready who expect the call.',
    category: 'diligence',
  },
  {
    id: 'm9',
    week: 8,
    title: 'Term Sheet Negotiation',
    description: 'Compare term sheets clause by clause, and go through them with counsel.',
    category: 'close',
  },
  {
    id: 'm10',
    week: 10,
    title: 'Sign & Wire',
    description: 'Sign, see the wires arrive, close, and thank everybody.',
    category: 'close',
  },
]

export type MilestoneStatus = 'done' | 'active' | 'upcoming'

/** What somebody ticked is done. Once the round has begun, the first week that isn't is what they are at. */
export function milestoneStatus(
  { id, week }: Pick<FundraiseMilestone, 'id' | 'week'>,
  startDate: Day | undefined,
  today: Day,
  ticked: readonly string[],
): MilestoneStatus {
  // Comes before the look at the dates, so a ticked step is done even if the round has no start
  // date or hasn't begun.
  if (ticked.includes(id)) return 'done'
  // Takes the first open step in list order, which is the earliest week as long as raiseMilestones
  // stays sorted by week. A step inserted out of order would make the wrong week active.
  const next = raiseMilestones.find((one) => !ticked.includes(one.id))
  // Progress follows the ticks and not the time since the start. With m1 ticked, m2 keeps week 1
  // active; with m1 and m2 ticked, next is m3, and both m3 and m4 of week 2 are active. The start
  // day itself counts as begun. Without a start date, whatever isn't ticked is upcoming.
  return startDate && startDate <= today && week === next?.week ? 'active' : 'upcoming'
}

export interface NegotiationTerm {
  term: string
  priority: 'must' | 'important' | 'flexible'
  yourPosition: string
  marketStandard: string
  redLine: string
  negotiationTip: string
}

/**
 * Stands in order of priority, from must through important to flexible. Nothing here sorts it, so
 * a new term has to be put among those of its own priority.
 */
export const negotiationTerms: readonly NegotiationTerm[] = [
  {
    term: 'Liquidation preference',
    priority: 'must',
    yourPosition: '1x, non-participating',
    marketStandard: '1x, non-participating',
    redLine: 'More than 1x, or participating without a cap',
    negotiationTip:
      'It decides who gets what in a modest sale. Give way on the price before you give way here.',
  },
  {
    term: 'Board',
    priority: 'must',
    yourPosition: 'Two founders, one investor',
    marketStandard: 'Two founders, one investor, one independent',
    redLine: 'Investors have the majority',
    negotiationTip: 'Suggest an independent whom both sides trust, and name them early.',
  },
  {
    term: 'Option pool',
    priority: 'important',
    yourPosition: 'What the next 18 months of hiring need',
    marketStandard: '10% to 15% after the round',
    redLine: 'A large pool that comes out of the founders’ shares alone',
    negotiationTip: 'Bring a hiring plan. A pool without a plan is a lower price by another name.',
  },
  {
    term: 'Anti-dilution',
    priority: 'important',
    yourPosition: 'Broad-based weighted average',
    marketStandard: 'Broad-based weighted average',
    redLine: 'Full ratchet',
    negotiationTip:
      'Work out with them what a ratchet would do in one bad round. Few insist after that.',
  },
  {
    term: 'Protective provisions',
    priority: 'important',
    yourPosition: 'The usual list, decided by all preferred holders together',
    marketStandard: 'The usual list',
    redLine: 'A veto over budgets or hiring',
    negotiationTip: 'Ask of each point which loss it prevents. Strike those without an answer.',
  },
  {
    term: 'Founder vesting',
    priority: 'flexible',
    yourPosition: 'Credit for the years that you have worked',
    marketStandard: 'Four years, with credit',
    redLine: 'Everything begins anew',
    negotiationTip: 'Ask for acceleration if the company is sold and you are let go.',
  },
  {
    term: 'Pro-rata rights',
    priority: 'flexible',
    yourPosition: 'For investors above a certain check',
    marketStandard: 'For major investors',
    redLine: 'Rights to more than their share',
    negotiationTip: 'Too many of these leave no room for the next lead.',
  },
]
