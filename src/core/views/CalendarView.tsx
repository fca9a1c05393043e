/*
 * Draws events on a grid of weeks, or hands the days to an agenda on a phone and to the owner's
 * hours view where there is one. The shown day and the mode decide which weeks are drawn, and the
 * items are split into bars over several days and cards within one day. The calendar changes no
 * event itself: a drag, a pull or a key reports a number of days, and the result appears once the
 * owner passes new items. The add and overflow popovers share one remembered element that gets the
 * focus back.
 */
import { PreviewCard } from '@base-ui/react/preview-card'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { PopoverAt } from '#core/ui/Popover.tsx'
import { popupClass } from '#core/ui/popupClass.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { DragGhost, useDrag } from '#core/ui/useDrag.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { addDays, addMonths, type Day, daysBetween, localToday } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import type { ClickKeys, MenuAnchor } from './Board.tsx'
import { CalendarAgenda } from './CalendarAgenda.tsx'
import { CalendarDayCell } from './CalendarDayCell.tsx'
import { CalendarEventCard, type CalendarItem, EventFace } from './CalendarEventCard.tsx'
import { MultiDayEventBar } from './MultiDayEventBar.tsx'
import {
  formatDay,
  isWeekend,
  layoutWeekSegments,
  type SpanPart,
  type WeekStart,
  weekOf,
  weeksOfMonth,
} from './spans.ts'

/**
 * The optional callbacks switch their features on: without `renderAdd` no cell offers to add, and
 * without `onPick` no day can be picked.
 */
interface CalendarViewProps {
  /** The day that is shown first, in place of today. */
  begin?: Day
  label: string
  /** Pass the same list until one of them changes. */
  items: readonly CalendarItem[]
  onOpen: (id: string, keys?: ClickKeys) => void
  onMenu?: (id: string, anchor: MenuAnchor) => void
  /** Without it, events stay on their days. */
  onMove?: (id: string, days: number) => void
  /** For events that have an end. */
  onResize?: (id: string, part: SpanPart, days: number) => void
  /** What adds an event on a day. */
  renderAdd?: (day: Day, close: () => void) => ReactNode
  /** What an event shows while the pointer rests on it. */
  renderPreview?: (id: string) => ReactNode
  weekStart?: WeekStart
  /** At a day's head, beside its number: a sum, say. */
  renderNote?: (day: Day) => ReactNode
  /** For a screen that reads a part of its events: told a day of the period that is in front. */
  onShow?: (day: Day) => void
  /** For a screen that shows more of one day. A press on it again gives nothing. */
  picked?: Day
  onPick?: (day: Day | undefined) => void
  /** Days with their hours: a single one, and the week too where events have times. */
  hours?: { render: (days: readonly Day[]) => ReactNode; isForWeeks: boolean }
}

type Mode = 'month' | 'week' | 'day'

/**
 * The day has to stay last, as `slice(0, 2)` drops it where there are no hours to show.
 */
const modes = [
  { value: 'month' as const, label: 'Month' },
  { value: 'week' as const, label: 'Week' },
  { value: 'day' as const, label: 'Day' },
]

/** What a cell has room for; the others are counted. */
const mostShown = { month: 3, week: 12, day: 12 }
/**
 * Bars in lanes from 0 to 3 are drawn; those from lane 4 on are added to the count of what is left
 * out.
 */
const mostLanes = 4
const laneHeight = 22
/**
 * Bars are placed at this height plus their lane times `laneHeight`, so lane 2 begins at 32 + 2 ×
 * 22 = 76 pixels from the top of its week. A change to a day's head has to be matched here, or the
 * bars lie over it.
 */
const headHeight = 32

/**
 * A row holds seven days, so up and down go by a week. Other keys give undefined, by which
 * `followKeys` knows to leave them alone.
 */
const steps: Record<string, number> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -7,
  ArrowDown: 7,
}

/**
 * Events on their days, by month or week. They are dragged to another day, or moved there with Ctrl or ⌘
 * and the arrows; those over several days lie above the others and are pulled at their ends.
 */
