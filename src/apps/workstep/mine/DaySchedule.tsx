/*
 * Lays out a day's entries as blocks over a column of hour rows. Positions are reckoned in pixels
 * and written in rem, at 16 pixels to one, so blocks and rows scale together.
 */
import { useNotation } from '#core/ui/notation.ts'
import { formatClockTime, scheduleHeight, scheduleTop } from '#lib/tasks/clock.ts'

export interface ScheduleEntry {
  id: string
  title: string
  /** "HH:MM", on the 24-hour clock. */
  start: string
  end: string
}

/**
 * The hours 9 to 17, one row each. A row is 64 pixels high, which the `h-16` class and the total
 * height below must agree on.
 */
const hours = Array.from({ length: 9 }, (_, i) => i + 9)

/** Grows with larger text, as the hours do. */
const rem = (pixels: number) => `${pixels / 16}rem`

/** A day from nine to five, with what was worked on. What began earlier stands above its first line. */
export function DaySchedule({ entries }: { entries: readonly ScheduleEntry[] }) {
  const { notation } = useNotation()
  const write = (time: string) =>
    notation.time_format === 'HH:mm' ? time.padStart(5, '0') : formatClockTime(time)
  // Extra room for the earliest start before the first row, or 0 if there is none. If an entry's
  // scheduleTop is -32, this is 32, the padding 40, and that entry's top 32 + 8 - 32 = 8, still
  // inside the box.
  const above = Math.max(0, ...entries.map(({ start }) => -scheduleTop(start)))
  return (
    <div
      className="relative rounded-lg border bg-card"
      style={{ paddingTop: rem(above + 8), height: rem(above + 8 + hours.length * 64) }}
    >
      {hours.map((hour) => (
        <div key={hour} className="group/hour flex h-16 items-start">
          <span className="w-14 -translate-y-2 px-2 text-right text-2xs text-muted-foreground tabular-nums">
            {write(`${hour}:00`).replace(':00 ', ' ')}
          </span>
          <span className="flex-1 border-t group-first/hour:border-t-0" />
        </div>
      ))}
      {entries.map(({ id, title, start, end }) => (
        <div
          key={id}
          title={`${title}, ${write(start)} – ${write(end)}`}
          style={{
            top: rem(above + 8 + scheduleTop(start)),
            height: rem(scheduleHeight(start, end)),
          }}
          className="absolute right-2 left-16 overflow-hidden rounded-md border-primary border-l-3 bg-primary-tint px-2 py-1 text-xs"
        >
          <span className="block truncate font-medium">{title}</span>
          <span className="text-muted-foreground tabular-nums">{write(start)}</span>
        </div>
      ))}
    </div>
  )
}
