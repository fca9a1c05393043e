import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeInWords } from '#core/ui/notation.ts'
import type { Day } from '#lib/day.ts'
import { capitalize } from '#lib/text.ts'
import { CALENDAR_EVENT_TYPES, type CalendarEvent, dayInUtc } from './calendarEvents.ts'

const heading = (day: Day) =>
  // Noon, so that no time zone moves it.
  writeInWords(`${day}T12:00:00`, {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
  })

interface CalendarAgendaProps {
  events: readonly CalendarEvent[]
  onSelectDate: (day: Day) => void
}

/** Events day by day. */
export function CalendarAgenda({ events, onSelectDate }: CalendarAgendaProps) {
  const days = [...new Set(events.map(({ date }) => date))].sort()
  const today = dayInUtc(new Date())
  return (
    <div className="flex flex-col gap-5">
      {days.map((day) => (
        <section key={day}>
          <h3 className="mb-1.5 flex items-center gap-2 font-medium">
            {heading(day)}
            {day === today && <Badge tone="outline">Today</Badge>}
          </h3>
          <ul className="divide-y rounded-lg border bg-card">
            {events
              .filter(({ date }) => date === day)
              .map((event) => (
                <li key={event.id}>
                  <button
                    type="button"
                    onClick={() => onSelectDate(day)}
                    className="flex min-h-11 w-full items-center gap-3 px-3 py-2 text-left hover:bg-muted"
                  >
                    <EventIcon type={event.type} />
                    <span className="min-w-0 flex-1">
                      <span className="block truncate">{event.title}</span>
                      <span className="text-muted-foreground text-xs">
                        {[
                          CALENDAR_EVENT_TYPES[event.type].label,
                          event.time,
                          capitalize(event.priority),
                        ]
                          .filter(Boolean)
                          .join(' · ')}
                      </span>
                    </span>
                    {event.status === 'overdue' && <Badge tone="destructive">Overdue</Badge>}
                  </button>
                </li>
              ))}
          </ul>
        </section>
      ))}
    </div>
  )
}

export function EventIcon({ type }: Pick<CalendarEvent, 'type'>) {
  const { icon: Icon, color } = CALENDAR_EVENT_TYPES[type]
  return (
    <span className={cn('grid size-7 shrink-0 place-items-center rounded-md', color)}>
      <Icon aria-hidden className="size-4" />
    </span>
  )
}
