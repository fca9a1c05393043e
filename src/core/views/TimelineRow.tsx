import { ArrowLeft, ArrowRight, GripVertical } from 'lucide-react'
import { memo, type RefObject } from 'react'
import { cn } from '#core/ui/cn.ts'
import { type Day, daysBetween } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import type { ClickKeys } from './Board.tsx'
import { pointOf } from './BoardColumnView.tsx'
import { fillOf, tintOf } from './CalendarEventCard.tsx'
import { formatSpan, type Span, shiftSpan } from './spans.ts'
import type { TimelineItem, TimelineProps } from './Timeline.tsx'
import { barOf, type Scale } from './timelineScale.ts'
import { useDayDrag } from './useDayDrag.ts'

interface TimelineRowProps {
  item: TimelineItem
  index: number
  height: number
  scale: Scale
  names: number
  /** Where the bar lies when it is out of sight. */
  seen: 'before' | 'after' | undefined
  /** The timeline was just opened. */
  isFresh: boolean
  canChange: boolean
  canResize: boolean
  latest: RefObject<TimelineProps>
  scroller: RefObject<HTMLElement | null>
  onShow: (day: Day) => void
}

/** One lane with its bar. */
export const TimelineRow = memo(function TimelineRow({
  item,
  index,
  height,
  scale,
  names,
  seen,
  isFresh,
  canChange,
  canResize,
  latest,
  scroller,
  onShow,
}: TimelineRowProps) {
  const { id, title, span } = item
  const { drag, press, wasDragged } = useDayDrag({
    dayWidth: () => scale.dayWidth,
    onDone: (part, days) => latest.current.onChange?.(id, part, days),
    scroller,
  })
  const shown = span && drag ? shiftSpan(span, drag.part, drag.days) : span
  const Arrow = seen === 'before' ? ArrowLeft : ArrowRight
  if (item.isHeading) {
    return (
      <div style={{ top: index * height, height }} className="absolute inset-x-0 border-b bg-muted">
        <h4 className="sticky left-0 w-fit max-w-80 truncate px-3 pt-5.5 font-semibold">{title}</h4>
      </div>
    )
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu is in the bar's row as well.
    <div
      style={{ top: index * height, height }}
      className={cn(
        'group/lane absolute inset-x-0 flex contain-strict',
        index % 2 === 1 && 'bg-muted/50',
        drag && 'bg-primary-tint',
      )}
      onContextMenu={(event) => {
        if (!latest.current.onMenu) return
        event.preventDefault()
        latest.current.onMenu(id, pointOf(event))
      }}
    >
      {names > 0 && (
        <button
          type="button"
          tabIndex={-1}
          title={title}
          onClick={() => latest.current.onOpen(id)}
          style={{ width: names }}
          className={cn(
            'sticky left-0 z-10 shrink-0 truncate border-r px-3 text-left hover:text-primary',
            index % 2 === 1 ? 'bg-muted' : 'bg-card',
          )}
        >
          {title}
        </button>
      )}
      {span && seen && !drag && (
        <button
          type="button"
          tabIndex={-1}
          aria-label={`Show ${title}`}
          title={formatSpan(span)}
          onClick={() => onShow(span.start)}
          style={seen === 'before' ? { left: names + 4 } : { left: 'calc(100cqw - 2rem)' }}
          className="sticky z-5 my-auto grid size-6 shrink-0 place-items-center rounded-sm border bg-card text-muted-foreground hover:text-foreground"
        >
          <Arrow aria-hidden className="size-3.5" />
        </button>
      )}
      {shown && (
        <TimelineBar
          title={title}
          span={shown}
          color={item.color}
          id={id}
          bar={barOf(scale, shown)}
          names={names}
          isDragged={drag !== undefined}
          delay={isFresh && index < 20 ? index * 30 : undefined}
          onPress={canChange ? press : undefined}
          canResize={canChange && canResize}
          onOpen={(keys) => !wasDragged.current && latest.current.onOpen(id, keys)}
          isSelected={item.isSelected}
          isFilled={item.isFilled}
          state={item.state}
          laneHeight={height}
        />
      )}
    </div>
  )
})

