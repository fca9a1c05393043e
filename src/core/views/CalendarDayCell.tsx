/*
 * Draws one day of a calendar grid: its number, a note, a button to add, the events passed as
 * children and a button for those without room. It keeps no state and decides nothing about which
 * events fit; the caller counts them and passes the result. A click on free space does the same as
 * the number's button.
 */
import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Day } from '#lib/day.ts'
import { formatDay, isWeekend } from './spans.ts'

interface CalendarDayCellProps {
  day: Day
  /**
   * Makes the cell taller, and lets an empty day say on hover that it has no events.
   */
  isWeek: boolean
  isToday: boolean
  /** Of the month before or after. */
  isOutside: boolean
  /**
   * Adds a light tint and nothing else.
   */
  isCurrentWeek: boolean
  /** Something is dragged over it. */
  isOver: boolean
  /** Room for the bars above its own events. */
  topInset: number
  /** How many events have no room. */
  more: number
  /**
   * Receives the pressed button as the anchor for whatever shows the remaining events.
   */
  onMore: (anchor: Element) => void
  /**
   * Left out, the cell has no button to add.
   */
  onAdd?: (anchor: Element) => void
  /** Beside the day's number. */
  note?: ReactNode
  /**
   * Drawn as a ring and, if onPick is given, told to screen readers as the pressed state of the
   * number.
   */
  isPicked: boolean
  /**
   * Decides whether the number is a button or plain text.
   */
  onPick?: () => void
  /**
   * An array, since its length tells whether the day is empty; a null entry would count as an
   * event.
   */
  children: ReactNode[]
}

export function CalendarDayCell({
  day,
  isWeek,
  isToday,
  isOutside,
  isCurrentWeek,
  isOver,
  topInset,
  more,
  onMore,
  onAdd,
  note,
  isPicked,
  onPick,
  children,
}: CalendarDayCellProps) {
  const weekend = isWeekend(day)
  // Made once and placed below either inside a button or bare. The slice expects a day such as
  // 2024-03-07: it takes 07, and Number drops the zero to show 7.
  const number = (
    <span
      aria-current={isToday ? 'date' : undefined}
      className={cn(
        'grid size-6 place-items-center rounded-full text-xs tabular-nums',
        (weekend || isOutside) && 'text-muted-foreground',
        isToday && 'bg-primary-fill font-semibold text-white',
      )}
    >
      {Number(day.slice(8))}
    </span>
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its number is a button with the same use.
    // biome-ignore lint/a11y/useKeyWithClickEvents: likewise.
    <div
      data-day={day}
      onClick={({ target }) => {
        // Clicks on the buttons and events inside bubble up to here. Without this check the number
        // would call onPick twice, once itself and once through the cell, which would cancel out a
        // toggle, and opening an event would pick the day too. The target may be an icon within a
        // button, hence closest.
        if (!(target as Element).closest('button, [data-event]')) onPick?.()
      }}
      className={cn(
        'group/day flex min-w-0 flex-col border-l p-1 first:border-l-0',
        isWeek ? 'min-h-50' : 'min-h-30',
        weekend && 'bg-muted/60',
        isCurrentWeek && 'bg-primary-tint/30',
        isOutside && 'bg-muted',
        isToday && 'bg-primary-tint',
        isPicked && 'ring-1 ring-primary ring-inset',
        isOver && 'bg-primary-tint ring-2 ring-primary ring-inset',
      )}
    >
      <div className="mb-1 flex h-6 items-center justify-between">
        {onPick ? (
          <button
            type="button"
            aria-pressed={isPicked}
            aria-label={formatDay(day, { month: 'long', day: 'numeric' })}
            onClick={onPick}
            className="rounded-full"
          >
            {number}
          </button>
        ) : (
          number
        )}
        {isToday && (
          <span
            aria-hidden
            className="mr-auto ml-1 size-1.5 animate-shimmer rounded-full bg-primary"
          />
        )}
        {note && (
          <span className="truncate pl-1 text-muted-foreground text-xs tabular-nums">{note}</span>
        )}
        {onAdd && (
          <button
            type="button"
            aria-label={`Add event on ${formatDay(day, { month: 'long', day: 'numeric' })}`}
            onClick={(event) => onAdd(event.currentTarget)}
            className="grid size-6 place-items-center rounded-sm text-muted-foreground not-group-hover/day:out-of-sight hover:bg-accent hover:text-foreground"
          >
            <Plus aria-hidden className="size-4" />
          </button>
        )}
      </div>
      <div style={{ paddingTop: topInset }} className="flex min-w-0 flex-col gap-0.5">
        {children}
        {more > 0 && (
          <button
            type="button"
            onClick={(event) => onMore(event.currentTarget)}
            className="min-h-6 truncate rounded-sm px-1 text-left text-muted-foreground text-xs hover:bg-accent hover:text-foreground"
          >
            +{more} <span className="max-sm:sr-only">more</span>
          </button>
        )}
        {isWeek && children.length === 0 && (
          <div className="px-1 text-muted-foreground text-xs opacity-0 group-hover/day:opacity-100">
            No events
          </div>
        )}
      </div>
    </div>
  )
}
