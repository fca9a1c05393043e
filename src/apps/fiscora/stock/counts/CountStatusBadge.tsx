import { StatusBadge } from '#core/ui/Badge.tsx'
import { countStatuses } from './counts.ts'

export function CountStatusBadge({ status }: { status: string }) {
  const { label, tone } = countStatuses[status] ?? { label: status, tone: 'neutral' }
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
