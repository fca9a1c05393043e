/** Amounts are in US dollars; days and moments are texts, as they are stored. */
export interface FundDeal {
  id: string
  title: string
  /**
   * Empty when the deal is linked to no company; `newDealRow` stores that as null.
   */
  companyId: string
  companyName: string
  roundType: string
  /** What the fund plans to put in. */
  checkSize: number
  /**
   * Missing when it is not known, and also when it is stored as 0.
   */
  valuation?: number
  leadInvestor: boolean
  /**
   * Holds the key of a stage, not the id of its row.
   */
  stageId: string
  /** Of closing, in percent. */
  probability: number
  thesisTags: string[]
  memo?: string
  icStatus: string
  outcome: string
  outcomeReason?: string
  expectedCloseDate?: string
  createdAt?: string
  closedAt?: string
  sector: string
  contactName?: string
  /**
   * Not a stored column: `dealsOn` counts it for a given day and stops at the day of closing.
   */
  daysInStage: number
  aiScore?: number
}

export interface FundCompany {
  id: string
  name: string
  domain?: string
  sector: string
  /** Its own stage of funding. */
  stage: string
  headcount?: number
  founded?: number
  hq?: string
  /** Raised to date. */
  fundingTotal: number
  lastRound?: string
  logoUrl?: string
  linkedinUrl?: string
  description?: string
  tags: string[]
  createdAt?: string
}

export interface FundContact {
  id: string
  name: string
  email?: string
  phone?: string
  title?: string
  companyId?: string
  companyName?: string
  roleType: string
  /** From 0 to 100. */
  relationshipScore: number
  warmth: string
  lastContacted?: string
  avatarUrl?: string
  notes?: string
  tags: string[]
  createdAt?: string
}

export interface FundActivity {
  id: string
  dealId?: string
  personId?: string
  companyId?: string
  type: string
  title: string
  description: string
  scheduledAt?: string
  completedAt?: string
  /**
   * Filled by `activityOf`, as is `isCompleted`; `toFundActivity` alone leaves both out.
   */
  followUpAt?: string
  isCompleted?: boolean
}

export interface PortfolioHolding {
  id: string
  companyId: string
  companyName: string
  sector: string
  roundType: string
  investedAmount: number
  /**
   * 0 also when nothing was entered.
   */
  ownershipPct: number
  boardSeat: boolean
  status: string
  investedAt?: string
  /** The day on which it was sold. */
  exitedOn?: string
  currentValuation?: number
  /** What the investment is worth, as a multiple of what was paid. */
  moic?: number
  /** In percent a year. */
  irr?: number
  logoUrl?: string
}

export interface LimitedPartner {
  id: string
  name: string
  type: string
  contactPerson?: string
  email?: string
  targetCommitment: number
  actualCommitment: number
  stage: string
  notes?: string
  createdAt?: string
}

/** A figure that a company of the portfolio reported. */
export interface PortfolioKpiReport {
  id: string
  /**
   * The id of the holding that the figure belongs to.
   */
  portfolioId: string
  /** "2025-Q1". */
  period: string
  metricName: string
  metricValue: number
  reportedAt: string
}

export interface FundStage {
  /**
   * The stage's key, which deals carry in `stageId`.
   */
  id: string
  name: string
  /** As "#rrggbb": views append two digits for a tint. */
  color: string
  defaultProbability: number
  order: number
}

/** A row as the backend sends it. Figures may come as texts. */
type Source = { [column: string]: unknown }

/** What is no number counts as 0. */
const figure = (value: unknown) => Number(value ?? 0) || 0
/**
 * Null, a missing column and an empty text all become undefined, so a default given with `??`
 * applies to each of them. A number 0 would be dropped as well.
 */
const text = (value: unknown) => (value ? String(value) : undefined)
/**
 * A cast without a check: the row's own array is handed on, not a copy, so it must not be changed
 * in place.
 */
const list = (value: unknown) => (value || []) as string[]

/**
 * Fills gaps with defaults, and here 0 counts as a gap: a probability of 0 becomes 5, and a
 * valuation or score of 0 becomes undefined. `dealsOn` puts the stored probability and score back,
 * so a deal judged at 0 percent shows 0 there.
 */
