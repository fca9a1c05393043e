import { CircleAlert, CircleCheck, CircleDashed, CircleDot, CircleX, Undo2 } from 'lucide-react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'

const statuses = {
  draft: { label: 'Draft', tone: 'neutral', icon: CircleDashed },
  approved: { label: 'Approved', tone: 'warning', icon: CircleDot },
  paid: { label: 'Paid', tone: 'success', icon: CircleCheck },
  processed: { label: 'Processed', tone: 'success', icon: CircleCheck },
  partially_failed: { label: 'Partially failed', tone: 'warning', icon: CircleAlert },
  cancelled: { label: 'Cancelled', tone: 'neutral', icon: CircleX },
  void: { label: 'Taken back', tone: 'neutral', icon: Undo2 },
} as const

interface RunStatusProps {
  status: string
  /** Quieter, since it stands in every row. */
  inTable?: boolean
}

/** Where a run stands. */
export function RunStatus({ status, inTable = false }: RunStatusProps) {
  const { label, tone, icon: Icon } = statuses[status as keyof typeof statuses] ?? statuses.draft
  if (inTable) return <StatusBadge tone={tone}>{label}</StatusBadge>
  return (
    <Badge tone={tone}>
      <Icon aria-hidden className="size-3" />
      {label}
    </Badge>
  )
}
