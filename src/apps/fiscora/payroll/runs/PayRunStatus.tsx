import { StatusBadge } from '#core/ui/Badge.tsx'

const statuses = {
  draft: { label: 'Draft', tone: 'neutral' },
  approved: { label: 'Approved', tone: 'warning' },
  paid: { label: 'Paid', tone: 'success' },
} as const

export function PayRunStatus({ status }: { status: string }) {
  const { label, tone } = statuses[status as keyof typeof statuses] ?? statuses.draft
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
