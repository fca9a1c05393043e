/*
 * Gives each approval status and priority the label and badge tone it is shown with, and holds the
 * texts of the checklist. The maps accept any string as a key, so looking up an unknown one gives
 * undefined and needs a fallback.
 */
import type { Tone } from '#core/ui/Badge.tsx'

export const approvalStatuses: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'Pending', tone: 'warning' },
  in_review: { label: 'In review', tone: 'primary' },
  approved: { label: 'Approved', tone: 'success' },
  changes_requested: { label: 'Changes requested', tone: 'destructive' },
}

export const approvalPriorities: Record<string, { label: string; tone: Tone }> = {
  low: { label: 'Low', tone: 'outline' },
  normal: { label: 'Normal', tone: 'neutral' },
  high: { label: 'High', tone: 'warning' },
  urgent: { label: 'Urgent', tone: 'destructive' },
}

export const approvalChecklist = [
  'The subject says what is inside',
  'Every link was opened',
  'Names, dates and prices are right',
  'It reads well on a phone',
]
