/*
 * Offers the practice areas as a controlled select, with a first choice whose empty value stands
 * for all.
 */
import { Select } from '#core/ui/Select.tsx'
import { practiceAreas } from '#lib/legal/practice.ts'

/**
 * Built once when the module loads, so every select shares the same array.
 */
const options = [
  { value: '', label: 'All Practice Areas' },
  ...Object.entries(practiceAreas).map(([value, label]) => ({ value, label })),
]

interface PracticeAreaSelectProps {
  /** Empty for all. */
  value: string
  onValueChange: (value: string) => void
}

export const PracticeAreaSelect = (props: PracticeAreaSelectProps) => (
  <Select aria-label="Practice area" className="w-48" options={options} {...props} />
)
