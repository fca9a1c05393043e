import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { Grouping } from './slices.ts'

const groupings: { value: Grouping; label: string }[] = [
  { value: 'holder', label: 'Holders' },
  { value: 'class', label: 'Classes' },
  { value: 'type', label: 'Types' },
]

interface GroupingControlProps {
  value: Grouping
  onValueChange: (grouping: Grouping) => void
}

export function GroupingControl(props: GroupingControlProps) {
  return <SegmentedControl label="Divided by" options={groupings} {...props} />
}
