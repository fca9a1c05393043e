import { ChevronLeft, ChevronRight } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Select } from '#core/ui/Select.tsx'
import { addMonths, type Day, localToday, monthNames } from '#lib/day.ts'

interface ReportMonthPickerProps {
  /** Its first day. */
  value: Day
  onChange: (month: Day) => void
}

const yearsBack = 12

export function ReportMonthPicker({ value, onChange }: ReportMonthPickerProps) {
  const year = Number(value.slice(0, 4))
  const thisYear = Number(localToday().slice(0, 4))
  const years = Array.from({ length: yearsBack + 2 }, (_, i) => thisYear + 1 - i)
  if (!years.includes(year)) years.push(year)
  const move = (months: number) => onChange(addMonths(value, months))
  return (
    <div className="flex items-center gap-1">
      <IconButton icon={ChevronLeft} label="Previous month" onClick={() => move(-1)} />
      <Select
        aria-label="Month"
        className="w-30"
        options={monthNames.map((label, i) => ({ value: String(i + 1).padStart(2, '0'), label }))}
        value={value.slice(5, 7)}
        onValueChange={(month) => onChange(`${value.slice(0, 4)}-${month}-01`)}
      />
      <Select
        aria-label="Year"
        className="w-20"
        options={years.map((each) => ({ value: String(each), label: each }))}
        value={String(year)}
        onValueChange={(next) => onChange(`${next}-${value.slice(5, 7)}-01`)}
      />
      <IconButton icon={ChevronRight} label="Next month" onClick={() => move(1)} />
    </div>
  )
}
