/*
 * Steps through weeks and names the one shown. It keeps no state: each button reports a new first
 * day through onChange, and the caller passes it back as start.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { formatDay, weekOf } from '#core/views/spans.ts'
import { addDays, type Day } from '#lib/day.ts'

interface WeekChoiceProps {
  /** Its first day. */
  start: Day
  today: Day
  onChange: (start: Day) => void
}

export function WeekChoice({ start, today, onChange }: WeekChoiceProps) {
  // Comparing this with start disables "This week", which works only while start is a first day by
  // weekOf. Steps of seven keep it so: from 2025-03-10 they lead to 03-03 or 03-17, and the label
  // ends at 03-16.
  const current = weekOf(today)[0]!
  const short = { month: 'short', day: 'numeric' } as const
  return (
    <div className="flex items-center gap-1">
      <IconButton
        icon={ChevronLeft}
        label="Previous week"
        onClick={() => onChange(addDays(start, -7))}
      />
      <IconButton
        icon={ChevronRight}
        label="Next week"
        onClick={() => onChange(addDays(start, 7))}
      />
      <Button
        size="sm"
        variant="ghost"
        disabled={start === current}
        onClick={() => onChange(current)}
      >
        This week
      </Button>
      <span aria-live="polite" className="ml-1 font-semibold">
        {formatDay(start, short)} – {formatDay(addDays(start, 6), { ...short, year: 'numeric' })}
      </span>
    </div>
  )
}
