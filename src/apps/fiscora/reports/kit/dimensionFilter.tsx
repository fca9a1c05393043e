import { useMemo } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { useLineChoices } from '../../ledger/journal/lineChoices.ts'
import type { LineFilter } from './accountLines.ts'

const dimensions = [
  { key: 'class_id', label: 'Classes' },
  { key: 'cost_center_id', label: 'Cost centers' },
  { key: 'location_id', label: 'Locations' },
  { key: 'project_id', label: 'Projects' },
] as const

interface ReportDimensionFilterProps {
  value: LineFilter
  onChange: (where: LineFilter) => void
}

/** Narrows a report to one class, cost center, location or project. Not there while there are none. */
export function ReportDimensionFilter({ value, onChange }: ReportDimensionFilterProps) {
  const choices = useLineChoices()
  const groups = useMemo(
    () =>
      dimensions
        .map(({ key, label }) => ({
          label,
          options: choices[key].map((choice) => ({
            value: `${key} ${choice.id}`,
            text: choice.label,
          })),
        }))
        .filter(({ options }) => options.length > 0),
    [choices],
  )
  if (groups.length === 0) return null
  const [key, id] = Object.entries(value)[0] ?? []
  return (
    <Combobox
      aria-label="Dimension"
      className="w-44"
      options={[
        { label: 'Whole company', options: [{ value: 'all', text: 'All dimensions' }] },
        ...groups,
      ]}
      value={key ? `${key} ${id}` : 'all'}
      onValueChange={(next) => {
        const [column = '', chosen = ''] = next.split(' ')
        onChange(next === 'all' ? {} : { [column]: chosen })
      }}
    />
  )
}
