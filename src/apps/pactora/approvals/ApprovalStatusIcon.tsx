/*
 * Gives each approval status its label, icon and colour, and draws them as a bare icon or as an
 * icon with its label. Both components look the status up through approvalLook, so they agree on
 * how an unknown one appears.
 */
import {
  CircleCheck,
  CircleDashed,
  CircleSlash,
  CircleX,
  Clock,
  CornerUpRight,
  MessageSquareWarning,
  TrendingUp,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'

interface ApprovalLook {
  label: string
  icon: Icon
  ink: string
}

/**
 * Class names are written out in full because Tailwind finds them by scanning the source; one
 * pieced together from parts would get no style.
 */
export const approvalStatuses: Record<string, ApprovalLook> = {
  pending: { label: 'Pending', icon: Clock, ink: 'text-warning' },
  waiting: { label: 'Asked later', icon: CircleDashed, ink: 'text-muted-foreground' },
  approved: { label: 'Approved', icon: CircleCheck, ink: 'text-success' },
  rejected: { label: 'Rejected', icon: CircleX, ink: 'text-destructive' },
  changes_requested: {
    label: 'Changes requested',
    icon: MessageSquareWarning,
    ink: 'text-orange-600 dark:text-orange-400',
  },
  delegated: { label: 'Delegated', icon: CornerUpRight, ink: 'text-primary' },
  escalated: {
    label: 'Escalated',
    icon: TrendingUp,
    ink: 'text-violet-600 dark:text-violet-400',
  },
  withdrawn: { label: 'Taken back', icon: CircleSlash, ink: 'text-muted-foreground' },
  lapsed: { label: 'No longer needed', icon: CircleSlash, ink: 'text-muted-foreground' },
}

/**
 * A status without an entry is shown as pending, so “pending” must stay in the table: the
 * exclamation mark hides its absence from the compiler.
 */
export const approvalLook = (status: string): ApprovalLook =>
  approvalStatuses[status] ?? approvalStatuses.pending!

export function ApprovalStatusIcon({ status }: { status: string }) {
  // Renamed with a capital, since JSX takes a lowercase tag for an HTML element.
  const { icon: Icon, ink } = approvalLook(status)
  return <Icon aria-hidden className={`size-4 shrink-0 ${ink}`} />
}

export const ApprovalStatus = ({ status }: { status: string }) => (
  <span className="flex min-w-0 items-center gap-1.5">
    <ApprovalStatusIcon status={status} />
    <span className="truncate">{approvalLook(status).label}</span>
  </span>
)
