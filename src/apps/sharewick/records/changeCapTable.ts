import { type AnswerOf, type BodyOf, callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'

export type CapTableChange = BodyOf<'sharewick-change-cap-table'>['change']
export type CapTableAnswer = AnswerOf<'sharewick-change-cap-table'>

/** The one way to move shares: everything that a change touches is written together, or nothing is. */
export const changeCapTable = (
  companyId: string,
  change: CapTableChange,
  success?: string,
  /** The same for each press of a dialog's button: what was recorded although its reply got lost stays one entry. */
  entryId?: string,
) =>
  write({
    run: () => callFunction('sharewick-change-cap-table', { companyId, entryId, change }),
    changes: [
      'sharewick_shareholders',
      'sharewick_share_classes',
      'sharewick_transactions',
      'sharewick_funding_rounds',
      'sharewick_exercise_requests',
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
