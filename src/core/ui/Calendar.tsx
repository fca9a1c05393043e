import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { addDays, addMonths, type Day, localToday } from '#lib/day.ts'
import { Button } from './Button.tsx'
import { cn } from './cn.ts'
import { writeDay } from './dayText.ts'
import { useNotation } from './notation.ts'

interface CalendarProps {
  value?: Day | null
  onSelect: (day: Day) => void
  min?: Day
  max?: Day
  /** Days that can't be chosen though they lie between the two. */
  isOff?: (day: Day) => boolean
  /** Another month is shown, named by its first day. */
  onMonth?: (first: Day) => void
  /** False where a field beside it has the keyboard. */
  takesFocus?: boolean
}

const names = [
  ['Su', 'Sunday'],
  ['Mo', 'Monday'],
  ['Tu', 'Tuesday'],
  ['We', 'Wednesday'],
  ['Th', 'Thursday'],
  ['Fr', 'Friday'],
  ['Sa', 'Saturday'],
] as const

const monthName = new Intl.DateTimeFormat('en', { month: 'long', year: 'numeric', timeZone: 'UTC' })

const startOfMonth = (day: Day): Day => `${day.slice(0, 8)}01`

/** One month of days. Arrows move by day and week, Page Up and Down by month, with Shift by year. */
export function Calendar({
  value,
  onSelect,
  min,
  max,
  isOff,
  onMonth,
  takesFocus = true,
}: CalendarProps) {
  const today = localToday()
  const { weekStart } = useNotation()
  const weekdays = [...names.slice(weekStart), ...names.slice(0, weekStart)]
  /** Days since the week began. */
  const weekday = (day: Day) => (new Date(`${day}T00:00:00Z`).getUTCDay() + 7 - weekStart) % 7
  const [focused, setFocused] = useState(value ?? today)
  const grid = useRef<HTMLTableElement>(null)
  const moveFocus = useRef(takesFocus)

  useEffect(() => {
    if (!moveFocus.current) return
    moveFocus.current = false
    grid.current?.querySelector<HTMLElement>(`[data-day="${focused}"]`)?.focus()
  }, [focused])

  const first = startOfMonth(focused)
  const start = addDays(first, -weekday(first))
  const isClosed = (day: Day) =>
    (min !== undefined && day < min) || (max !== undefined && day > max) || isOff?.(day)
  const show = (day: Day) => {
    setFocused(day)
    if (startOfMonth(day) !== first) onMonth?.(startOfMonth(day))
  }

  const keys: Record<string, (shift: boolean) => Day> = {
    ArrowLeft: () => addDays(focused, -1),
    ArrowRight: () => addDays(focused, 1),
    ArrowUp: () => addDays(focused, -7),
    ArrowDown: () => addDays(focused, 7),
    Home: () => addDays(focused, -weekday(focused)),
    End: () => addDays(focused, 6 - weekday(focused)),
    PageUp: (shift) => addMonths(focused, shift ? -12 : -1),
    PageDown: (shift) => addMonths(focused, shift ? 12 : 1),
  }
  const move = (event: KeyboardEvent) => {
    const next = keys[event.key]?.(event.shiftKey)
    if (!next) return
    event.preventDefault()
    moveFocus.current = true
    show(next)
  }

  return (
    <div className="w-64 pointer-coarse:w-77">
      <div className="mb-2 flex items-center justify-between">
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label="Previous month"
          onClick={() => show(addMonths(focused, -1))}
        >
          <ChevronLeft aria-hidden />
        </Button>
        <span aria-live="polite" className="font-medium">
          {monthName.format(new Date(`${first}T00:00:00Z`))}
        </span>
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label="Next month"
          onClick={() => show(addMonths(focused, 1))}
        >
          <ChevronRight aria-hidden />
        </Button>
      </div>
      <table ref={grid} onKeyDown={move} className="w-full table-fixed">
        <thead>
          <tr>
            {weekdays.map(([short, long]) => (
              <th key={short} abbr={long} className="h-7 font-normal text-muted-foreground text-xs">
                {short}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {[0, 7, 14, 21, 28, 35].map((week) => (
            <tr key={week}>
              {weekdays.map(([short], offset) => {
                const day = addDays(start, week + offset)
                return (
                  <td key={short} className="p-0.5 text-center">
                    <button
                      type="button"
                      data-day={day}
                      tabIndex={day === focused ? 0 : -1}
                      disabled={isClosed(day)}
                      aria-label={writeDay(day)}
                      aria-pressed={day === value}
                      aria-current={day === today ? 'date' : undefined}
                      onClick={() => onSelect(day)}
                      className={cn(
                        'size-8 pointer-coarse:size-10 rounded-md tabular-nums hover:bg-accent disabled:pointer-events-none disabled:opacity-40',
                        !day.startsWith(first.slice(0, 7)) && 'text-muted-foreground',
                        day === today && 'font-semibold text-primary',
                        day === value && 'bg-primary-fill text-white hover:bg-primary-fill-hover',
                      )}
                    >
                      {Number(day.slice(8))}
                    </button>
                  </td>
                )
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
