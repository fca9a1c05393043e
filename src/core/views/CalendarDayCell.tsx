import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Day } from '#lib/day.ts'
import { formatDay, isWeekend } from './spans.ts'

interface CalendarDayCellProps {
  day: Day
  isWeek: boolean
  isToday: boolean
  /** Of the month before or after. */
  isOutside: boolean
  isCurrentWeek: boolean
  /** Something is dragged over it. */
  isOver: boolean
  /** Room for the bars above its own events. */
  topInset: number
  /** How many events have no room. */
  more: number
  onMore: (anchor: Element) => void
  onAdd?: (anchor: Element) => void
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
  children,
}: CalendarDayCellProps) {
  const weekend = isWeekend(day)
  return (
    <div
      data-day={day}
      className={cn(
        'group/day flex min-w-0 flex-col border-l p-1 first:border-l-0',
        isWeek ? 'min-h-50' : 'min-h-30',
        weekend && 'bg-muted/60',
        isCurrentWeek && 'bg-primary-tint/30',
        isOutside && 'bg-muted',
        isToday && 'bg-primary-tint',
        isOver && 'bg-primary-tint ring-2 ring-primary ring-inset',
      )}
    >
      <div className="mb-1 flex h-6 items-center justify-between">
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
        {isToday && (
          <span
            aria-hidden
            className="mr-auto ml-1 size-1.5 animate-shimmer rounded-full bg-primary"
          />
        )}
        {onAdd && (
          <button
            type="button"
            aria-label={`Add event on ${formatDay(day, { month: 'long', day: 'numeric' })}`}
            onClick={(event) => onAdd(event.currentTarget)}
            className="grid size-6 place-items-center rounded-sm text-muted-foreground opacity-0 hover:bg-accent hover:text-foreground focus-visible:opacity-100 group-hover/day:opacity-100"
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
            className="truncate rounded-sm px-1 text-left text-muted-foreground text-xs hover:bg-accent hover:text-foreground"
          >
            +{more} more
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
