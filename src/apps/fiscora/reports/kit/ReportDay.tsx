import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { type Day, localToday } from '#lib/day.ts'

let chosen: Day | undefined

/** The day on which a balance is read; the next report begins with the same. */
export function useReportDay() {
  const [day, setDay] = useState(() => chosen ?? localToday())
  return {
    day,
    setDay: (next: Day) => {
      chosen = next
      setDay(next)
    },
  }
}

interface ReportDayPickerProps {
  value: Day
  onChange: (day: Day) => void
}

export const ReportDayPicker = ({ value, onChange }: ReportDayPickerProps) => (
  <div className="flex items-center gap-2">
    <span className="text-muted-foreground">As of</span>
    <DatePicker
      aria-label="As of"
      className="w-36"
      value={value}
      onValueChange={(day) => day && onChange(day)}
    />
  </div>
)
