import { Info, type LucideIcon, Megaphone, TriangleAlert } from 'lucide-react'
import { writeShortDate } from '#core/ui/notation.ts'

interface AnnouncementLook {
  label: string
  icon: LucideIcon
  ink: string
}

export const priorities = {
  low: { label: 'Low', icon: Info, ink: 'text-muted-foreground' },
  normal: { label: 'Normal', icon: Megaphone, ink: 'text-primary' },
  high: { label: 'High', icon: TriangleAlert, ink: 'text-warning' },
  critical: { label: 'Critical', icon: TriangleAlert, ink: 'text-destructive' },
} satisfies Record<string, AnnouncementLook>

/** One that isn't known is shown as an ordinary one. */
export const announcementLook = (priority: string): AnnouncementLook =>
  (priorities as Record<string, AnnouncementLook | undefined>)[priority] ?? priorities.normal

export function expiryText(expiresAt: string | null, now: Date): string | undefined {
  if (!expiresAt) return undefined
  const date = new Date(expiresAt)
  if (date < now) return 'Expired'
  return `Expires ${writeShortDate(date)}`
}
