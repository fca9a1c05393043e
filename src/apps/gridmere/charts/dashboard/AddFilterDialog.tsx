import { CalendarRange, ListFilter, Search } from 'lucide-react'
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import type { FilterConfig, FilterType } from './widgets.ts'

interface AddFilterDialogProps {
  databaseId: string
  properties: readonly DatabaseProperty[]
  onAdd: (title: string, config: FilterConfig) => void
  onClose: () => void
}

const kinds: { value: FilterType; label: string; icon: typeof Search }[] = [
  { value: 'select', label: 'List', icon: ListFilter },
  { value: 'dateRange', label: 'Dates', icon: CalendarRange },
  { value: 'search', label: 'Search', icon: Search },
]

const usualKind = (property: DatabaseProperty | undefined): FilterType => {
  if (property?.type === 'date') return 'dateRange'
  return property?.type === 'select' || property?.type === 'multiselect' ? 'select' : 'search'
}

export function AddFilterDialog({ databaseId, properties, onAdd, onClose }: AddFilterDialogProps) {
  const [property, setProperty] = useState(
    () => properties.find(({ type }) => type === 'select') ?? properties[0],
  )
  const [filterType, setFilterType] = useState(() => usualKind(property))
  return (
    <FormDialog
      title="Add Filter Control"
      description="It narrows every widget whose table has a column of this name."
      submitLabel="Add Filter"
      size="sm"
      canSubmit={property !== undefined}
      onSubmit={async () =>
        property && onAdd(property.name, { databaseId, propertyId: property.id, filterType })
      }
      onClose={onClose}
    >
      <Field label="Column">
        <Select
          options={properties.map(({ id, name }) => ({ value: id, label: name }))}
          value={property?.id ?? null}
          onValueChange={(id) => {
            const next = properties.find((each) => each.id === id)
            setProperty(next)
            setFilterType(usualKind(next))
          }}
        />
      </Field>
      <OptionCardPicker
        aria-label="Kind of filter"
        columns={3}
        centered
        options={kinds.map((kind) => ({
          ...kind,
          disabled: kind.value === 'dateRange' && property?.type !== 'date',
        }))}
        value={filterType}
        onChange={setFilterType}
      />
    </FormDialog>
  )
}
