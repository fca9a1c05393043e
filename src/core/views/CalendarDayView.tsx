/*
 * Shows one or more days side by side as columns of 24 hours, with events placed by their minute
 * and length. The outer component draws the sticky headings and hour names and sets the first
 * scroll position; each DayColumn filters out its own events, shares its width among overlapping
 * ones and handles clicks and drops on its hours. A dragged event travels as its id in the drag
 * data, so it can be dropped in another column without shared state. All vertical positions derive
 * from hourHeight.
 */
import { Plus } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { type Day, localToday } from '#lib/day.ts'
import type { ClickKeys, MenuAnchor } from './Board.tsx'
import { pointOf } from './BoardColumnView.tsx'
import { EventFace } from './CalendarEventCard.tsx'
import { placeEvents, type TimedEvent } from './placeEvents.ts'
import { formatDay } from './spans.ts'

export interface DayEvent extends TimedEvent {
  day: Day
  title: string
  color?: string
  isSelected?: boolean
  isFilled?: boolean
  /** How long it takes; one that doesn't say is as high as its title. */
  minutes?: number
}

interface CalendarDayViewProps {
  /** One day, or those of a week. */
  days: readonly Day[]
  /**
   * May hold events of other days; each column takes its own, and those outside days are ignored.
   */
  events: readonly DayEvent[]
  /**
   * The click event itself is passed as keys, so the caller can see which modifier keys were held.
   */
  onRowClick: (id: string, keys?: ClickKeys) => void
  onMenu?: (id: string, anchor: MenuAnchor) => void
  /** Without them, nothing can be added or moved. */
  onAddEvent?: (day: Day, hour: number) => void
  /**
   * Gets the hour of the row dropped on, without minutes. Its absence also makes events
   * undraggable.
   */
  onDropEvent?: (id: string, day: Day, hour: number) => void
}

/**
 * Pixels for an hour. An event at minute 570, half past nine, starts at 9.5 * 52 = 494, and one of
 * 60 minutes is 52 - 2 = 50 high, which leaves a thin gap before the next.
 */
const hourHeight = 52
/**
 * The least height of an event in pixels. One of 15 minutes would get 13 - 2 = 11 and is raised to
 * 28, as is one without a length.
 */
const eventHeight = 28
/** Narrower, an event shows nothing of its title. */
const leastWidth = 110
const hours = Array.from({ length: 24 }, (_, hour) => hour)

/**
 * The remainder is 0 at midnight and noon, and || turns it into 12: 0 gives 12 AM, 12 gives 12 PM
 * and 13 gives 1 PM.
 */
const hourName = (hour: number) => `${hour % 12 || 12} ${hour < 12 ? 'AM' : 'PM'}`

/** Days with their hours, and events at their times. */
export function CalendarDayView({ days, ...props }: CalendarDayViewProps) {
  const today = localToday()
  const scroller = useRef<HTMLDivElement>(null)
  // Minutes after midnight of the earliest event shown, but at most 480, eight o'clock. That value
  // also keeps Math.min from returning Infinity when there are no events.
  const first = Math.min(
    8 * 60,
    ...props.events.filter(({ day }) => days.includes(day)).map(({ minute }) => minute),
  )
  // The effect depends on the first day alone, so going to another week scrolls again, while
  // changing the number of days from the same start doesn't.
  const shown = days[0]
  // The first event or the working day, rather than the night before it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: an event that moves scrolls nothing.
  useEffect(() => {
    // Half an hour of room stays above: 480 gives (8 - 0.5) * 52 = 390. An event just after
    // midnight gives a negative number, which the browser treats as 0.
    scroller.current?.scrollTo({ top: (first / 60 - 0.5) * hourHeight })
  }, [shown])
  return (
    <div
      ref={scroller}
      className="h-[min(40rem,68vh)] overflow-auto rounded-lg border bg-card text-sm"
    >
      <div className="sticky top-0 z-20 flex min-w-fit border-b bg-card">
        <div className="sticky left-0 z-10 w-14 shrink-0 border-r bg-card" />
        {days.map((day) => (
          <div
            key={day}
            className={cn(
              'flex flex-1 items-center gap-2 border-r px-2 py-1.5 last:border-r-0',
              day === today && 'bg-primary-tint',
            )}
          >
            <span
              aria-current={day === today ? 'date' : undefined}
              className={cn(
                'grid size-7 shrink-0 place-items-center rounded-full font-semibold tabular-nums',
                day === today && 'bg-primary-fill text-white',
              )}
            >
              {Number(day.slice(8))}
            </span>
            <span className="truncate">
              {formatDay(day, { weekday: days.length > 1 ? 'short' : 'long' })}
              {days.length === 1 && (
                <span className="block text-muted-foreground text-xs">
                  {formatDay(day, { month: 'long', year: 'numeric' })}
                </span>
              )}
            </span>
          </div>
        ))}
      </div>
      <div className="relative flex min-w-fit" style={{ height: 24 * hourHeight }}>
        <div className="sticky left-0 z-10 w-14 shrink-0 border-r bg-card">
          {hours.slice(1).map((hour) => (
            <span
              key={hour}
              style={{ top: hour * hourHeight - 8 }}
              className="absolute right-2 text-2xs text-muted-foreground"
            >
              {hourName(hour)}
            </span>
          ))}
        </div>
        {days.map((day) => (
          <DayColumn key={day} day={day} isToday={day === today} {...props} />
        ))}
      </div>
    </div>
  )
}

