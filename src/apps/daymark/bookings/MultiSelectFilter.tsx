/*
 * Draws a button that opens a list of checkboxes for choosing any number of values. The choice
 * belongs to the caller: `selected` comes in, and a tick, "Select All" or "Clear selection" hands
 * a complete new array to `onChange`. The search text is the only state kept here, and it narrows
 * which boxes are drawn without touching what is selected.
 */
import { ChevronDown } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { cn } from '#core/ui/cn.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'

interface FilterOption {
  value: string
  label: string
  color?: string
}

interface MultiSelectFilterProps {
  label: string
  options: readonly FilterOption[]
  selected: readonly string[]
  onChange: (selected: string[]) => void
  searchable?: boolean
}

/** Narrows a list to any number of a column's values. */
export function MultiSelectFilter({
  label,
  options,
  selected,
  onChange,
  searchable = false,
}: MultiSelectFilterProps) {
  const [search, setSearch] = useState('')
  const [only] = selected
  // One chosen value shows its own label, more show a count: with the label "Status", two values
  // give "Status (2)". A single value that has no matching option falls back to the plain label.
  const name =
    selected.length === 1
      ? (options.find(({ value }) => value === only)?.label ?? label)
      : selected.length > 1
        ? `${label} (${selected.length})`
        : label
  // An empty or blank search keeps every option, since each string includes the empty one. Without
  // `searchable` the text stays empty, so nothing is filtered.
  const shown = options.filter((option) =>
    option.label.toLowerCase().includes(search.trim().toLowerCase()),
  )
  // Compares counts alone, which relies on `selected` holding distinct values that all occur in
  // `options`. "Select All" goes by `options` and not by `shown`, so it also ticks what a search
  // has hidden.
  const isAll = selected.length === options.length
  return (
    <Popover
      className="w-64"
      trigger={
        <Button
          variant="outline"
          size="sm"
          className={cn('max-w-56', selected.length > 0 && 'border-primary text-primary')}
        >
          <span className="truncate">{name}</span> <ChevronDown aria-hidden />
        </Button>
      }
    >
      {searchable && (
        <SearchField
          label="Search..."
          value={search}
          onValueChange={setSearch}
          className="mb-2 w-full"
        />
      )}
      <div className="flex max-h-72 flex-col gap-2 overflow-y-auto">
        {options.length > 2 && (
          <Checkbox
            label="Select All"
            checked={isAll}
            onCheckedChange={() => onChange(isAll ? [] : options.map(({ value }) => value))}
          />
        )}
        {shown.length === 0 && <p className="text-muted-foreground">No options</p>}
        {shown.map(({ value, label: text, color }) => (
          <Checkbox
            key={value}
            checked={selected.includes(value)}
            onCheckedChange={(isOn) =>
              onChange(isOn ? [...selected, value] : selected.filter((each) => each !== value))
            }
            label={
              <span className="flex min-w-0 items-center gap-1.5">
                {color && (
                  <span
                    aria-hidden
                    style={{ background: color }}
                    className="size-2 shrink-0 rounded-full"
                  />
                )}
                <span className="truncate">{text}</span>
              </span>
            }
          />
        ))}
      </div>
      {selected.length > 0 && (
        <Button variant="ghost" size="sm" className="mt-2 w-full" onClick={() => onChange([])}>
          Clear selection
        </Button>
      )}
    </Popover>
  )
}
