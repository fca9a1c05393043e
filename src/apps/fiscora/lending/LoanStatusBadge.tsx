import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { type LoanStatus, loanStatusLabels } from '#lib/lending/loanStatus.ts'

const tones: Record<LoanStatus, Tone> = {
  draft: 'neutral',
  submitted: 'primary',
  under_review: 'primary',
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
