import {
  AlarmClock,
  ArrowRight,
  FileText,
  Handshake,
  Link,
  type LucideIcon,
  Mail,
  NotebookPen,
  Phone,
  Presentation,
  Search,
} from 'lucide-react'
import { capitalize } from '#lib/text.ts'
import type { ActivityRow } from '../records/rows.ts'

interface TypeStyle {
  icon: LucideIcon
  emoji: string
  /** The icon's colour, and its ground. */
  className: string
}

const styles: Record<string, TypeStyle> = {
  call: { icon: Phone, emoji: '📞', className: 'bg-success-tint text-success' },
  email: { icon: Mail, emoji: '📧', className: 'bg-primary-tint text-primary' },
  meeting: { icon: Handshake, emoji: '🤝', className: 'bg-primary-tint text-primary' },
  note: { icon: NotebookPen, emoji: '📝', className: 'bg-accent text-muted-foreground' },
  intro_made: { icon: Link, emoji: '🔗', className: 'bg-success-tint text-success' },
  due_diligence: { icon: Search, emoji: '🔍', className: 'bg-warning-tint text-warning' },
  ic_presentation: { icon: Presentation, emoji: '📊', className: 'bg-warning-tint text-warning' },
  term_sheet: { icon: FileText, emoji: '📄', className: 'bg-success-tint text-success' },
  stage_change: { icon: ArrowRight, emoji: '➡️', className: 'bg-accent text-muted-foreground' },
  follow_up: { icon: AlarmClock, emoji: '⏰', className: 'bg-warning-tint text-warning' },
}

export const activityStyle = (type: string): TypeStyle => styles[type] ?? styles.note!
export const activityEmoji = (type: string): string => styles[type]?.emoji ?? '📌'

/** "ic_presentation" is "Ic Presentation". */
export const activityTypeLabel = (type: string): string => type.split('_').map(capitalize).join(' ')

/** What people log. Moves between stages log themselves. */
export const loggedTypes = Object.keys(styles).filter((type) => type !== 'stage_change')

/** Moves and decisions, which the database notes beneath the name of whoever made them. Nobody changes those. */
export const isNoted = (activity: ActivityRow | undefined) =>
  ['to', 'outcome', 'committee'].some((key) => key in Object(activity?.details))
