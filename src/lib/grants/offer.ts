import type { Grant } from './grant.ts'

/** What the page of an offered grant shows: the terms, and nothing that proves who the recipient is. */
export interface GrantOffer {
  company: { name: string; currency: string; logoUrl: string | null; brandColor: string | null }
  recipientName: string
  grant: OfferedGrant
  notes: {
    /** What the issuer wrote. */
    text: string
    terms: {
      conditional: boolean
      conditions?: {
        label: string
        target?: number
        unit?: string
        sharesPct?: number
        due?: string
      }[]
      terms?: string[]
    } | null
    credits: { hasScheme: boolean; counting: number; total: number } | null
  }
  status: 'offered' | 'accepted' | 'cancelled' | 'expired'
  expiresAt: string | null
  /** Names exactly these terms, so that nobody accepts others than they have read. */
  termsId: string
}

export type OfferedGrant = Pick<
  Grant,
  | 'grant_type'
  | 'grant_date'
  | 'strike_price'
  | 'expiration_date'
  | 'shares_granted'
  | 'vesting_start_date'
  | 'vesting_period_months'
  | 'cliff_months'
  | 'vesting_schedule'
  | 'early_exercise_allowed'
  | 'single_trigger_pct'
  | 'double_trigger_pct'
>
