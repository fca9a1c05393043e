import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'

const looks: Record<string, { tone: Tone; label: string }> = {
  unsubmitted: { tone: 'neutral', label: 'Not submitted' },
  pending: { tone: 'warning', label: 'Waiting for approval' },
  approved: { tone: 'success', label: 'Approved' },
  rejected: { tone: 'destructive', label: 'Rejected' },
  billed: { tone: 'primary', label: 'Billed' },
  running: { tone: 'destructive', label: 'Running' },
}

/** Where a timesheet, or a single entry, stands. */
export const TimesheetStatus = ({ status }: { status: string }) => (
  <StatusBadge tone={looks[status]?.tone}>{looks[status]?.label ?? status}</StatusBadge>
)