export const toFundDeal = (row: Source): FundDeal => ({
  id: row.id as string,
  title: row.title as string,
  companyId: text(row.company_id) ?? '',
  companyName: text(row.company_name) ?? '',
  roundType: text(row.round_type) ?? 'Seed',
  checkSize: figure(row.check_size),
  valuation: figure(row.valuation) || undefined,
  leadInvestor: Boolean(row.lead_investor),
  stageId: text(row.stage_id) ?? 'sourced',
  probability: figure(row.probability) || 5,
  thesisTags: list(row.thesis_tags),
  memo: text(row.memo),
  icStatus: text(row.ic_status) ?? 'pending',
  outcome: text(row.outcome) ?? 'active',
  outcomeReason: text(row.outcome_reason),
  expectedCloseDate: text(row.expected_close_date),
  createdAt: text(row.created_at),
  closedAt: text(row.closed_at),
  sector: text(row.sector) ?? 'Other',
  contactName: text(row.contact_name),
  daysInStage: figure(row.days_in_stage),
  aiScore: figure(row.ai_score) || undefined,
})

/**
 * `headcount` and `founded` are passed on as they come, so a 0 stays 0 and a text would stay a
 * text. `fundingTotal` goes through `figure` and cannot tell "nothing raised" from "not known":
 * both are 0.
 */
export const toFundCompany = (row: Source): FundCompany => ({
  id: row.id as string,
  name: row.name as string,
  domain: text(row.domain),
  sector: text(row.sector) ?? 'Other',
  stage: text(row.stage) ?? 'Seed',
  headcount: (row.headcount ?? undefined) as number | undefined,
  founded: (row.founded ?? undefined) as number | undefined,
  hq: text(row.hq),
  fundingTotal: figure(row.funding_total),
  lastRound: text(row.last_round),
  logoUrl: text(row.logo_url),
  linkedinUrl: text(row.linkedin_url),
  description: text(row.description),
  tags: list(row.tags),
  createdAt: text(row.created_at),
})

/**
 * A score of 0 comes out as 50 here. `personOf` lays the stored score over it.
 */
export const toFundContact = (row: Source): FundContact => ({
  id: row.id as string,
  name: row.name as string,
  email: text(row.email),
  phone: text(row.phone),
  title: text(row.title),
  companyId: text(row.company_id),
  companyName: text(row.company_name),
  roleType: text(row.role_type) ?? 'Founder',
  relationshipScore: figure(row.relationship_score) || 50,
  warmth: text(row.warmth) ?? 'warm',
  lastContacted: text(row.last_contacted),
  avatarUrl: text(row.avatar_url),
  notes: text(row.notes),
  tags: list(row.tags),
  createdAt: text(row.created_at),
})

/**
 * A row without a type counts as a note, and a missing description becomes an empty text, so views
 * can use both without a check.
 */
export const toFundActivity = (row: Source): FundActivity => ({
  id: row.id as string,
  dealId: text(row.deal_id),
  personId: text(row.person_id),
  companyId: text(row.company_id),
  type: text(row.type) ?? 'note',
  title: row.title as string,
  description: text(row.description) ?? '',
  scheduledAt: text(row.scheduled_at),
  completedAt: text(row.completed_at),
})

/**
 * A valuation, multiple or yearly return of 0 reads as not known. `holdingOf` restores such zeros
 * and adds `exitedOn`, which is not read here.
 */
export const toPortfolioHolding = (row: Source): PortfolioHolding => ({
  id: row.id as string,
  companyId: text(row.company_id) ?? '',
  companyName: row.company_name as string,
  sector: text(row.sector) ?? 'Other',
  roundType: text(row.round_type) ?? 'Seed',
  investedAmount: figure(row.invested_amount),
  ownershipPct: figure(row.ownership_pct),
  boardSeat: Boolean(row.board_seat),
  status: text(row.status) ?? 'on_track',
  investedAt: text(row.invested_at),
  currentValuation: figure(row.current_valuation) || undefined,
  moic: figure(row.moic) || undefined,
  irr: figure(row.irr) || undefined,
  logoUrl: text(row.logo_url),
})

/**
 * The defaults for type and stage are keys of `partnerTypes` and `partnerStages`. Commitments that
 * are missing count as 0, so they can be summed.
 */
export const toLimitedPartner = (row: Source): LimitedPartner => ({
  id: row.id as string,
  name: row.name as string,
  type: text(row.type) ?? 'family_office',
  contactPerson: text(row.contact_person),
  email: text(row.email),
  targetCommitment: figure(row.target_commitment),
  actualCommitment: figure(row.actual_commitment),
  stage: text(row.stage) ?? 'identified',
  notes: text(row.notes),
  createdAt: text(row.created_at),
})
