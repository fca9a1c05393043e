import { format } from 'date-fns'
import { Button } from '#core/ui/Button.tsx'
import { Calendar } from '#core/ui/Calendar.tsx'
import { Input } from '#core/ui/Input.tsx'
import { optionOf } from '#lib/databases/model.ts'
import type { Day } from '#lib/day.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import { readText } from '#lib/read.ts'
import type { CellPanelProps } from './CellPanel.tsx'

/** The time of day in a cell, by the clock on the wall. A day alone has none. */
const timeIn = (value: unknown, day: Day | undefined) =>
  day && readText(value, '').includes('T') ? format(new Date(String(value)), 'HH:mm') : ''

const momentOf = (day: Day, time: string) => (time ? new Date(`${day}T${time}`).toISOString() : day)

/** A day is stored as it stands, so that it is the same one everywhere; with a time it is a moment. */
export function DayChoice({ property, value, onChange, onClose }: CellPanelProps) {
  const hasTime = optionOf(property, 'includeTime') === true
  const day = readLocalDay(value)
  const time = hasTime ? timeIn(value, day) : ''
  const choose = (next: Day | null) => {
    onChange(next && momentOf(next, time))
    if (!hasTime || !next) onClose()
  }
  return (
    <>
      <div
        onKeyDownCapture={(event) => {
          // Enter on the day that stands there keeps it; only a press takes it out.
          if (event.key !== 'Enter' || (event.target as Element).ariaPressed !== 'true') return
          event.preventDefault()
          onClose()
        }}
      >
        <Calendar value={day} onSelect={(next) => choose(next === day ? null : next)} />
      </div>
      {hasTime && day && (
        <Input
          type="time"
          aria-label="Time"
          value={time}
          onValueChange={(next) => onChange(momentOf(day, next))}
          onKeyDown={(event) => event.key === 'Enter' && onClose()}
          className="mt-2 w-full"
        />
      )}
      {day && (
        <Button variant="ghost" size="sm" onClick={() => choose(null)} className="mt-1 w-full">
          Clear date
        </Button>
      )}
    </>
  )
}
