import type { MailThread } from '../records/mail.ts'

const labels = ['Today', 'Yesterday', 'This Week', 'Earlier'] as const
export type DateGroup = (typeof labels)[number]
export type ThreadGroup = DateGroup | 'Pinned'

const dayOf = (date: Date, days = 0) =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + days).getTime()

/** The group of a time, as its reader's calendar has it. Weeks begin on Monday. */
export function dateGroupLabel(time: string | null, now: Date): DateGroup {
  const at = new Date(time ?? '')
  if (Number.isNaN(at.getTime())) return 'Earlier'
  const day = dayOf(at)
  if (day === dayOf(now)) return 'Today'
  if (day === dayOf(now, -1)) return 'Yesterday'
  const monday = -((now.getDay() + 6) % 7)
  return day >= dayOf(now, monday) && day < dayOf(now, monday + 7) ? 'This Week' : 'Earlier'
}

export type ThreadListItem =
  | { type: 'header'; label: ThreadGroup; count: number }
  | { type: 'thread'; thread: MailThread; pinned: boolean }

/** Threads under the days on which they came, in their given order; those that are pinned stand above. */
export function groupThreads(threads: readonly MailThread[], now: Date): ThreadListItem[] {
  const groups = Map.groupBy(
    threads,
    (thread): ThreadGroup => (thread.is_pinned ? 'Pinned' : dateGroupLabel(thread.listed_at, now)),
  )
  return (['Pinned', ...labels] as const).flatMap((label): ThreadListItem[] => {
    const group = groups.get(label) ?? []
    if (group.length === 0) return []
    const items = group.map((thread) => ({
      type: 'thread' as const,
      thread,
      pinned: label === 'Pinned',
    }))
    return [{ type: 'header', label, count: group.length }, ...items]
  })
}
