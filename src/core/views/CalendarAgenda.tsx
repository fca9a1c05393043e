/*
 * Lists days one below the other, each with its name, an optional note and its events as cards.
 * The days are first reduced to those worth showing, then each is drawn from what eventsOf returns
 * for it. It holds no state; opening, menus and adding go out through callbacks.
 */
import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { CalendarEventCard, type CalendarItem, type EventLook } from './CalendarEventCard.tsx'
import { formatDay } from './spans.ts'

interface CalendarAgendaProps extends Pick<EventLook, 'onOpen' | 'onMenu'> {
  days: readonly Day[]
  /**
   * Can be called twice for a day in one render, once to filter and once to draw, so it should be
   * cheap and give the same answer both times.
   */
  eventsOf: (day: Day) => readonly CalendarItem[]
  /**
   * Its result appears just on days that have events.
   */
  renderNote?: (day: Day) => ReactNode
  /**
   * The anchor is the pressed button, so that something can open beside it.
   */
  onAdd?: (day: Day, anchor: Element) => void
}

/** The days of a calendar below each other, for a phone: no word has room in a seventh of its width. */
export function CalendarAgenda({
  days,
  eventsOf,
  renderNote,
  onAdd,
  ...look
}: CalendarAgendaProps) {
  // Read at each render; nothing here renders again at midnight by itself.
  const today = localToday()
  // Without a way to add something, days on which nothing happens say nothing.
  const shown = days.filter((day) => onAdd || day === today || eventsOf(day).length > 0)
  return (
    <ul className="divide-y rounded-lg border bg-card">
      {shown.map((day) => {
        // Can be empty here, for today or when onAdd is given; the day's name is then drawn muted,
        // or in the primary colour if it is today.
        const events = eventsOf(day)
        const name = formatDay(day, { weekday: 'long', month: 'short', day: 'numeric' })
        return (
          <li key={day} className="flex flex-col gap-1 px-3 py-1.5">
            <div className="flex min-h-7 items-center gap-2">
              <h3
                className={cn(
                  'flex-1 font-medium',
                  events.length === 0 && 'font-normal text-muted-foreground',
                  day === today && 'text-primary',
                )}
              >
                {name}
              </h3>
              {events.length > 0 && (
                <span className="text-muted-foreground text-xs tabular-nums">
                  {renderNote?.(day)}
                </span>
              )}
              {onAdd && (
                <IconButton
                  icon={Plus}
                  size="icon-sm"
                  label={`Add event on ${name}`}
                  onClick={(event) => onAdd(day, event.currentTarget)}
                />
              )}
            </div>
            {events.map((item) => (
              <CalendarEventCard key={item.id} {...look} item={item} hasFullTitle />
            ))}
          </li>
        )
      })}
    </ul>
  )
}
