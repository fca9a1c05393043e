import { Plus, X } from 'lucide-react'
import { useId, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { ChartFilter } from '#lib/charts/chartConfig.ts'
import { type DatabaseProperty, selectOptions } from '#lib/databases/model.ts'
import { readDay } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { filterOperators } from './chartTypes.ts'

interface ChartFilterEditorProps {
  filters: readonly ChartFilter[]
  properties: readonly DatabaseProperty[]
  onChange: (filters: ChartFilter[]) => void
}

/** Which rows a chart counts. */
export function ChartFilterEditor({ filters, properties, onChange }: ChartFilterEditorProps) {
  const [open, setOpen] = useState(filters.length > 0)
  const replace = (at: number, filter: ChartFilter) => onChange(filters.toSpliced(at, 1, filter))
  const add = () => {
    onChange([...filters, { propertyId: properties[0]!.id, operator: 'equals', value: '' }])
    setOpen(true)
  }
  return (
    <div className="relative">
      <Collapsible
        open={open}
        onOpenChange={setOpen}
        title={
          <>
            Data Filters
            {filters.length > 0 && (
              <span className="rounded-full bg-accent px-1.5 text-xs tabular-nums">
                {filters.length}
              </span>
            )}
          </>
        }
      >
        {filters.length === 0 ? (
          <p className="text-muted-foreground text-xs">
            No filters applied. Add filters to subset chart data.
          </p>
        ) : (
          <ul className="flex flex-col gap-2">
            {filters.map((filter, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: filters have no key of their own.
              <li key={index} className="flex items-center gap-1">
                <Select
                  size="sm"
                  aria-label="Column"
                  className="min-w-0 flex-1"
                  options={properties.map(({ id, name }) => ({ value: id, label: name }))}
                  value={filter.propertyId}
                  onValueChange={(propertyId) => {
                    const property = properties.find(({ id }) => id === propertyId)
                    const operator = filterOperators(property)[0]!.value
                    replace(index, { propertyId, operator, value: '' })
                  }}
                />
                <FilterCondition
                  filter={filter}
                  property={properties.find(({ id }) => id === filter.propertyId)}
                  onChange={(next) => replace(index, next)}
                />
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label="Remove filter"
                  onClick={() => onChange(filters.toSpliced(index, 1))}
                />
              </li>
            ))}
          </ul>
        )}
      </Collapsible>
      <Button
        variant="ghost"
        size="sm"
        disabled={properties.length === 0}
        onClick={add}
        className="absolute top-0.5 right-0"
      >
        <Plus aria-hidden /> Add Filter
      </Button>
    </div>
  )
}

interface FilterConditionProps {
  filter: ChartFilter
  property: DatabaseProperty | undefined
  onChange: (filter: ChartFilter) => void
}

function FilterCondition({ filter, property, onChange }: FilterConditionProps) {
  const { operator, value } = filter
  const choices = useId()
  const set = (next: string | number) => onChange({ ...filter, value: next })
  const isNumber = property?.type === 'number'
  const names = property ? selectOptions(property).map(({ name }) => name) : []
  return (
    <>
      <Select
        size="sm"
        aria-label="Condition"
        className="w-28 shrink-0"
        options={filterOperators(property)}
        value={operator}
        onValueChange={(next) => onChange({ ...filter, operator: next })}
      />
      {operator !== 'isEmpty' &&
        operator !== 'isNotEmpty' &&
        (property?.type === 'date' ? (
          <DatePicker
            value={readDay(String(value)) ?? null}
            onValueChange={(day) => set(day ?? '')}
            placeholder="Value..."
            className="h-7 min-w-0 flex-1 text-xs"
          />
        ) : isNumber ? (
          <NumericInput
            aria-label="Value"
            placeholder="Value..."
            noFormat
            allowNegative
            value={String(value)}
            onChange={(text) => set(toNumber(text))}
            className="h-7 min-w-0 flex-1 text-xs"
          />
        ) : (
          <>
            <Input
              aria-label="Value"
              placeholder="Value..."
              list={names.length > 0 ? choices : undefined}
              value={value}
              onValueChange={set}
              className="h-7 min-w-0 flex-1 text-xs"
            />
            {names.length > 0 && (
              <datalist id={choices}>
                {names.map((name) => (
                  <option key={name} value={name} />
                ))}
              </datalist>
            )}
          </>
        ))}
    </>
  )
}
