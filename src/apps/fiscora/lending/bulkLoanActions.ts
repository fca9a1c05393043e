import type { LoanStatus } from '#lib/lending/loanStatus.ts'

export interface BulkLoanAction {
  label: string
  status: LoanStatus
  /** What it makes of the applications. */
  done: string
}

export const bulkLoanActions: readonly BulkLoanAction[] = [
  { label: 'Start review', status: 'under_review', done: 'taken into review' },
  { label: 'Ask for more info', status: 'additional_info', done: 'asked for more info' },
  { label: 'Approve', status: 'approved', done: 'approved' },
  { label: 'Reject', status: 'rejected', done: 'rejected' },
]
