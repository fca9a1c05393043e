/*
 * Gives each type of activity its label, icon and colour, in one table for whatever shows
 * activities.
 */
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

/**
 * The Record type makes the compiler ask for an entry as soon as ActivityType gains a member.
 */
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
