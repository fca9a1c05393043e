/*
 * Maps the type of a calendar event to the label, icon, tone and color that it is shown with, and
 * gives a type outside the table a neutral look.
 */
import {
  CalendarClock,
  FileUp,
  Flag,
  Gavel,
  type LucideIcon,
  TriangleAlert,
  UsersRound,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'

interface EventType {
  label: string
  icon: LucideIcon
  tone: Tone
  color: string
}

export const eventTypes: Readonly<Record<string, EventType>> = {
  hearing: { label: 'Hearing', icon: Gavel, tone: 'destructive', color: '#dc2626' },
  deadline: { label: 'Deadline', icon: TriangleAlert, tone: 'warning', color: '#d97706' },
  filing: { label: 'Filing', icon: FileUp, tone: 'primary', color: '#2563eb' },
  meeting: { label: 'Meeting', icon: UsersRound, tone: 'success', color: '#059669' },
  milestone: { label: 'Milestone', icon: Flag, tone: 'neutral', color: '#7c3aed' },
}

/**
 * An unlisted type is its own label: 'recess' shows as 'recess' with the calendar clock in slate,
 * so a caller needn't check for undefined.
 */
export const typeOf = (type: string): EventType =>
  eventTypes[type] ?? { label: type, icon: CalendarClock, tone: 'neutral', color: '#64748b' }
