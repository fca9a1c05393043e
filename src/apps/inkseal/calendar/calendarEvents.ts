import { Bell, CircleCheck, Clock, FilePlus, Flag, PenLine } from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import type { Day } from '#lib/day.ts'
import { isWaiting, type SigningDocument } from '../records/documents.ts'

type CalendarEventType = 'expiry' | 'deadline' | 'signed' | 'completed' | 'created' | 'reminder'

export interface CalendarEvent {
  id: string
  title: string
  date: Day
  type: CalendarEventType
  status: 'overdue' | 'today' | 'upcoming' | 'done'
  documentId: string
  priority: string
  time?: string
}

export const CALENDAR_EVENT_TYPES: Record<
  CalendarEventType,
  { label: string; color: string; icon: Icon }
> = {
  expiry: { label: 'Expiry', color: 'bg-destructive-tint text-destructive', icon: Clock },
  deadline: { label: 'Deadline', color: 'bg-warning-tint text-warning', icon: Flag },
  signed: { label: 'Signed', color: 'bg-primary-tint text-primary', icon: PenLine },
  completed: { label: 'Completed', color: 'bg-success-tint text-success', icon: CircleCheck },
  created: {
    label: 'Created',
    color: 'bg-sky-500/15 text-sky-800 dark:text-sky-300',
    icon: FilePlus,
  },
  reminder: {
    label: 'Reminder',
    color: 'bg-violet-500/15 text-violet-700 dark:text-violet-300',
    icon: Bell,
  },
}

/** Everything on the calendar is a day of UTC, as the stored times are. */
export const dayInUtc = (moment: Date): Day => moment.toISOString().slice(0, 10)

const dayLength = 86_400_000

/** What the calendar shows of the agreements, by day; those of one day keep the agreements' order. */
export function buildCalendarEvents(
  documents: readonly Pick<
    SigningDocument,
    'id' | 'title' | 'status' | 'priority' | 'expires_at' | 'completed_at' | 'created_at'
  >[],
  now = new Date(),
): CalendarEvent[] {
  const today = dayInUtc(now)
  const events = documents.flatMap((document): CalendarEvent[] => {
    const { id, title, status, expires_at, completed_at, created_at } = document
    const about = { documentId: id, title, priority: '' }
    const found: CalendarEvent[] = []
    const left = expires_at ? Date.parse(expires_at) - now.getTime() : 0
    if (expires_at) {
      const date = expires_at.slice(0, 10)
      const isOverdue = left < 0 && status !== 'completed'
      found.push({
        ...about,
        id: `exp-${id}`,
        date,
        type: 'expiry',
        status: isOverdue ? 'overdue' : date === today ? 'today' : 'upcoming',
        priority: document.priority ?? '',
      })
    }
    if (completed_at) {
      const date = completed_at.slice(0, 10)
      found.push({ ...about, id: `done-${id}`, date, type: 'completed', status: 'done' })
    }
    const date = created_at.slice(0, 10)
    found.push({ ...about, id: `created-${id}`, date, type: 'created', status: 'done' })
    if (isWaiting(status) && left > 0 && left <= 3 * dayLength) {
      found.push({
        ...about,
        id: `rem-${id}`,
        title: `Reminder: ${title}`,
        date: today,
        type: 'reminder',
        status: 'today',
        priority: 'high',
      })
    }
    return found
  })
  return events.sort((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0))
}