/**
 * Takes the events of all days unfiltered, as they were passed to the view.
 */
interface DayColumnProps extends Omit<CalendarDayViewProps, 'days'> {
  day: Day
  isToday: boolean
}

/**
 * Hour rows and events are siblings, with the events laid over the rows by absolute position, so a
 * click on an event doesn't reach the row beneath and add another. In the second of two lanes an
 * event starts at 50% and is 50% less 2 pixels wide.
 */
function DayColumn({
  day,
  isToday,
  events,
  onRowClick,
  onMenu,
  onAddEvent,
  onDropEvent,
}: DayColumnProps) {
  // The hour being dragged over, or undefined; midnight is 0, so it must not be tested for truth.
  const [over, setOver] = useState<number>()
  // The second argument is the least height turned into minutes, 28 / 52 * 60 or about 32, because
  // a short event covers that much of the column however soon it ends.
  const { placed, laneCount } = placeEvents(
    events.filter((event) => event.day === day),
    (eventHeight / hourHeight) * 60,
  )
  // Taken at render, so the line for the present time stays where it is until the column renders
  // again.
  const now = new Date()
  return (
    <div
      style={{ minWidth: laneCount * leastWidth }}
      className="relative flex-1 border-r last:border-r-0"
    >
      {hours.map((hour) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: its button does the same by keyboard.
        // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
        <div
          key={hour}
          style={{ height: hourHeight }}
          onClick={() => onAddEvent?.(day, hour)}
          onDragOver={(event) => {
            // Returning before preventDefault leaves the browser to refuse the drop, which is its
            // default for an element.
            if (!onDropEvent) return
            event.preventDefault()
            // Has to be allowed by the effectAllowed set at the start of the drag, or the drop is
            // refused.
            event.dataTransfer.dropEffect = 'move'
            setOver(hour)
          }}
          onDragLeave={() => setOver(undefined)}
          onDrop={(event) => {
            event.preventDefault()
            // No dragleave follows a drop, so the highlight has to be removed here.
            setOver(undefined)
            const id = event.dataTransfer.getData('text/plain')
            // A drag that carries no text gives an empty id and is ignored.
            if (id) onDropEvent?.(id, day, hour)
          }}
          className={cn('group/slot border-b', over === hour && 'bg-primary-tint')}
        >
          {onAddEvent && (
            <button
              type="button"
              aria-label={`Add event on ${formatDay(day, { month: 'long', day: 'numeric' })} at ${hourName(hour)}`}
              onClick={(event) => {
                // The hour row around the button adds an event on click too, and would do so a
                // second time.
                event.stopPropagation()
                onAddEvent(day, hour)
              }}
              className="absolute right-1 z-5 mt-1 grid size-6 place-items-center rounded-sm text-muted-foreground not-group-hover/slot:out-of-sight pointer-coarse:hidden hover:bg-accent"
            >
              <Plus aria-hidden className="size-4" />
            </button>
          )}
        </div>
      ))}
      {placed.map((event) => (
        <button
          key={event.id}
          type="button"
          draggable={onDropEvent !== undefined}
          onDragStart={({ dataTransfer }) => {
            // The type must be the same one that the drop handler reads.
            dataTransfer.setData('text/plain', event.id)
            dataTransfer.effectAllowed = 'move'
          }}
          onClick={(click) => onRowClick(event.id, click)}
          onContextMenu={(press) => {
            // Without a menu of its own, the event keeps the browser's.
            if (!onMenu) return
            press.preventDefault()
            onMenu(event.id, pointOf(press))
          }}
          style={{
            top: (event.minute / 60) * hourHeight,
            height: Math.max(((event.minutes ?? 0) / 60) * hourHeight - 2, eventHeight),
            left: `${(event.lane / laneCount) * 100}%`,
            width: `calc(${100 / laneCount}% - 2px)`,
          }}
          className="absolute z-5 flex items-stretch overflow-hidden rounded-sm p-px"
        >
          <EventFace item={{ ...event, time: undefined, start: day, end: day }} />
        </button>
      ))}
      {isToday && (
        <div
          aria-hidden
          style={{ top: (now.getHours() + now.getMinutes() / 60) * hourHeight }}
          className="pointer-events-none absolute inset-x-0 z-10 h-0.5 bg-destructive"
        >
          <span className="absolute -top-1 -left-1 size-2.5 rounded-full bg-destructive" />
        </div>
      )}
    </div>
  )
}
