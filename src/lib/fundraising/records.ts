import type { Day } from '#lib/day.ts'

/** The stages of an investor, in order. The colour is for bars and dots. */
export const fundraiseStages = [
  { id: 'identified', label: 'Identified', color: '#64748b' },
  { id: 'researched', label: 'Researched', color: '#38bdf8' },
  { id: 'outreach_sent', label: 'Outreach Sent', color: '#8b5cf6' },
  { id: 'first_meeting', label: '1st Meeting', color: '#f59e0b' },
  { id: 'partner_meeting', label: 'Partner Meeting', color: '#f97316' },
  { id: 'due_diligence', label: 'Due Diligence', color: '#06b6d4' },
  { id: 'term_sheet', label: 'Term Sheet', color: '#ec4899' },
  { id: 'committed', label: 'Committed', color: '#10b981' },
  { id: 'wired', label: 'Wired', color: '#059669' },
] as const

export type StageId = (typeof fundraiseStages)[number]['id']
export type Warmth = 'hot' | 'warm' | 'cold'

export const investorTypes = {
  lead: 'Lead Investor',
  strategic: 'Strategic',
  growth: 'Growth Fund',
  cvc: 'Corporate VC',
  follow_on: 'Follow-on',
  family_office: 'Family Office',
  micro_vc: 'Micro VC',
  angel: 'Angel',
} as const

export type InvestorType = keyof typeof investorTypes

/** From 0 to 8; -1 for what is no stage. */
export const stageIndex = (stage: string): number =>
  fundraiseStages.findIndex(({ id }) => id === stage)

export const stageLabel = (stage: string): string =>
  fundraiseStages.find(({ id }) => id === stage)?.label ?? stage

export const investorTypeLabel = (type: string): string =>
  investorTypes[type as InvestorType] ?? type

/** A round of financing. Amounts are whole units of its currency. */
export interface FundraiseRound {
  id: string
  name: string
  type: string
  status: string
  targetAmount: number
  /** What arrived: the sum of its investors, or what was entered for a round that lists none. */
  raisedAmount: number
  committedAmount: number
  preMoneyValuation?: number
  postMoneyValuation?: number
  minCheckSize?: number
  maxCheckSize?: number
  startDate?: Day
  targetCloseDate?: Day
  closedDate?: Day
  currency: string
  notes: string
  /** What letters and scores say of the company. */
  details: CompanyFacts
  createdAt: Day
}

export interface CompanyFacts {
  company?: string
  tagline?: string
  sectors?: readonly string[]
  /** "crossed €2M ARR", as letters put it. */
  milestone?: string
  /** Recurring revenue of a year, in the round's currency. */
  arr?: number
  cash?: number
  /** What a month costs. */
  burn?: number
  [key: string]: unknown
}

/** An investor of one round, or a person there. */
export interface FundraiseInvestor {
  id: string
  roundId?: string
  name: string
  firm?: string
  title?: string
  email?: string
  phone?: string
  type: string
  stage: string
  warmth: string
  thesisFitScore?: number
  checkSizeMin?: number
  checkSizeMax?: number
  /** What counts of it: all that arrived, and nothing else from whoever said no. */
  committedAmount?: number
  /** As somebody typed or logged it last. */
  typedCommitment?: number
  /** What was promised before the first commitment was logged. */
  firstCommitment?: number
  /** All that arrived: what was entered with them, and each wire that was logged. */
  wiredAmount?: number
  /** What of it was entered, and not logged as a wire. */
  typedWires?: number
  sectorFocus: readonly string[]
  stageFocus?: readonly string[]
  portfolioCompanies: readonly string[]
  introSource?: string
  lastContactDate?: Day
  nextFollowUpDate?: Day
  tags: readonly string[]
  notes?: string
  ownerId?: string
  /** When each stage up to the present one was reached. */
  reached?: Readonly<Partial<Record<StageId, Day>>>
  /** Since when they are out of the round, and why. */
  passedOn?: Day
  passReason?: string
  details?: Readonly<Record<string, unknown>>
  createdAt: Day
}

/** Something that happened in a round, or a meeting to come. */
export interface FundraiseActivity {
  id: string
  roundId?: string
  investorId?: string
  type: string
  title: string
  summary?: string
  date: Day
  /** "completed" unless it is a meeting to come, or one that didn't take place. */
  status?: string
  /** What a commitment or a wire came to. It counts for its investor. */
  amount?: number
  /** Time, length and place of a meeting; how a contact felt, and what came of it. */
  details?: ActivityDetails
  createdBy?: string
}

export interface ActivityDetails {
  time?: string
  minutes?: number
  location?: string
  sentiment?: string
  outcome?: string
  /** What a commitment or a wire came to whose sum was entered anew since: it counts no more. */
  amount?: number
  [key: string]: unknown
}

/** A file that investors are shown. */
export interface DataRoomDocument {
  id: string
  name: string
  category: string
  version: number
  roundId: string
  accessLevel: 'all' | 'specific'
  allowedInvestorIds: readonly string[]
  viewCount: number
  uploadedAt: Day
  updatedAt: Day
}

/** Kinds of activity in which somebody was in touch. The database moves the day of the last contact by the same. */
export const contactTypes: readonly string[] = [
  'email_sent',
  'email_received',
  'call',
  'video_call',
  'meeting',
  'coffee',
  'document',
  'message',
  'intro',
  'commitment',
  'term_sheet_received',
]