interface TimelineBarProps {
  id: string
  title: string
  span: Span
  color: string | undefined
  bar: { left: number; width: number }
  names: number
  isDragged: boolean
  delay: number | undefined
  onPress?: ReturnType<typeof useDayDrag>['press']
  canResize: boolean
  onOpen: (keys: ClickKeys) => void
  isSelected: boolean | undefined
  isFilled: boolean | undefined
  state: TimelineItem['state']
  laneHeight: number
}

function TimelineBar({
  id,
  title,
  span,
  color = 'var(--primary)',
  bar,
  names,
  isDragged,
  delay,
  onPress,
  canResize,
  onOpen,
  isSelected,
  isFilled,
  state,
  laneHeight,
}: TimelineBarProps) {
  const days = plural(daysBetween(span.start, span.end) + 1, 'day')
  const handle = (part: 'start' | 'end') => (
    <span
      aria-hidden
      title={part === 'start' ? 'Resize start' : 'Resize end'}
      onPointerDown={(event) => onPress?.(event, part)}
      className={cn(
        'absolute inset-y-0 w-2.5 cursor-ew-resize not-group-hover/bar:out-of-sight pointer-coarse:hidden',
        'after:absolute after:left-1 after:w-0.5 after:rounded-full',
        isFilled
          ? 'after:inset-y-1.5 after:bg-white/80'
          : 'after:inset-y-2.5 after:bg-foreground/50',
        part === 'start' ? '-left-0.5' : '-right-0.5',
      )}
    />
  )
  return (
    <div
      style={{
        left: names + bar.left,
        top: (laneHeight - (isFilled ? 24 : 36)) / 2,
        // A day is thinner than a hair where years are shown.
        width: Math.max(bar.width, 5),
        animationDelay: delay === undefined ? undefined : `${delay}ms`,
      }}
      className={cn(
        'group/bar absolute',
        isFilled ? 'h-6' : 'h-9',
        delay !== undefined && 'animate-rise',
        isDragged && 'z-5 drop-shadow-md',
      )}
    >
      <button
        type="button"
        data-bar={id}
        aria-label={`${title}, ${formatSpan(span)}, ${days}`}
        onPointerDown={(event) => onPress?.(event, 'whole')}
        onClick={onOpen}
        style={
          state === 'proposed'
            ? { borderColor: fillOf(color) }
            : state === 'over'
              ? { background: tintOf(color, 30), borderColor: 'transparent' }
              : isFilled
                ? { background: fillOf(color), borderColor: 'transparent' }
                : { background: tintOf(color, 24), borderColor: tintOf(color, 50) }
        }
        className={cn(
          'flex size-full select-none items-center overflow-clip rounded-md border text-left',
          onPress ? 'cursor-grab' : 'cursor-default',
          isDragged && 'cursor-grabbing',
          isFilled && 'text-white text-xs',
          state === 'proposed' && 'border-dashed text-foreground',
          state === 'over' && 'text-muted-foreground',
          (isDragged || isSelected) && 'ring-2 ring-primary ring-offset-1 ring-offset-card',
        )}
      >
        {!isFilled && (
          <span aria-hidden style={{ background: color }} className="h-full w-1 shrink-0" />
        )}
        {bar.width > 40 && (
          <span style={{ left: names + 8 }} className="sticky min-w-0 truncate px-2">
            {title}
          </span>
        )}
        {onPress && bar.width > 90 && (
          <GripVertical
            aria-hidden
            // Until then, the title has its room.
            className="mr-2 ml-auto hidden size-3.5 shrink-0 opacity-70 group-hover/bar:block"
          />
        )}
      </button>
      {canResize && handle('start')}
      {canResize && handle('end')}
    </div>
  )
}
