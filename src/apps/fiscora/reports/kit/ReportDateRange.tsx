import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type PeriodPreset,
  periodPresets,
  presetOf,
  type ReportPeriod,
  resolveReportPeriod,
} from '#lib/reports/period.ts'

interface ReportDateRangeProps {
  value: ReportPeriod
  onChange: (period: ReportPeriod) => void
}

/** Two days, both included. One left empty leaves its side open. */
export const ReportDateRange = ({ value, onChange }: ReportDateRangeProps) => (
  <div className="flex items-center gap-1.5">
    <DatePicker
      aria-label="From"
      placeholder="First day"
      className="w-34"
      value={value.from || null}
      onValueChange={(day) => onChange({ ...value, from: day ?? '' })}
    />
    <span aria-hidden className="text-muted-foreground">
      →
    </span>
    <DatePicker
      aria-label="To"
      placeholder="Last day"
      className="w-34"
      value={value.to || null}
      onValueChange={(day) => onChange({ ...value, to: day ?? '' })}
    />
  </div>
)

const presets = Object.entries(periodPresets).map(([value, label]) => ({
  value: value as PeriodPreset,
  label,
}))

/** The usual periods by name, and beside them the days. */
export const ReportPeriodPicker = ({ value, onChange }: ReportDateRangeProps) => (
  <div className="flex flex-wrap items-center gap-2">
    <Select
      aria-label="Period"
      className="w-36"
      options={presets}
      value={presetOf(value)}
      onValueChange={(preset) => preset !== 'custom' && onChange(resolveReportPeriod({ preset }))}
    />
    <ReportDateRange value={value} onChange={onChange} />
  </div>
)
