import { CircleCheck, CircleX, type LucideIcon, PencilLine, Send } from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'

export const consentStatuses: Record<string, { label: string; icon: LucideIcon; tone: Tone }> = {
  draft: { label: 'Draft', icon: PencilLine, tone: 'neutral' },
  circulated: { label: 'Circulated', icon: Send, tone: 'primary' },
  approved: { label: 'Approved', icon: CircleCheck, tone: 'success' },
  declined: { label: 'Declined', icon: CircleX, tone: 'destructive' },
}

/** What a consent can be about. The company and other matters name no record. */
export const consentSubjects: Record<string, string> = {
  company: 'Company',
  round: 'Round',
  grant: 'Grant',
  share_class: 'Share class',
  shareholder: 'Shareholder',
  other: 'Other',
}
