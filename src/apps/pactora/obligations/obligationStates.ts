/*
 * Defines the types and statuses of obligations and the rules that tell from a date how one
 * stands. The date rules take today as an argument and read no clock, so a caller can judge a
 * whole list by the same day. Grouping builds on them, and the cards use them for their colours.
 */
import {
  Banknote,
  CalendarCheck2,
  ChartColumn,
  Lock,
  Mail,
  Package,
  Pin,
  ScanSearch,
  ShieldCheck,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import { kindOf } from '#lib/contracts/contracts.ts'
import { addDays, type Day } from '#lib/day.ts'

export const obligationTypes: Readonly<Record<string, { icon: Icon; label: string }>> = {
  payment: { icon: Banknote, label: 'Payment' },
  delivery: { icon: Package, label: 'Delivery' },
  report: { icon: ChartColumn, label: 'Report' },
  notice: { icon: Mail, label: 'Notice' },
  insurance: { icon: ShieldCheck, label: 'Insurance' },
  audit: { icon: ScanSearch, label: 'Audit' },
  review: { icon: CalendarCheck2, label: 'Review' },
  confidentiality: { icon: Lock, label: 'Confidentiality' },
  custom: { icon: Pin, label: 'Other' },
}

/**
 * Falls back to custom for a type that isn't in the table, so that entry has to stay.
 */
export const obligationType = (type: string) =>
  kindOf(obligationTypes, type) ?? obligationTypes.custom!

/**
 * The key order is that of the status control. Verbs are for the card's menu, and overdue has none
 * because nobody moves an obligation there.
 */
export const obligationStatuses = {
  overdue: { label: 'Overdue', verb: undefined },
  upcoming: { label: 'Upcoming', verb: 'Upcoming' },
  in_progress: { label: 'In progress', verb: 'In Progress' },
  completed: { label: 'Completed', verb: 'Complete' },
  waived: { label: 'Waived', verb: 'Waive' },
} as const

export type ObligationStatus = keyof typeof obligationStatuses

interface Dated {
  status: string
  /**
   * Compared as text, which matches the calendar only for year-month-day with leading zeros. The
   * seventh day still counts as soon: on the 3rd, what is due on the 10th is soon and on the 11th
   * isn't. Null is neither past nor soon.
   */
  due_date: string | null
}

/** What is due today isn't past. */
export const isPast = ({ due_date }: Dated, today: Day) => due_date !== null && due_date < today

export const isDone = ({ status }: Dated) => status === 'completed' || status === 'waived'

/** Due within the next seven days. */
export const isDueSoon = ({ due_date }: Dated, today: Day) =>
  due_date !== null && due_date >= today && due_date <= addDays(today, 7)

/**
 * Looks at own keys only, so a name every object inherits, such as toString, doesn't pass for a
 * status.
 */
const isStatus = (status: string): status is ObligationStatus =>
  Object.hasOwn(obligationStatuses, status)

/** By status, in the order given. What nobody is at yet counts as overdue once its day has passed. */
export function groupObligations<Item extends Dated>(
  obligations: readonly Item[],
  today: Day,
): Record<ObligationStatus, Item[]> {
  // Every status has a list from the start, so callers can go through them all. The tab shows its
  // sections in this order.
  const groups: Record<ObligationStatus, Item[]> = {
    overdue: [],
    upcoming: [],
    in_progress: [],
    completed: [],
    waived: [],
  }
  // Kept apart so that rows stored as overdue come first. An upcoming A whose day has passed,
  // followed by a stored overdue B, ends up as B, A.
  const late: Item[] = []
  for (const each of obligations) {
    // An unknown status is treated as upcoming, and so can still become overdue by its date.
    const status = isStatus(each.status) ? each.status : 'upcoming'
    if (status === 'upcoming' && isPast(each, today)) late.push(each)
    else groups[status].push(each)
  }
  groups.overdue.push(...late)
  return groups
}
