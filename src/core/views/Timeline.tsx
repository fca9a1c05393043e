import { useVirtualizer } from '@tanstack/react-virtual'
import {
  type KeyboardEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { cn } from '#core/ui/cn.ts'
import { useWidth } from '#core/ui/useWidth.ts'
import { addDays, type Day, localToday } from '#lib/day.ts'
import type { ClickKeys, MenuAnchor } from './Board.tsx'
import type { Span, SpanPart } from './spans.ts'
import { TimelineColumns } from './TimelineColumns.tsx'
import { TimelineDateHeader } from './TimelineDateHeader.tsx'
import { TimelineRow } from './TimelineRow.tsx'
import { TimelineTip } from './TimelineTip.tsx'
import { TimelineToolbar } from './TimelineToolbar.tsx'
import {
  leftOf,
  openingDay,
  scaleAround,
  todayLeft,
  type Zoom,
  zoomLevels,
} from './timelineScale.ts'

export interface TimelineItem {
  id: string
  title: string
  /** Nothing where no day is known; the lane stays empty then. */
  span?: Span
  color?: string
  isSelected?: boolean
  /** A slim bar in its full colour, with its title in white. */
  isFilled?: boolean
  /** An outline for what nobody has set a day for, and a mere tint for what is over. */
  state?: 'proposed' | 'over'
  /** Names the lanes below it and has no bar. */
  isHeading?: boolean
}

export interface TimelineProps {
  label: string
  /** One lane each. Pass the same list until one of them changes. */
  items: readonly TimelineItem[]
  onOpen: (id: string, keys?: ClickKeys) => void
  onMenu?: (id: string, anchor: MenuAnchor) => void
  /** A bar was moved as a whole or pulled at one end. Without it, bars stay where they are. */
  onChange?: (id: string, part: SpanPart, days: number) => void
  /** False where a bar has no end of its own. */
  canResize?: boolean
  /** From the closest to the widest; days, weeks and months where nothing is said. */
  zooms?: readonly Zoom[]
  /** How many pixels a day takes up, where it differs from the usual. */
  dayWidths?: Partial<Record<Zoom, number>>
  /** Lanes and their names, in pixels, where they differ from the usual. */
  lanes?: { height: number; names: number }
  /** One named column for each day, week, month, quarter or year, in place of months over days. */
  hasColumns?: boolean
  className?: string
}

const usualZooms: readonly Zoom[] = ['day', 'week', 'month']

const levelOf = (zoom: Zoom) => zoomLevels.find(({ key }) => key === zoom)!

/** A narrow timeline leaves the names to the bars. */
const usualLanes = { height: 48, names: 168 }
/** The current day stands this far from the left, with a little of what was before it. */
const leadOf = (room: number) => Math.max(48, Math.round(room / 4))
/** Below the last lane, for the word at the foot of today's line. */
const footHeight = 20

/**
 * Bars over days, one lane for each thing. They are dragged and pulled at their ends, or moved with Ctrl
 * or ⌘ and the arrows, with Shift as well at their end. Only lanes in view are drawn.
 */
export function Timeline(props: TimelineProps) {
  const { label, items, canResize = true, zooms = usualZooms, hasColumns, className } = props
  const { height: laneHeight, names: namesWidth } = props.lanes ?? usualLanes
  const widthOf = (level: Zoom) => props.dayWidths?.[level] ?? levelOf(level).dayWidth
  const today = localToday()
  const [current, setCurrent] = useState<Day>(() =>
    openingDay(
      items.flatMap(({ span }) => span ?? []),
      today,
    ),
  )
  const [zoom, setZoom] = useState<Zoom>('week')
  const { step } = levelOf(zoom)
  const dayWidth = widthOf(zoom)
  const [scale, setScale] = useState(() => scaleAround(current, dayWidth))
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const scrollerRef = useRef<HTMLDivElement>(null)
  scrollerRef.current = scroller
  const room = useWidth(scroller)
  const names = room > 560 ? namesWidth : 0
  const latest = useRef(props)
  latest.current = props

  /** The day that is to stand a little right of the names once the scale is drawn. */
  const target = useRef<Day | undefined>(current)
  const show = useCallback(
    (day: Day, width = dayWidth) => {
      setCurrent(day)
      target.current = day
      setScale(scaleAround(day, width))
    },
    [dayWidth],
  )
  useLayoutEffect(() => {
    if (!scroller || room === 0 || target.current === undefined) return
    scroller.scrollLeft = leftOf(scale, target.current) - leadOf(room - names)
    target.current = undefined
  }, [scroller, room, names, scale])

  /** What is in sight, in steps that keep scrolling from drawing at every pixel. */
  const [seen, setSeen] = useState<Span>()
  const look = useCallback(() => {
    // Before the wanted day stands in its place, nothing that is seen counts.
    if (!scroller || target.current !== undefined) return
    const { scrollLeft, clientWidth } = scroller
    const end = scale.dayCount * scale.dayWidth
    const first = addDays(scale.timelineStart, Math.floor(scrollLeft / scale.dayWidth))
    const last = addDays(first, Math.max(1, Math.floor((clientWidth - names) / scale.dayWidth)) - 1)
    setSeen((before) =>
      before?.start === first && before.end === last ? before : { start: first, end: last },
    )
    const lead = leadOf(clientWidth - names) + 1
    const day = addDays(scale.timelineStart, Math.floor((scrollLeft + lead) / scale.dayWidth))
    setCurrent((before) => (before.slice(0, 7) === day.slice(0, 7) ? before : day))
    const margin = 600
    if (scrollLeft > margin && scrollLeft + clientWidth < end - margin) return
    const moved = 7 * Math.round(2400 / scale.dayWidth / 7) * (scrollLeft > margin ? 1 : -1)
    shift.current += moved * scale.dayWidth
    setScale((before) => ({ ...before, timelineStart: addDays(before.timelineStart, moved) }))
  }, [scroller, scale, names])
  /** How far the picture moved with the scale; the scroll place makes up for it before it is seen. */
  const shift = useRef(0)
  useLayoutEffect(() => {
    if (!scroller || !shift.current || !scale) return
    scroller.scrollLeft -= shift.current
    shift.current = 0
  }, [scroller, scale])
  useEffect(() => look(), [look])

  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller,
    estimateSize: () => laneHeight,
    overscan: 6,
  })
  const lanes = virtualizer.getVirtualItems()

  const wanted = useRef<string>(undefined)
  useEffect(() => {
    if (!wanted.current) return
    const bar = scroller?.querySelector<HTMLElement>(`[data-bar="${wanted.current}"]`)
    if (!bar) return
    bar.focus({ preventScroll: true })
    wanted.current = undefined
  })
  const followKeys = (event: KeyboardEvent) => {
    const id = (event.target as HTMLElement).dataset.bar
    const at = id === undefined ? -1 : items.findIndex((item) => item.id === id)
    if (at < 0) return
    const days = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (days && (event.ctrlKey || event.metaKey)) {
      event.preventDefault()
      if (!event.shiftKey) props.onChange?.(id!, 'whole', days)
      else if (canResize) props.onChange?.(id!, 'end', days)
    }
    const lane = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!lane) return
    event.preventDefault()
    let next = at + lane
    while (items[next] && !items[next]!.span) next += lane
    const goal = items[next]
    if (!goal?.span) return
    virtualizer.scrollToIndex(next)
    if (seen && (goal.span.end < seen.start || goal.span.start > seen.end)) show(goal.span.start)
    wanted.current = goal.id
    // Scrolling draws it, and where it is drawn already it can have the focus at once.
    scroller?.querySelector<HTMLElement>(`[data-bar="${goal.id}"]`)?.focus({ preventScroll: true })
  }

  const width = scale.dayCount * scale.dayWidth
  const marker = todayLeft(scale, today)
  const isFresh = useRef(true)
  useEffect(() => {
    const timer = setTimeout(() => {
      isFresh.current = false
    }, 600)
    return () => clearTimeout(timer)
  }, [])
  const header = useMemo(
    () =>
      hasColumns ? (
        <TimelineColumns scale={scale} zoom={zoom} today={today} />
      ) : (
        <TimelineDateHeader scale={scale} zoom={zoom} today={today} />
      ),
    [scale, zoom, today, hasColumns],
  )
  return (
    <section
      aria-label={label}
      className={cn('flex min-h-0 select-none flex-col text-sm', className)}
    >
      <TimelineToolbar
        currentDate={current}
        zoom={zoom}
        zooms={zooms}
        onZoom={(next) => {
          setZoom(next)
          show(current, widthOf(next))
        }}
        onNavigate={(to) =>
          show(to === 'today' ? today : addDays(current, to === 'next' ? step : -step))
        }
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: has the keys of all bars. */}
      <div
        ref={setScroller}
        data-drag-scroll
        onScroll={look}
        onKeyDown={followKeys}
        className={cn(
          '@container relative min-h-40 overflow-auto overscroll-x-contain rounded-lg border bg-card',
          !className && 'max-h-[min(36rem,70vh)]',
        )}
      >
        <div style={{ width: width + names }}>
          <div className="sticky top-0 z-20 flex border-b bg-card">
            {names > 0 && (
              <div
                style={{ width: names }}
                className="sticky left-0 z-10 shrink-0 border-r bg-card"
              />
            )}
            {header}
          </div>
          <div className="relative" style={{ height: items.length * laneHeight + footHeight }}>
            {lanes.map(({ index }) => {
              const item = items[index]!
              return (
                <TimelineRow
                  key={item.id}
                  item={item}
                  index={index}
                  height={laneHeight}
                  scale={scale}
                  names={names}
                  seen={item.span && seen && sideOf(item.span, seen)}
                  isFresh={isFresh.current}
                  canChange={props.onChange !== undefined}
                  canResize={canResize}
                  latest={latest}
                  scroller={scrollerRef}
                  onShow={show}
                />
              )
            })}
            {names > 0 && (
              <div
                style={{ top: items.length * laneHeight, height: footHeight }}
                className="absolute inset-x-0 flex"
              >
                <div
                  style={{ width: names }}
                  className="sticky left-0 z-10 shrink-0 border-r bg-card"
                />
              </div>
            )}
            {marker !== undefined && marker < width && items.length > 0 && (
              <div
                aria-hidden
                style={{ left: names + marker - 1, height: items.length * laneHeight + footHeight }}
                className="pointer-events-none absolute top-0 w-0.5 origin-top animate-appear bg-destructive/70 [animation-delay:300ms]"
              >
                <span className="absolute -top-0.5 -left-1 size-2.5 rounded-full bg-destructive" />
                <span className="absolute bottom-0 left-1.5 text-2xs text-destructive">Today</span>
              </div>
            )}
          </div>
        </div>
      </div>
      <TimelineTip scroller={scroller} items={items} />
    </section>
  )
}

/** Where a bar lies that is out of sight. */
const sideOf = (span: Span, seen: Span) =>
  span.end < seen.start ? 'before' : span.start > seen.end ? 'after' : undefined
