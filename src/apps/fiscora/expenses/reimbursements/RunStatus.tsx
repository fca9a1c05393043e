import { CircleAlert, CircleCheck, CircleDashed, CircleDot, CircleX } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'

const statuses = {
  draft: { label: 'Draft', tone: 'neutral', icon: CircleDashed },
  approved: { label: 'Approved', tone: 'primary', icon: CircleDot },
  processed: { label: 'Processed', tone: 'success', icon: CircleCheck },
  partially_failed: { label: 'Partially failed', tone: 'warning', icon: CircleAlert },
  cancelled: { label: 'Cancelled', tone: 'neutral', icon: CircleX },
} as const

export function RunStatus({ status }: { status: string }) {
  const { label, tone, icon: Icon } = statuses[status as keyof typeof statuses] ?? statuses.draft
  return (
    <Badge tone={tone}>
      <Icon aria-hidden className="size-3" />
      {label}
    </Badge>
  )
}
