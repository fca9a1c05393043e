import { format, getWeek } from 'date-fns'
import { cn } from '#core/ui/cn.ts'
import { addDays, type Day, daysBetween } from '#lib/day.ts'
import { weekday } from './spans.ts'
import { leftOf, type Scale, type Zoom } from './timelineScale.ts'

const dateAt = (day: Day) => new Date(`${day}T00:00`)
const sunday = (day: Day) => addDays(day, -((weekday(day) + 1) % 7))

/** The first day of the next period of so many months, which begins with the year. */
function nextPeriod(day: Day, months: number): Day {
  const count = Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1
  const next = (Math.floor(count / months) + 1) * months
  return `${Math.floor(next / 12)}-${String((next % 12) + 1).padStart(2, '0')}-01`
}

interface Columns {
  /** Where the column lies that holds a day. */
  first: (day: Day) => Day
  next: (day: Day) => Day
  label: (date: Date) => string
  below?: (date: Date) => string
}

const monthStart = (day: Day) => `${day.slice(0, 8)}01`
const yearBelow = (date: Date) => format(date, 'yyyy')

const columnsOf: Record<Zoom, Columns> = {
  day: {
    first: (day) => day,
    next: (day) => addDays(day, 1),
    label: (date) => format(date, 'd'),
    below: (date) => format(date, 'EEE'),
  },
  week: {
    first: sunday,
    next: (day) => addDays(day, 7),
    label: (date) => `Week ${getWeek(date)}`,
    below: (date) => format(date, 'MMM d'),
  },
  month: {
    first: monthStart,
    next: (day) => nextPeriod(day, 1),
    label: (date) => format(date, 'MMMM'),
    below: yearBelow,
  },
  quarter: {
    first: monthStart,
    next: (day) => nextPeriod(day, 3),
    label: (date) => format(date, 'QQQ'),
    below: yearBelow,
  },
  year: { first: monthStart, next: (day) => nextPeriod(day, 12), label: yearBelow },
}

interface TimelineColumnsProps {
  scale: Scale
  zoom: Zoom
  today: Day
}

/** One column for each day, week, month, quarter or year, beginning on its real day. */
export function TimelineColumns({ scale, zoom, today }: TimelineColumnsProps) {
  const { timelineStart, dayCount, dayWidth } = scale
  const { first, next, label, below } = columnsOf[zoom]
  const columns: { day: Day; days: number }[] = []
  const end = addDays(timelineStart, dayCount)
  for (let day = first(timelineStart); day < end; ) {
    const following = next(day)
    columns.push({ day, days: daysBetween(day, following) })
    day = following
  }
  return (
    <div
      className="relative h-12 shrink-0 overflow-clip"
      style={{ width: dayCount * dayWidth }}
      data-zoom={zoom}
    >
      {columns.map(({ day, days }) => {
        const date = dateAt(day)
        return (
          <div
            key={day}
            style={{ left: leftOf(scale, day), width: days * dayWidth }}
            className={cn(
              'absolute inset-y-0 flex flex-col justify-center overflow-clip border-r text-xs tabular-nums leading-4',
              zoom === 'day' ? 'items-center text-center' : 'px-2',
              zoom === 'day' && day === today && 'bg-primary-tint text-primary',
            )}
          >
            <div className={cn('whitespace-nowrap', zoom !== 'day' && 'sticky left-44 w-fit')}>
              <div className="font-medium">{label(date)}</div>
              {below && <div className="text-muted-foreground">{below(date)}</div>}
            </div>
          </div>
        )
      })}
    </div>
  )
}
