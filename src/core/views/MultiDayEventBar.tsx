import { useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import {
  type CalendarItem,
  EventButton,
  type EventLook,
  fillOf,
  tintOf,
} from './CalendarEventCard.tsx'
import type { SpanPart, WeekSegment } from './spans.ts'
import { useDayDrag } from './useDayDrag.ts'

interface MultiDayEventBarProps extends EventLook {
  segment: WeekSegment<CalendarItem>
  top: number
  isDragged: boolean
  onResize?: (id: string, part: SpanPart, days: number) => void
}

/** The part of a longer event that lies in one week. */
export function MultiDayEventBar({
  segment,
  top,
  isDragged,
  onResize,
  onOpen,
  ...look
}: MultiDayEventBarProps) {
  const { item, startCol, span, isStart, isEnd } = segment
  const box = useRef<HTMLDivElement>(null)
  const { drag, press, wasDragged } = useDayDrag({
    dayWidth: () => {
      const width = box.current?.getBoundingClientRect().width ?? 0
      return width / (span || 1)
    },
    onDone: (part, days) => onResize?.(item.id, part, days),
  })
  // Within this week it follows the pointer; the rest is drawn once it is let go.
  const by = drag?.days ?? 0
  const from = drag?.part === 'start' ? Math.min(startCol + by, startCol + span - 1) : startCol
  const to = drag?.part === 'end' ? Math.max(startCol + span + by, startCol + 1) : startCol + span
  const [first, end] = [Math.max(0, from), Math.min(7, to)]
  const handle = (part: 'start' | 'end') => (
    <span
      aria-hidden
      title={part === 'start' ? 'Resize start' : 'Resize end'}
      onPointerDown={(event) => press(event, part)}
      className={cn(
        'absolute inset-y-0 w-2 cursor-ew-resize not-group-hover/bar:out-of-sight pointer-coarse:hidden',
        'after:absolute after:inset-y-1 after:left-0.75 after:w-0.5 after:rounded-full after:bg-foreground/40',
        part === 'start' ? 'left-0' : 'right-0',
      )}
    />
  )
  return (
    <div
      ref={box}
      style={{ top, left: `${(first / 7) * 100}%`, width: `${((end - first) / 7) * 100}%` }}
      className={cn('group/bar absolute h-5 px-0.5', isDragged && 'opacity-40', drag && 'z-10')}
    >
      <EventButton
        {...look}
        item={item}
        onOpen={(id, keys) => !wasDragged.current && onOpen(id, keys)}
        className="size-full"
      >
        <span
          title={item.title}
          style={
            item.isFilled
              ? { background: fillOf(item.color), borderColor: 'transparent' }
              : { background: tintOf(item.color, 26), borderColor: item.color ?? 'var(--primary)' }
          }
          className={cn(
            'block size-full truncate border-y px-1.5 text-left text-xs leading-4.5',
            item.isFilled && 'font-bold text-white',
            isStart && 'rounded-l-md border-l-3',
            isEnd && 'rounded-r-md border-r',
            item.isSelected && 'ring-2 ring-primary',
          )}
        >
          {(isStart || item.isFilled || item.isNamedEachWeek) && item.title}
        </span>
      </EventButton>
      {onResize && isStart && handle('start')}
      {onResize && isEnd && handle('end')}
    </div>
  )
}
