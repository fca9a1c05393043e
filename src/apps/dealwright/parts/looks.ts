import {
  ArrowRight,
  CheckSquare,
  type LucideIcon,
  Mail,
  Phone,
  StickyNote,
  Users,
} from 'lucide-react'
import type { ActivityType } from '#lib/deals/deal.ts'

export const activityLooks: Record<
  ActivityType,
  { label: string; icon: LucideIcon; color: string }
> = {
  call: { label: 'Call', icon: Phone, color: '#3b82f6' },
  email: { label: 'Email', icon: Mail, color: '#0ea5e9' },
  meeting: { label: 'Meeting', icon: Users, color: '#8b5cf6' },
  task: { label: 'Task', icon: CheckSquare, color: '#10b981' },
  note: { label: 'Note', icon: StickyNote, color: '#f59e0b' },
  stage_change: { label: 'Stage change', icon: ArrowRight, color: '#84cc16' },
}

const time = new Intl.DateTimeFormat('en-US', { hour: 'numeric', minute: '2-digit' })
const shortDay = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  timeZone: 'UTC',
})

/** "2:05 PM", in the reader's own zone. */
export const writeTime = (moment: string): string => time.format(new Date(moment))

/** "Mar 5": the same day everywhere. */
export const writeShortDay = (day: string): string =>
  day ? shortDay.format(new Date(`${day.slice(0, 10)}T00:00Z`)) : ''
