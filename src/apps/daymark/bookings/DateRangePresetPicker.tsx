/*
 * Lets a date range be chosen by preset or by hand, from a button that opens a popover. Preset and
 * range belong to the parent and return as props; only whether the popover is open is kept here.
 * The two date fields are drawn for the custom preset alone.
 */
import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { type DateRange, datePresets } from './datePresets.ts'

interface DateRangePresetPickerProps {
  preset: string
  dateRange: DateRange
  onPresetChange: (preset: string) => void
  onDateRangeChange: (range: DateRange) => void
}

export function DateRangePresetPicker({
  preset,
  dateRange,
  onPresetChange,
  onDateRangeChange,
}: DateRangePresetPickerProps) {
  const { day, shortDay } = useNotation()
  const [isOpen, setOpen] = useState(false)
  // Either end may be missing. Each is also passed to the other's picker as its limit. The pickers
  // work with null and the range with undefined, hence the conversions below.
  const { from, to } = dateRange
  // A custom range with only a start shows that day. With only an end, or nothing yet, the
  // preset's own label is used.
  const label =
    preset === 'custom' && from
      ? to
        ? `${shortDay(from)} – ${shortDay(to)}`
        : day(from)
      : (datePresets.find(({ value }) => value === preset)?.label ?? 'All Time')
  // Custom keeps the popover open, because its date fields appear there.
  const choose = (value: string) => {
    onPresetChange(value)
    if (value !== 'custom') setOpen(false)
  }
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-64"
      trigger={
        <Button variant="outline">
          <CalendarDays aria-hidden /> {label}
        </Button>
      }
    >
      <div className="flex flex-col gap-1">
        {datePresets.map(({ value, label: text }) => (
          <Button
            key={value}
            variant={preset === value ? 'secondary' : 'ghost'}
            size="sm"
            className="justify-start"
            aria-pressed={preset === value}
            onClick={() => choose(value)}
          >
            {text}
          </Button>
        ))}
        {preset === 'custom' && (
          <div className="mt-1 flex flex-col gap-2 border-t pt-2">
            <DatePicker
              placeholder="From"
              value={from ?? null}
              max={to}
              onValueChange={(next) => onDateRangeChange({ ...dateRange, from: next ?? undefined })}
            />
            <DatePicker
              placeholder="To"
              value={to ?? null}
              min={from}
              onValueChange={(next) => onDateRangeChange({ ...dateRange, to: next ?? undefined })}
            />
          </div>
        )}
      </div>
    </Popover>
  )
}
