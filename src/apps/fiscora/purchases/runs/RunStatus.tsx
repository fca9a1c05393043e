import { CircleCheck, CircleDashed, CircleX, Undo2 } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'

const statuses = {
  draft: { label: 'Draft', tone: 'neutral', icon: CircleDashed },
  processed: { label: 'Paid', tone: 'success', icon: CircleCheck },
  cancelled: { label: 'Cancelled', tone: 'neutral', icon: CircleX },
  void: { label: 'Taken back', tone: 'neutral', icon: Undo2 },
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
