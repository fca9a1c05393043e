/*
 * Picks today's activities out of all records and shows them as a card with progress and a count
 * of overdue ones. Selection and order are memoized, while the counts are taken anew on each
 * render. Without an activity today the card is absent altogether.
 */
import { CalendarCheck } from 'lucide-react'
import { useMemo } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { dayOf, localToday } from '#lib/day.ts'
import { ActivityRows } from '../parts/ActivityRows.tsx'
import { useCrm } from '../records/crm.ts'

/** Today's activities, to tick off. Nothing on a day without any. */
export function TodayAgendaStrip() {
  const { activities } = useCrm()
  const today = localToday()
  const todays = useMemo(() => {
    // A cheap first cut: comparing ISO text spares most old records the costlier conversion to a
    // day. Two days back leaves room for any time zone, and `dayOf` then decides exactly.
    const near = new Date(Date.now() - 2 * 86_400_000).toISOString()
    return (
      activities
        .filter(
          ({ scheduledAt, type }) =>
            scheduledAt > near && type !== 'stage_change' && dayOf(new Date(scheduledAt)) === today,
        )
        // What is done already needs nobody's eyes.
        .sort(
          (a, b) =>
            Number(Boolean(a.completedAt)) - Number(Boolean(b.completedAt)) ||
            (a.scheduledAt < b.scheduledAt ? -1 : 1),
        )
    )
  }, [activities, today])
  // Placed after the hooks, which must run on every render, and before the division for the bar:
  // past this point the length is at least 1, so 1 done of 4 gives 25%.
  if (todays.length === 0) return null
  const done = todays.filter(({ completedAt }) => completedAt).length
  const now = new Date().toISOString()
  // Of today's activities only, so an open one from yesterday is not counted.
  const overdue = todays.filter((each) => !each.completedAt && each.scheduledAt < now).length
  return (
    <Card className="shrink-0 p-3">
      <header className="flex items-center gap-2">
        <CalendarCheck aria-hidden className="size-4 text-muted-foreground" />
        <h2 className="font-medium">Today's Agenda</h2>
        <span className="ml-auto text-success text-xs">
          {done}/{todays.length} done
        </span>
        {overdue > 0 && <span className="text-destructive text-xs">{overdue} overdue</span>}
      </header>
      <div className="my-2 h-1 overflow-hidden rounded-full bg-accent">
        <div
          className="h-full bg-success transition-[width] duration-200"
          style={{ width: `${(done / todays.length) * 100}%` }}
        />
      </div>
      <div className="max-h-44 overflow-y-auto">
        <ActivityRows activities={todays} empty="" hasDays={false} />
      </div>
    </Card>
  )
}
