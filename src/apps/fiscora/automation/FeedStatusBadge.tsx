import { StatusBadge } from '#core/ui/Badge.tsx'

const statuses = {
  connected: { label: 'Connected', tone: 'success' },
  disconnected: { label: 'Not connected', tone: 'neutral' },
  error: { label: 'Needs attention', tone: 'destructive' },
} as const

/** How a bank's feed stands. */
export function FeedStatusBadge({ status }: { status: string }) {
  const { label, tone } = statuses[status as keyof typeof statuses] ?? statuses.disconnected
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
