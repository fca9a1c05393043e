import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { type LoanStatus, loanStatusLabels } from '#lib/lending/loanStatus.ts'

const tones: Record<LoanStatus, Tone> = {
  draft: 'neutral',
  // Green says that it was granted, and nothing else.
  submitted: 'neutral',
  under_review: 'neutral',
  additional_info: 'warning',
  approved: 'success',
  rejected: 'destructive',
  withdrawn: 'neutral',
}

export const LoanStatusBadge = ({ status }: { status: string }) => (
  <StatusBadge tone={tones[status as LoanStatus]}>
    {loanStatusLabels[status as LoanStatus] ?? status}
  </StatusBadge>
)
