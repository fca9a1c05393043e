export const loanStatuses = [
  'draft',
  'submitted',
  'under_review',
  'additional_info',
  'approved',
  'rejected',
  'withdrawn',
] as const
export type LoanStatus = (typeof loanStatuses)[number]

export const loanStatusLabels: Record<LoanStatus, string> = {
  draft: 'Draft',
  submitted: 'Submitted',
  under_review: 'Under review',
  additional_info: 'More info needed',
  approved: 'Approved',
  rejected: 'Rejected',
  withdrawn: 'Withdrawn',
}

/** What reviewers can decide from each status. The database keeps to the same steps. */
export const decisionSteps: Record<LoanStatus, readonly LoanStatus[]> = {
  draft: [],
  submitted: ['under_review', 'additional_info', 'approved', 'rejected'],
  under_review: ['additional_info', 'approved', 'rejected'],
  additional_info: ['under_review', 'rejected'],
  approved: ['under_review'],
  rejected: ['under_review'],
  withdrawn: [],
}

/** While it is with the applicant. */
export const isEditableLoan = (status: string): boolean =>
  status === 'draft' || status === 'additional_info' || status === 'withdrawn'

/** While a reviewer has to do something about it, or waits for an answer. */
export const isInFlight = (status: string): boolean =>
  status === 'submitted' || status === 'under_review' || status === 'additional_info'

export const loanTypes = [
  { value: 'term_loan', label: 'Term loan' },
  { value: 'line_of_credit', label: 'Line of credit' },
  { value: 'equipment_financing', label: 'Equipment financing' },
  { value: 'invoice_financing', label: 'Invoice financing' },
  { value: 'working_capital', label: 'Working capital' },
  { value: 'commercial_mortgage', label: 'Commercial mortgage' },
] as const

export const loanTypeLabel = (type: string): string =>
  loanTypes.find(({ value }) => value === type)?.label ?? type.replaceAll('_', ' ')
