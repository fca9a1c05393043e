import type { LoanStatus } from '#lib/lending/loanStatus.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../kit/financeToast.ts'
import { type LoanApplication, recordQuietly } from './loans.ts'

export interface BulkLoanAction {
  label: string
  status: LoanStatus
}

export const bulkLoanActions: readonly BulkLoanAction[] = [
  { label: 'Start review', status: 'under_review' },
  { label: 'Ask for more info', status: 'additional_info' },
  { label: 'Approve', status: 'approved' },
  { label: 'Reject', status: 'rejected' },
]

/** Records one decision for each application. One that fails doesn't stop the others. */
export async function applyBulkLoanDecision(
  action: BulkLoanAction,
  applications: readonly LoanApplication[],
  note: string,
): Promise<void> {
  let failed = 0
  for (const { id, workspace_id, status } of applications) {
    await recordQuietly({
      loan_application_id: id,
      workspace_id,
      from_status: status,
      to_status: action.status,
      notes: note.trim() || null,
    }).catch(() => {
      failed += 1
    })
  }
  const done = applications.length - failed
  if (failed > 0) financeToast.error(`${done} succeeded, ${failed} failed`)
  else financeToast.success(`${action.label} applied to ${plural(done, 'application')}`)
}
