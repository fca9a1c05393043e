import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { capitalize } from '#lib/text.ts'

const tones: Record<string, Tone> = {
  sent: 'primary',
  viewed: 'primary',
  open: 'primary',
  confirmed: 'primary',
  awaiting_payment: 'primary',
  approved: 'primary',
  partial: 'warning',
  partially_shipped: 'warning',
  overdue: 'destructive',
  declined: 'destructive',
  accepted: 'success',
  paid: 'success',
  received: 'success',
  posted: 'success',
  shipped: 'success',
  converted: 'success',
}
const labels: Record<string, string> = {
  partial: 'Part paid',
  void: 'Voided',
}

/** Where a document stands. What only some kinds call otherwise, they say themselves. */
export function DocumentStatus({ status, label }: { status: string; label?: string }) {
  return (
    <StatusBadge tone={tones[status]}>
      {label ?? labels[status] ?? capitalize(status.replaceAll('_', ' '))}
    </StatusBadge>
  )
}
