import { ListFilter, Plus, X } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Select } from '#core/ui/Select.tsx'
import { comparesNumbers, needsValue } from '#lib/databases/filledConditions.ts'
import type { SheetFilter } from '#lib/databases/filters.ts'
import { type DatabaseProperty, selectOptions } from '#lib/databases/model.ts'
import { operatorLabels } from '#lib/databases/operatorLabels.ts'
import { typeOf } from '#lib/databases/propertyTypes.ts'
import { readText } from '#lib/read.ts'

/** The list with a new filter on a column; the same list where there is no such column. */
export function withFilter(
  filters: readonly SheetFilter[],
  properties: readonly DatabaseProperty[],
  propertyId: string,
): SheetFilter[] {
  const property = properties.find(({ id }) => id === propertyId)
  if (!property) return [...filters]
  const operator = typeOf(property).operators[0] ?? 'equals'
  return [...filters, { id: crypto.randomUUID(), propertyId, operator, value: '' }]
}

interface SheetFilterBarProps {
  filters: readonly SheetFilter[]
  properties: readonly DatabaseProperty[]
  onFiltersChange: (filters: SheetFilter[]) => void
}

/** One chip per filter. All of them have to hold. */
export function SheetFilterBar({ filters, properties, onFiltersChange }: SheetFilterBarProps) {
  const known = useRef(new Set<string>())
  useEffect(() => {
    known.current = new Set(filters.map(({ id }) => id))
  }, [filters])
  if (filters.length === 0) return null
  return (
    <div className="flex shrink-0 animate-appear items-center gap-2 border-b px-3 py-1.5">
      <ListFilter aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <ul
        aria-label="Filters"
        className="flex min-w-0 flex-1 items-center gap-2 overflow-x-auto py-0.5"
      >
        {filters.map((filter) => (
          <FilterChip
            key={filter.id}
            filter={filter}
            isNew={filter.value === '' && !known.current.has(filter.id)}
            property={properties.find(({ id }) => id === filter.propertyId)}
            onChange={(change) =>
              onFiltersChange(
                filters.map((each) => (each === filter ? { ...each, ...change } : each)),
              )
            }
            onRemove={() => onFiltersChange(filters.filter((each) => each !== filter))}
          />
        ))}
        <li>
          <AddFilterPopover
            properties={properties}
            onAdd={(id) => onFiltersChange(withFilter(filters, properties, id))}
          />
        </li>
      </ul>
      <Button variant="ghost" size="sm" onClick={() => onFiltersChange([])}>
        Clear all
      </Button>
    </div>
  )
}

interface FilterChipProps {
  filter: SheetFilter
  /** Just added: its value is what one goes on to say. */
  isNew: boolean
  property: DatabaseProperty | undefined
  onChange: (change: Partial<SheetFilter>) => void
  onRemove: () => void
}

function FilterChip({ filter, isNew, property, onChange, onRemove }: FilterChipProps) {
  const chip = useRef<HTMLLIElement>(null)
  const begins = useRef(isNew)
  useEffect(() => {
    if (!begins.current) return
    const fields = chip.current?.querySelectorAll<HTMLElement>('input, [role=combobox]')
    fields?.item(fields.length - 1)?.focus()
  }, [])
  const value = readText(filter.value, '')
  const name = property?.name ?? 'Deleted column'
  const operators = property ? typeOf(property).operators : []
  const isChoice = property?.type === 'select' || property?.type === 'multiselect'
  return (
    <li
      ref={chip}
      className="flex shrink-0 items-center gap-1 rounded-md border bg-card py-0.5 pr-0.5 pl-2"
    >
      <span className="max-w-32 shrink-0 truncate font-medium text-xs">{name}</span>
      <Select
        size="sm"
        value={filter.operator}
        onValueChange={(operator) => onChange({ operator })}
        options={operators.map((each) => ({ value: each, label: operatorLabels[each] ?? each }))}
      />
      {needsValue(filter.operator) &&
        (isChoice ? (
          <Select
            size="sm"
            placeholder="Choose"
            value={value || null}
            onValueChange={(next) => onChange({ value: next })}
            options={selectOptions(property).map((each) => ({ value: each.id, label: each.name }))}
          />
        ) : property?.type === 'date' ? (
          <DatePicker
            value={value || null}
            onValueChange={(next) => onChange({ value: next ?? '' })}
            className="h-7 w-36"
          />
        ) : property && comparesNumbers(property.type, filter.operator) ? (
          <NumericInput
            aria-label={`Value for ${name}`}
            placeholder="Value"
            noFormat
            allowNegative
            value={value}
            onChange={(next) => onChange({ value: next })}
            className="w-28 shrink-0"
          />
        ) : (
          <Input
            aria-label={`Value for ${name}`}
            placeholder="Value"
            value={value}
            onValueChange={(next) => onChange({ value: next })}
            className="h-7 w-28"
          />
        ))}
      <IconButton
        icon={X}
        label={`Remove the filter on ${name}`}
        size="icon-sm"
        onClick={onRemove}
      />
    </li>
  )
}

interface AddFilterPopoverProps {
  properties: readonly DatabaseProperty[]
  onAdd: (propertyId: string) => void
}

export function AddFilterPopover({ properties, onAdd }: AddFilterPopoverProps) {
  const [open, setOpen] = useState(false)
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      title="Filter by column"
      className="w-56"
      trigger={
        <Button variant="ghost" size="sm">
          <Plus aria-hidden /> Add filter
        </Button>
      }
    >
      <ul className="max-h-72 overflow-y-auto">
        {properties.map(({ id, name }) => (
          <li key={id}>
            <button
              type="button"
              onClick={() => {
                setOpen(false)
                onAdd(id)
              }}
              className="h-8 w-full truncate rounded-md px-2 text-left hover:bg-accent"
            >
              {name}
            </button>
          </li>
        ))}
      </ul>
    </Popover>
  )
}
