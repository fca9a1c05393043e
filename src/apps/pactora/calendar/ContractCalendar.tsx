/*
 * Shows contract events in a calendar, under chips that switch each kind of event on and off. The
 * hook supplies events and counts; the component drops the hidden kinds and reshapes the rest into
 * items for CalendarView. The month shown there goes back through setCurrentMonth, which moves the
 * range that is loaded. An opened item comes back as a bare id, so its event is looked up again to
 * find the place to go to.
 */
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { CalendarView } from '#core/views/CalendarView.tsx'
import {
  type CalendarEventType,
  type ContractCalendarEvent,
  calendarEventTypes,
  useContractCalendar,
} from './contractCalendar.ts'

/**
 * The chips stand in the key order of calendarEventTypes.
 */
const types = Object.keys(calendarEventTypes) as CalendarEventType[]

interface CalendarTypeChipProps {
  type: CalendarEventType
  /** In the month in front. */
  count: number
  active: boolean
  onToggle: () => void
}

function CalendarTypeChip({ type, count, active, onToggle }: CalendarTypeChipProps) {
  // The active background appends 15 to the colour as two hex digits of opacity, 21 of 255 or
  // about 8%, so a colour has to be written as #rrggbb.
  const { label, color } = calendarEventTypes[type]
  return (
    <button
      type="button"
      aria-pressed={active}
      onClick={onToggle}
      style={active ? { background: `${color}15` } : undefined}
      className={cn(
        'flex h-7 items-center gap-1.5 rounded-full border px-2.5 text-xs transition-opacity',
        active ? 'border-transparent' : 'text-muted-foreground opacity-40 hover:opacity-70',
      )}
    >
      <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />
      {label}
      <span className="text-muted-foreground tabular-nums">{count}</span>
    </button>
  )
}

/** What falls on which day: beginnings, ends, notice periods and obligations. */
export default function ContractCalendar() {
  const { open } = useFrame()
  const { weekStart } = useNotation()
  const { query, setCurrentMonth, count } = useContractCalendar()
  // Holds the kinds that are off, so the empty start shows everything and a kind added later is
  // visible at once.
  const [hidden, setHidden] = useState<readonly CalendarEventType[]>([])
  const toggle = (type: CalendarEventType) =>
    setHidden(hidden.includes(type) ? hidden.filter((one) => one !== type) : [...hidden, type])
  // Toggling replaces the hidden array instead of changing it, which is what makes this memo run
  // again.
  const items = useMemo(
    () =>
      query.data
        ?.filter(({ type }) => !hidden.includes(type))
        .map(({ id, date, type, title }) => ({
          id,
          title,
          start: date,
          end: date,
          color: calendarEventTypes[type].color,
        })) ?? [],
    [query.data, hidden],
  )
  // An id that has left the data in the meantime opens nothing.
  const openEvent = (id: string) => {
    const event = query.data?.find((each) => each.id === id)
    if (event) open(placeOf(event))
  }
  return (
    <>
      <Toolbar>
        {types.map((type) => (
          <CalendarTypeChip
            key={type}
            type={type}
            count={count(type)}
            active={!hidden.includes(type)}
            onToggle={() => toggle(type)}
          />
        ))}
      </Toolbar>
      <QueryView
        query={query}
        failure="The calendar could not be loaded."
        loading={<Skeleton className="h-130" />}
      >
        {() => (
          <CalendarView
            label="Contract calendar"
            items={items}
            weekStart={weekStart === 1 ? 'monday' : 'sunday'}
            onShow={setCurrentMonth}
            onOpen={openEvent}
          />
        )}
      </QueryView>
    </>
  )
}

const placeOf = ({ type, contractId }: ContractCalendarEvent) =>
  `contracts/${contractId}${type === 'obligation' ? '/obligations' : ''}`
