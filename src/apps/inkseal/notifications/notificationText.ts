import {
  Bell,
  CircleCheck,
  CircleX,
  Clock,
  Eye,
  Info,
  MessageSquare,
  PenLine,
  Send,
  TriangleAlert,
  UserCheck,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import { writeShortDate } from '#core/ui/notation.ts'

const emerald = 'bg-emerald-500/15 text-emerald-700 dark:text-emerald-300'
const indigo = 'bg-indigo-500/15 text-indigo-700 dark:text-indigo-300'
const amber = 'bg-amber-500/15 text-amber-700 dark:text-amber-300'
const info = { icon: Info, color: 'bg-accent text-muted-foreground' }

export const NOTIFICATION_TYPE_STYLES: Record<string, { icon: Icon; color: string }> = {
  signed: { icon: PenLine, color: emerald },
  viewed: { icon: Eye, color: 'bg-sky-500/15 text-sky-700 dark:text-sky-300' },
  sent: { icon: Send, color: indigo },
  declined: { icon: CircleX, color: 'bg-destructive-tint text-destructive' },
  expired: { icon: Clock, color: amber },
  completed: { icon: CircleCheck, color: emerald },
  comment: {
    icon: MessageSquare,
    color: 'bg-violet-500/15 text-violet-700 dark:text-violet-300',
  },
  reminder: { icon: Bell, color: amber },
  assigned: { icon: UserCheck, color: indigo },
  failed: { icon: TriangleAlert, color: 'bg-destructive-tint text-destructive' },
  info,
}

export const notificationLook = (type: string) => NOTIFICATION_TYPE_STYLES[type] ?? info

const groups = [
  ['Today', 24],
  ['Yesterday', 48],
  ['This Week', 168],
  ['Earlier', Number.POSITIVE_INFINITY],
] as const

/** By their age in hours, all from one reading of the clock; empty groups are left out. */
export function groupNotificationsByAge<N extends { created_at: string }>(
  notifications: readonly N[],
  now = Date.now(),
): { label: string; items: N[] }[] {
  const ageOf = ({ created_at }: N) => (now - Date.parse(created_at)) / 3_600_000
  return groups
    .map(([label, end], i) => ({
      label,
      items: notifications.filter((one) => {
        const from = groups[i - 1]?.[1] ?? Number.NEGATIVE_INFINITY
        return ageOf(one) >= from && ageOf(one) < end
      }),
    }))
    .filter(({ items }) => items.length > 0)
}

export function formatNotificationAge(time: string, now = Date.now()): string {
  const minutes = Math.floor((now - Date.parse(time)) / 60_000)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (minutes < 1) return 'Just now'
  if (minutes < 60) return `${minutes}m ago`
  if (hours < 24) return `${hours}h ago`
  if (days === 1) return 'Yesterday'
  if (days < 7) return `${days}d ago`
  return writeShortDate(time)
}
