import { CalendarRange } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { Day } from '#lib/day.ts'

export type Range = '7d' | '30d' | 'last_month' | '90d' | 'ytd' | 'custom'

const presets = [
  { value: '7d', label: '7 days' },
  { value: '30d', label: '30 days' },
  { value: 'last_month', label: 'Last month' },
  { value: '90d', label: '90 days' },
  { value: 'ytd', label: 'This year' },
] as const

interface AnalyticsRangePickerProps {
  value: Range
  onPreset: (range: Exclude<Range, 'custom'>) => void
  start: Day | null
  end: Day | null
  onCustom: (start: Day, end: Day) => void
}

/** Chooses the days that figures cover. */
export function AnalyticsRangePicker({
  value,
  onPreset,
  start,
  end,
  onCustom,
}: AnalyticsRangePickerProps) {
  const [isOpen, setOpen] = useState(false)
  const [from, setFrom] = useState(start)
  const [to, setTo] = useState(end)
  const open = (next: boolean) => {
    setFrom(start)
    setTo(end)
    setOpen(next)
  }
  return (
    <div className="flex min-w-0 max-w-full flex-wrap items-center gap-2">
      <SegmentedControl
        label="Period"
        options={[...presets]}
        value={value as (typeof presets)[number]['value']}
        onValueChange={onPreset}
      />
      <Popover
        title="Custom Range"
        open={isOpen}
        onOpenChange={open}
        align="end"
        trigger={
          <Button variant={value === 'custom' ? 'secondary' : 'outline'}>
            <CalendarRange aria-hidden />
            {value === 'custom' && start && end ? `${start} – ${end}` : 'Custom'}
          </Button>
        }
      >
        <div className="flex w-56 flex-col gap-3">
          <Field label="Start">
            <DatePicker value={from} onValueChange={setFrom} max={to ?? undefined} />
          </Field>
          <Field label="End">
            <DatePicker value={to} onValueChange={setTo} min={from ?? undefined} />
          </Field>
          <Button
            disabled={!from || !to || from > to}
            onClick={() => {
              if (from && to) onCustom(from, to)
              setOpen(false)
            }}
          >
            Apply Range
          </Button>
        </div>
      </Popover>
    </div>
  )
}
