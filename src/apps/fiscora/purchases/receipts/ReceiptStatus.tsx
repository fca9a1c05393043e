import { StatusBadge } from '#core/ui/Badge.tsx'

const statuses = {
  draft: { label: 'Draft', tone: 'neutral' },
  posted: { label: 'Posted', tone: 'success' },
  cancelled: { label: 'Taken back', tone: 'neutral' },
} as const

export function ReceiptStatus({ status }: { status: string }) {
  const { label, tone } = statuses[status as keyof typeof statuses] ?? statuses.draft
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
