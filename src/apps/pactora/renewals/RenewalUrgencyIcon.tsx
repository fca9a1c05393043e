/*
 * Gives each renewal urgency a label, an icon and a colour, and draws the icon in that colour. The
 * tracker takes its wording from the same table, so its filter and its rows can't differ.
 */
import {
  AlarmClock,
  BellRing,
  CalendarCheck,
  CalendarClock,
  CalendarX,
  CircleAlert,
  CircleHelp,
  RefreshCcw,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import type { RenewalUrgency } from './renewalUrgency.ts'

/**
 * Each label leaves out what an earlier check has caught: “Within 30 days” means 15 to 30, as up
 * to 14 is critical. The Record type demands an entry for every urgency.
 */
export const urgencyLooks: Record<RenewalUrgency, { label: string; icon: Icon; ink: string }> = {
  expired: { label: 'Expired', icon: CalendarX, ink: 'text-destructive' },
  notice_overdue: { label: 'Notice passed', icon: BellRing, ink: 'text-destructive' },
  critical: { label: 'Within 14 days', icon: CircleAlert, ink: 'text-destructive' },
  urgent: { label: 'Within 30 days', icon: AlarmClock, ink: 'text-warning' },
  upcoming: { label: 'Within 90 days', icon: CalendarClock, ink: 'text-primary' },
  planned: { label: 'Later', icon: CalendarCheck, ink: 'text-muted-foreground' },
  auto_renew: { label: 'Renews itself', icon: RefreshCcw, ink: 'text-success' },
  no_date: { label: 'No end date', icon: CircleHelp, ink: 'text-muted-foreground' },
}

export function RenewalUrgencyIcon({ urgency }: { urgency: RenewalUrgency }) {
  const { icon: Icon, ink } = urgencyLooks[urgency]
  // Hidden from screen readers, so a label has to stand beside it.
  return <Icon aria-hidden className={`size-4 shrink-0 ${ink}`} />
}
