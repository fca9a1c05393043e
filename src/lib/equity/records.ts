/** The rows that the equity rules read: only the columns they need, so that every caller fits. */

import type { Grant } from '#lib/grants/grant.ts'

/** Numeric columns may arrive as text. */
export type Numeric = number | string | null | undefined

/** A row as it was read, with its version. */
export type Stored<Row> = Row & { updated_at: string }

export interface ShareClass {
  id: string
  name: string
  class_type: string
  authorized_shares: Numeric
  issued_shares: Numeric
  price_per_share?: Numeric
  votes_per_share?: Numeric
  anti_dilution?: string | null
  original_issue_price?: Numeric
  conversion_price?: Numeric
  archived_at?: string | null
}

export interface Shareholder {
  id: string
  name: string
  type: string
  shares: Numeric
  email?: string | null
  share_class_id?: string | null
  invested_amount?: Numeric
  archived_at?: string | null
}

export interface FundingRound {
  id: string
  name: string
  status: string
  round_date?: string | null
  raised_amount?: Numeric
  pre_money_valuation?: Numeric
  post_money_valuation?: Numeric
  price_per_share?: Numeric
  shares_issued?: Numeric
  valuation_cap?: Numeric
  lead_investor?: string | null
  share_class_id?: string | null
  pool_increase_shares?: Numeric
  pool_target_share_class_id?: string | null
  archived_at?: string | null
}

export interface OptionGrant extends Grant {
  shareholder_id?: string | null
  recipient_email?: string | null
  share_class_id?: string | null
  exercised_date?: string | null
}

/** A row of SAFEs and notes, as far as its conversion depends on it. */
export interface SafeInstrument {
  id: string
  /** "note" is a loan; anything else is paid for future shares. */
  instrument_type?: string | null
  investor_name: string
  investor_email?: string | null
  investment_amount: Numeric
  /** Of its amounts; none for the company's own currency. */
  currency?: string | null
  valuation_cap?: Numeric
  cap_type?: string | null
  discount_percent?: Numeric
  pre_money_valuation?: Numeric
  post_money_valuation?: Numeric
  is_mfn?: boolean
  issue_date?: string | null
  status?: string
  archived_at?: string | null
  principal_amount?: Numeric
  /** A percentage: 8 means eight percent a year. */
  interest_rate?: Numeric
  interest_accrual?: string | null
  interest_compounding_periods_per_year?: Numeric
  /** Interest that is already booked, and the day up to which it runs. */
  accrued_interest?: Numeric
  accrued_interest_as_of?: string | null
}

export interface Warrant {
  id: string
  holder_name: string
  holder_email?: string | null
  holder_shareholder_id?: string | null
  share_class_id?: string | null
  shares: Numeric
  shares_exercised?: Numeric
  strike_price?: Numeric
  issue_date?: string | null
  expiration_date?: string | null
  exercise_type?: string
  exercised_at?: string | null
  linked_safe_id?: string | null
  status: string
  /** When somebody cancelled it, or marked it as expired. */
  closed_on?: string | null
  archived_at?: string | null
}

export interface EquityTransaction {
  id: string
  transaction_type: string
  shareholder_id?: string | null
  from_shareholder_id?: string | null
  to_shareholder_id?: string | null
  share_class_id?: string | null
  round_id?: string | null
  shares: Numeric
  price_per_share?: Numeric
  total_amount?: Numeric
  description?: string | null
  reversed_transaction_id?: string | null
  /** The SAFE or warrant that the shares came from. */
  instrument_id?: string | null
  /** What it used up of that, where it is more than the shares: a net exercise pays with the difference. */
  instrument_shares?: Numeric
  created_at: string
}
