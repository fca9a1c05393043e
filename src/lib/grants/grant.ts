import { toNumber } from '#lib/number.ts'

/** What a grant's notes say about its terms, as the notes reader gives it. */
export interface GrantTerms {
  subBudgetId?: string
  conditions?: { sharesPct?: number; status: string; resolved?: string }[]
}

/** Shares that confirmed contributions have earned, as of the day of the confirmation. */
export interface EarnedLot {
  day: string
  shares: number
}

/** What these rules read of a grant. A row of the grants table fits; the last two come from its notes. */
export interface Grant {
  id: string
  status: string
  shares_granted: number
  shares_exercised?: number | null
  recipient_name?: string | null
  recipient_email?: string | null
  shareholder_id?: string | null
  grant_date?: string | null
  grant_type?: string | null
  strike_price?: number | null
  /** Today's value per share. It moves, so a cost is never worked out from it once granted. */
  current_fmv?: number | null
  /** The value per share on the grant date. */
  grant_date_fmv?: number | null
  vesting_start_date?: string | null
  vesting_end_date?: string | null
  vesting_period_months?: number | null
  cliff_months?: number | null
  vesting_schedule?: string | null
  termination_date?: string | null
  /** When somebody cancelled or declined it. */
  closed_on?: string | null
  exercise_window_days?: number | null
  ptt_window_days_override?: number | null
  expiration_date?: string | null
  early_exercise_allowed?: boolean | null
  /** How much vests at once when the company is sold, in percent; and when its holder has to leave then, too. */
  single_trigger_pct?: number | null
  double_trigger_pct?: number | null
  accepted_at?: string | null
  archived_at?: string | null
  /** What vests on days of its own, as stored: a list of `EarnedLot`. */
  early_vests?: unknown
  terms?: GrantTerms | null
  /** Only for a grant that contributions earn, and time does not. */
  earned?: EarnedLot[]
}

export const optionTypes = ['iso', 'nso', 'sar']
/** Awards of shares, which nobody pays a strike price for. */
export const stockAwardTypes = ['rsu', 'rsa']

const vestingStatuses = ['offered', 'accepted', 'vesting']
const closedStatuses = ['cancelled', 'canceled', 'expired', 'declined']

export const grantTypeOf = (grant: Pick<Grant, 'grant_type'>): string =>
  grant.grant_type?.toLowerCase() || 'nso'

/** An award of shares has no strike price, and there is nothing to exercise. */
export const isStockAward = (grant: Pick<Grant, 'grant_type'>): boolean =>
  stockAwardTypes.includes(grantTypeOf(grant))

/** Nothing of a closed grant is outstanding any more. */
export const isClosed = (grant: Pick<Grant, 'status'>): boolean =>
  closedStatuses.includes(grant.status.toLowerCase())

/** On the books: neither closed nor put away. */
export const isOutstanding = (grant: Pick<Grant, 'status' | 'archived_at'>): boolean =>
  !isClosed(grant) && !grant.archived_at

/** Offered or running: shares are still to vest. */
export const isVesting = (grant: Pick<Grant, 'status'>): boolean =>
  vestingStatuses.includes(grant.status.toLowerCase())

/** A whole number of shares or months, at least 0; what can't be read is 0. */
export const wholeNumber = (value: unknown): number => Math.max(0, Math.floor(toNumber(value)))

/** A percentage of a whole number, rounded down on the digits that people see: 7 % of 100 is 7. */
export const percentOf = (whole: number, percent: number): number =>
  Math.floor(Number(((whole * percent) / 100).toPrecision(15)))
