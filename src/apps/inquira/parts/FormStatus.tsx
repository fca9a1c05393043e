import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'

const statuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  published: { label: 'Published', tone: 'success' },
  closed: { label: 'Closed', tone: 'warning' },
}

export function FormStatus({ status }: { status: string }) {
  const { label, tone } = statuses[status] ?? { label: status, tone: 'neutral' as const }
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