export function CalendarView(props: CalendarViewProps) {
  const { label, items, onOpen, onMenu, onMove, onResize, renderAdd, renderPreview, hours } = props
  const { weekStart, renderNote, picked, onPick, onShow } = props
  const today = localToday()
  // `begin` counts for the first render only; a later change of it doesn't move the calendar.
  const [current, setCurrent] = useState(props.begin ?? today)
  const [mode, setMode] = useState<Mode>('month')
  // Runs once at the start and again whenever the day changes. An `onShow` that is made anew on
  // each render would be called after each render too, so the owner should keep it stable.
  useEffect(() => onShow?.(current), [onShow, current])
  const [adding, setAdding] = useState<{ day: Day; anchor: Element }>()
  const [overflow, setOverflow] = useState<{ day: Day; anchor: Element }>()
  const grid = useRef<HTMLDivElement>(null)
  // The element in the grid that had the focus last. Both popovers are given it as the place to
  // return to.
  const returnTo = useRef<HTMLElement>(null)
  // Made in a state initialiser, so that the triggers and the one preview card at the end share
  // the same handle for as long as the calendar lives.
  const [preview] = useState(() => PreviewCard.createHandle<string>())

  // In a month, an event that ends after the day it starts becomes a bar. All others stand under
  // their start day, and in the week and day modes that is every event, so `long` is empty there
  // and no bars are drawn. Days are compared as they are, which relies on their text sorting by
  // date.
  const { byDay, long } = useMemo(() => {
    const byDay = new Map<Day, CalendarItem[]>()
    const long: CalendarItem[] = []
    for (const item of items) {
      if (mode === 'month' && item.end > item.start) long.push(item)
      else {
        const own = byDay.get(item.start)
        if (own) own.push(item)
        else byDay.set(item.start, [item])
      }
    }
    return { byDay, long }
  }, [items, mode])
  const weeks = mode === 'month' ? weeksOfMonth(current, weekStart) : [weekOf(current, weekStart)]
  const week = weeks[0]!

  // Finds the day by position and not by the element under the pointer, as a bar lies over several
  // cells and belongs to none of them. The right and bottom edges are left out, so a point on the
  // line between two cells counts for one of them. Cells of a hidden grid have no size and match
  // nothing.
  const dayAt = (x: number, y: number): Day | undefined => {
    for (const cell of grid.current?.querySelectorAll<HTMLElement>('[data-day]') ?? []) {
      const { left, right, top, bottom } = cell.getBoundingClientRect()
      if (x >= left && x < right && y >= top && y < bottom) return cell.dataset.day
    }
  }
  // The distance is measured from the day where the pointer went down, not from the event's start.
  // A bar that is gripped on its third day and dropped one day further on therefore moves by one
  // day. The day it came from is no place to drop, so letting go there changes nothing.
  const { drag, press, ghost, pointer } = useDrag<{ item: CalendarItem; from: Day }, Day>({
    placeAt: ({ x, y }, { from }) => {
      const day = dayAt(x, y)
      return onMove && day !== from ? day : undefined
    },
    onDrop: ({ item, from }, day) => onMove?.(item.id, daysBetween(from, day)),
  })
  // Remembers the day under the pointer for the later drop. A press outside all cells starts no
  // drag.
  const pressItem = (event: React.PointerEvent, item: CalendarItem) => {
    const from = dayAt(event.clientX, event.clientY)
    if (from) press(event, { item, from })
  }

  /**
   * An event that was moved by the keyboard keeps the focus on its new day, where it is drawn anew. Whoever
   * goes on elsewhere isn't called back.
   */
  const wanted = useRef<string>(undefined)
  // Has no dependencies on purpose: the moved event appears only when the owner's new items are
  // drawn, and which render that is can't be known here. The focus falls to the body when the
  // focused button is removed, so any other active element means there is nothing to restore.
  useEffect(() => {
    if (!wanted.current || document.activeElement !== document.body) return
    grid.current?.querySelector<HTMLElement>(`[data-event="${wanted.current}"]`)?.focus()
  })
  // Listens on the whole section and knows an event by its `data-event`, so keys pressed in the
  // toolbar or in a form fall through. Any key that isn't a move also drops the wish to restore
  // the focus.
  const followKeys = (event: KeyboardEvent) => {
    const id = (event.target as HTMLElement).dataset.event
    const days = steps[event.key]
    if (!id || !days || !(event.ctrlKey || event.metaKey) || !onMove) {
      wanted.current = undefined
      return
    }
    event.preventDefault()
    wanted.current = id
    const item = items.find((each) => each.id === id)
    // The new start is worked out from the item as it is before the move. An event that starts on
    // the 30th and goes a week down is then followed to its new day, unless that day is on view
    // already.
    if (item) setCurrent((day) => follow(day, addDays(item.start, days)))
    onMove(id, days)
  }
  /** Shows the period in which an event now lies. */
  const follow = (shown: Day, day: Day) => {
    // A month is judged by all the weeks drawn, with the days of its neighbours at the edges. An
    // event that moves to such a day is still visible, so the month doesn't turn.
    const isIn = mode === 'month' ? weeksOfMonth(shown, weekStart).flat() : weekOf(shown, weekStart)
    return isIn.includes(day) ? shown : day
  }
  // In a week one step is 7 days, in a day 1; months go by the calendar, as their lengths differ.
  const go = (periods: number) =>
    setCurrent(
      mode === 'month'
        ? addMonths(current, periods)
        : addDays(current, (mode === 'week' ? 7 : 1) * periods),
    )

  // What the cards and bars have in common. Without `onMove` there is no `onPress`, which also
  // takes the grip off the cards. The preview is left out during a drag, so that no card opens
  // while the pointer passes over events.
  const look = {
    onOpen,
    onMenu,
    onPress: onMove && pressItem,
    preview: renderPreview && !drag ? preview : undefined,
  }
  // Everything on a day, with the events over several days first and both their ends counted in.
  // Unlike a cell it leaves nothing out, so the popover and the agenda show the full list.
  const eventsOf = (day: Day) => [
    ...long.filter(({ start, end }) => start <= day && end >= day),
    ...(byDay.get(day) ?? []),
  ]
  // True where the owner's hours take the place of the grid and the agenda. A week needs
  // `isForWeeks` as well.
  const hasHours = hours && (mode === 'day' || (mode === 'week' && hours.isForWeeks))
  const isPhone = useMediaQuery('(max-width: 639px)')
  // Looking at `byDay` is enough, as in a week no event is put into `long`.
  const isEmptyWeek = mode === 'week' && !hasHours && week.every((day) => !byDay.has(day))
  // The month and day modes are both named by month and year, the week by its first and last day.
  const name =
    mode !== 'week'
      ? formatDay(current, { month: 'long', year: 'numeric' })
      : `${formatDay(week[0]!, { month: 'short', day: 'numeric' })} – ${formatDay(week[6]!, { month: 'short', day: 'numeric', year: 'numeric' })}`
  return (
    <section
      aria-label={label}
      onKeyDown={followKeys}
      className="flex select-none flex-col text-sm"
    >
      <div className="mb-2 flex flex-wrap items-center gap-1">
        <IconButton icon={ChevronLeft} label={`Previous ${mode}`} onClick={() => go(-1)} />
        <IconButton icon={ChevronRight} label={`Next ${mode}`} onClick={() => go(1)} />
        <Button variant="ghost" size="sm" onClick={() => setCurrent(today)}>
          Today
        </Button>
        <div aria-live="polite" className="ml-1 font-semibold text-base">
          {name}
        </div>
        <SegmentedControl
          label="Shown as"
          value={mode}
          onValueChange={setMode}
          options={hours ? modes : modes.slice(0, 2)}
          className="ml-auto"
        />
      </div>
      {hasHours && hours.render(mode === 'day' ? [current] : week)}
      {isPhone && !hasHours && (
        <CalendarAgenda
          days={weeks
            .flat()
            .filter((day) => mode === 'week' || day.slice(0, 7) === current.slice(0, 7))}
          eventsOf={eventsOf}
          renderNote={renderNote}
          onOpen={onOpen}
          onMenu={onMenu}
          onAdd={renderAdd && ((day, anchor) => setAdding({ day, anchor }))}
        />
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only remembers where the focus was. */}
      <div
        ref={grid}
        hidden={hasHours || isPhone}
        className="overflow-hidden rounded-lg border bg-card"
        onFocus={({ target }) => {
          // React lets focus events bubble, so one handler here covers all cells and events.
          returnTo.current = target
        }}
        onBlur={() => {
          // Once the focus leaves an event, a later render must not pull it back into the grid.
          wanted.current = undefined
        }}
      >
        <div className="grid grid-cols-7 border-b text-muted-foreground text-xs">
          {week.map((day) => (
            <span
              key={day}
              className={cn(
                'truncate px-2 py-1.5',
                mode === 'week' && !isWeekend(day) && 'text-foreground',
                mode === 'week' && day === today && 'font-semibold text-primary',
              )}
            >
              {formatDay(day, { weekday: 'short' })}
              {mode === 'week' && ` ${Number(day.slice(8))}`}
            </span>
          ))}
        </div>
        {weeks.map((days) => {
          // Bars are laid out week by week, so one that crosses into the next week gets a segment
          // in each. The cells leave room for the lanes in use, up to four: with two lanes their
          // cards begin 44 pixels lower.
          const { segments, laneCount } = layoutWeekSegments(days, long)
          const lanes = Math.min(laneCount, mostLanes)
          const isThisWeek = mode === 'month' && days.includes(today)
          return (
            <div
              key={days[0]}
              className={cn(
                'relative grid grid-cols-7 border-b last:border-b-0',
                mode === 'week' &&
                  'transition-[translate,opacity] duration-200 starting:translate-x-6 starting:opacity-0',
              )}
            >
              {days.map((day, column) => {
                // Counts the bars that cross this day but have no lane to be drawn in. One with
                // `startCol` 2 and `span` 3 covers the columns 2 to 4: at column 4, 2 + 3 > 4
                // holds, at column 5 it doesn't.
                const hidden = segments.filter(
                  ({ lane, startCol, span }) =>
                    lane >= mostLanes && startCol <= column && startCol + span > column,
                ).length
                const own = byDay.get(day) ?? []
                // With five events of its own in a month, a day shows three. The count of the
                // others is then 2, plus the hidden bars.
                const shown = own.slice(0, mostShown[mode])
                return (
                  <CalendarDayCell
                    key={day}
                    day={day}
                    isWeek={mode === 'week'}
                    isToday={day === today}
                    isOutside={mode === 'month' && day.slice(0, 7) !== current.slice(0, 7)}
                    isCurrentWeek={isThisWeek}
                    isOver={drag?.place === day}
                    topInset={lanes * laneHeight}
                    more={own.length - shown.length + hidden}
                    note={renderNote?.(day)}
                    isPicked={day === picked}
                    onPick={onPick && (() => onPick(day === picked ? undefined : day))}
                    onMore={(anchor) => setOverflow({ day, anchor })}
                    onAdd={renderAdd && ((anchor) => setAdding({ day, anchor }))}
                  >
                    {shown.map((item) => (
                      <CalendarEventCard
                        key={item.id}
                        {...look}
                        item={item}
                        isDragged={drag?.item.item.id === item.id}
                      />
                    ))}
                  </CalendarDayCell>
                )
              })}
              {segments
                .filter(({ lane }) => lane < mostLanes)
                .map((segment) => (
                  <MultiDayEventBar
                    key={segment.item.id}
                    {...look}
                    segment={segment}
                    top={headHeight + segment.lane * laneHeight}
                    isDragged={drag?.item.item.id === segment.item.id}
                    onResize={onResize}
                  />
                ))}
            </div>
          )
        })}
      </div>
      {isEmptyWeek && (
        <div className="pt-4 text-center">
          <div className="font-medium">No events this week</div>
          {renderAdd && <div className="text-muted-foreground">Click + on any day to add one</div>}
        </div>
      )}
      {adding && renderAdd && (
        <PopoverAt
          anchor={adding.anchor}
          label={`Add event on ${formatDay(adding.day, { month: 'long', day: 'numeric' })}`}
          returnFocus={returnTo}
          onClose={() => setAdding(undefined)}
        >
          {renderAdd(adding.day, () => setAdding(undefined))}
        </PopoverAt>
      )}
      {overflow && (
        <PopoverAt
          anchor={overflow.anchor}
          label="All events of the day"
          returnFocus={returnTo}
          onClose={() => setOverflow(undefined)}
          className="w-64"
        >
          <div className="flex items-center justify-between gap-2 px-1 pb-2 font-medium">
            {formatDay(overflow.day, { weekday: 'long', month: 'short', day: 'numeric' })}
            <Badge>{plural(eventsOf(overflow.day).length, 'event')}</Badge>
          </div>
          <div className="flex max-h-72 flex-col gap-0.5 overflow-y-auto">
            {eventsOf(overflow.day).map((item) => (
              <CalendarEventCard
                key={item.id}
                item={item}
                hasFullTitle
                onOpen={(id) => {
                  // The list closes first, so that it doesn't stay open over what the event opens.
                  // Held keys aren't passed on from here.
                  setOverflow(undefined)
                  onOpen(id)
                }}
              />
            ))}
          </div>
        </PopoverAt>
      )}
      {drag && (
        <DragGhost ghost={ghost} pointer={pointer} width={160}>
          <EventFace item={drag.item.item} />
        </DragGhost>
      )}
      {renderPreview && (
        <PreviewCard.Root handle={preview}>
          {({ payload }) => (
            <PreviewCard.Portal>
              <PreviewCard.Positioner side="right" sideOffset={6} className="z-50">
                <PreviewCard.Popup className={cn(popupClass, 'w-64 p-3')}>
                  {payload !== undefined && renderPreview(payload)}
                </PreviewCard.Popup>
              </PreviewCard.Positioner>
            </PreviewCard.Portal>
          )}
        </PreviewCard.Root>
      )}
    </section>
  )
}
