import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import type { ConversionDecision } from '#lib/equity/roundApproval.ts'
import type { RoundCloseRequest } from '#lib/equity/roundClose.ts'
import type { ShareTransfer } from '#lib/equity/transferShares.ts'
import type { WarrantExercise } from '#lib/equity/warrants.ts'

export type CapTableChange =
  | ({ type: 'transfer' } & ShareTransfer)
  | { type: 'reversal'; transactionId: string; shares?: number }
  | ({ type: 'warrant_exercise' } & WarrantExercise)
  | { type: 'round_close'; request: RoundCloseRequest }
  | ({ type: 'conversion_decision'; closingId: string } & ConversionDecision)

export interface CapTableAnswer {
  /** How many movements of shares were recorded. */
  transactions: number
  /** Of a round: whether it is closed now, and what that brought. */
  closed?: boolean
  snapshot_id?: string | null
  shares_issued?: number
  safes_converted?: number
}

/** The one way to move shares: everything that a change touches is written together, or nothing is. */
export const changeCapTable = (companyId: string, change: CapTableChange, success?: string) =>
  write({
    run: () => callFunction<CapTableAnswer>('sharewick-change-cap-table', { companyId, change }),
    changes: [
      'sharewick_shareholders',
      'sharewick_share_classes',
      'sharewick_transactions',
      'sharewick_funding_rounds',
      'sharewick_safes',
      'sharewick_warrants',
      'sharewick_option_grants',
      'sharewick_snapshots',
      'sharewick_round_closings',
      'sharewick_safe_conversion_requests',
      'sharewick_audit_log',
      'sharewick_notifications',
    ],
    success,
  })
