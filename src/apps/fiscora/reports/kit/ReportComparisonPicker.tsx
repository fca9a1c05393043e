import { Select } from '#core/ui/Select.tsx'
import { type ReportComparison, reportComparisons } from '#lib/reports/period.ts'

const options = Object.entries(reportComparisons).map(([value, label]) => ({
  value: value as ReportComparison,
  label,
}))

interface ReportComparisonPickerProps {
  value: ReportComparison
  onChange: (comparison: ReportComparison) => void
}

export const ReportComparisonPicker = ({ value, onChange }: ReportComparisonPickerProps) => (
  <Select
    aria-label="Comparison"
    className="w-40"
    options={options}
    value={value}
    onValueChange={onChange}
  />
)
