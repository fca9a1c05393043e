import { cn } from '#core/ui/cn.ts'
import type { Day } from '#lib/day.ts'
import { daysFrom, formatDay, isWeekend, monthRuns, weekday } from './spans.ts'
import type { Scale, Zoom } from './timelineScale.ts'

const isNumbered: Record<Zoom, (day: Day) => boolean> = {
  day: () => true,
  week: (day) => weekday(day) === 0,
  month: (day) => day.endsWith('-01'),
  quarter: () => false,
  year: () => false,
}

interface TimelineDateHeaderProps {
  scale: Scale
  zoom: Zoom
  today: Day
}

const yearOf = (day: Day) => day.slice(0, 4)
const quarterOf = (day: Day) => `Q${Math.ceil(Number(day.slice(5, 7)) / 3)}`

/** Years above, quarters below. */
function YearHeader({ timelineStart, dayCount, dayWidth }: Scale) {
  const months = monthRuns(timelineStart, dayCount)
  const line = (keyOf: (day: Day) => string, className: string) => {
    const runs: { first: Day; days: number }[] = []
    for (const { first, days } of months) {
      const run = runs.at(-1)
      if (run && keyOf(run.first) === keyOf(first)) run.days += days
      else runs.push({ first, days })
    }
    return (
      <div className="flex h-6">
        {runs.map(({ first, days }) => (
          <div
            key={first}
            style={{ width: days * dayWidth }}
            className={cn('shrink-0 overflow-clip border-r text-xs', className)}
          >
            <span className="sticky left-44 inline-block whitespace-nowrap px-2 leading-6">
              {keyOf(first)}
            </span>
          </div>
        ))}
      </div>
    )
  }
  return (
    <div className="h-12 shrink-0" style={{ width: dayCount * dayWidth }}>
      {line(yearOf, 'font-medium')}
      {line(quarterOf, 'text-muted-foreground')}
    </div>
  )
}

/** The calendar above the bars: years and quarters, or months and days. */
export const TimelineDateHeader = (props: TimelineDateHeaderProps) =>
  props.scale.dayWidth < 4 ? <YearHeader {...props.scale} /> : <MonthHeader {...props} />

function MonthHeader({ scale, zoom, today }: TimelineDateHeaderProps) {
  const { timelineStart, dayCount, dayWidth } = scale
  // A day that shows nothing needs no cell of its own where thousands would be drawn.
  const days = daysFrom(timelineStart, dayCount).filter(
    (day) => isNumbered[zoom](day) || day === today || (dayWidth > 12 && isWeekend(day)),
  )
  const place = new Map(daysFrom(timelineStart, dayCount).map((day, index) => [day, index]))
  return (
    <div className="relative h-12 shrink-0" style={{ width: dayCount * dayWidth }}>
      <div className="flex h-6">
        {monthRuns(timelineStart, dayCount).map(({ first, days: length }) => (
          <div
            key={first}
            style={{ width: length * dayWidth }}
            className="shrink-0 overflow-clip border-r text-xs"
          >
            <span className="sticky left-44 inline-block whitespace-nowrap px-2 font-medium leading-6">
              {formatDay(first, { month: 'short', year: 'numeric' })}
            </span>
          </div>
        ))}
      </div>
      {days.map((day) => (
        <span
          key={day}
          style={{ left: place.get(day)! * dayWidth, minWidth: dayWidth }}
          className={cn(
            'absolute top-6 grid h-6 place-items-center text-xs tabular-nums',
            isWeekend(day) && 'text-muted-foreground',
            day === today &&
              (isNumbered[zoom](day)
                ? 'rounded-sm bg-primary-fill font-semibold text-white'
                : 'border-primary border-b-3'),
          )}
        >
          {isNumbered[zoom](day) ? Number(day.slice(8)) : ''}
        </span>
      ))}
    </div>
  )
}
