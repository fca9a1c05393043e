import { Check, ThumbsDown, Undo2 } from 'lucide-react'

/** What a reviewer can say of a translation. */
export const verdicts = [
  {
    value: 'approved',
    label: 'Approve',
    told: 'Approved',
    icon: Check,
    tone: 'success',
    color: 'text-success',
  },
  {
    value: 'changes_requested',
    label: 'Request changes',
    told: 'Changes requested',
    icon: Undo2,
    tone: 'warning',
    color: 'text-warning',
  },
  {
    value: 'rejected',
    label: 'Reject',
    told: 'Rejected',
    icon: ThumbsDown,
    tone: 'destructive',
    color: 'text-destructive',
  },
] as const
