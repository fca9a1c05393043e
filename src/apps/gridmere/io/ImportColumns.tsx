import { Select } from '#core/ui/Select.tsx'
import type { PropertyRecord } from '#lib/databases/sheetChange.ts'
import { type ImportColumn, isFillable } from './planImport.ts'

interface ImportColumnsProps {
  columns: readonly ImportColumn[]
  properties: readonly PropertyRecord[]
  sampleOf: (place: number) => string | undefined
  onChange: (place: number, change: Partial<ImportColumn>) => void
}

const types = [
  { value: 'text', label: 'Text' },
  { value: 'number', label: 'Number' },
  { value: 'select', label: 'Select' },
  { value: 'multiselect', label: 'Multi-select' },
  { value: 'date', label: 'Date' },
  { value: 'checkbox', label: 'Checkbox' },
  { value: 'email', label: 'Email' },
  { value: 'url', label: 'URL' },
  { value: 'phone', label: 'Phone' },
  { value: 'rating', label: 'Rating' },
  { value: 'progress', label: 'Progress' },
]

/** Says for each column of the file where it goes, and of which type a new one is. */
export function ImportColumns({ columns, properties, sampleOf, onChange }: ImportColumnsProps) {
  const taken = new Set(columns.map(({ target }) => target))
  return (
    <ul className="divide-y rounded-lg border">
      {columns.map(({ header, target, type }, place) => {
        const name = header || `Column ${place + 1}`
        const sample = sampleOf(place)
        const existing = properties.find(({ id }) => id === target)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a file's columns have no other name that is theirs alone.
          <li key={place} className="grid grid-cols-[1fr_12rem_9rem] items-center gap-3 px-3 py-2">
            <div className="min-w-0">
              <p className="truncate font-medium">{name}</p>
              <p className="truncate text-muted-foreground text-xs" title={sample}>
                {sample ?? 'Empty'}
              </p>
            </div>
            <Select
              aria-label={`Where ${name} goes`}
              value={target ?? 'none'}
              onValueChange={(next) => onChange(place, { target: next === 'none' ? null : next })}
              options={[
                { value: 'new', label: 'New column' },
                { value: 'none', label: "Don't import" },
                ...properties
                  .filter((property) => isFillable(property))
                  .map(({ id, name: label }) => ({
                    value: id,
                    label,
                    disabled: id !== target && taken.has(id),
                  })),
              ]}
            />
            {existing || target === null ? (
              <p className="px-2.5 text-muted-foreground">
                {types.find(({ value }) => value === existing?.type)?.label}
              </p>
            ) : (
              <Select
                aria-label={`Type of ${name}`}
                options={types}
                value={type}
                onValueChange={(next) => onChange(place, { type: next, options: {} })}
              />
            )}
          </li>
        )
      })}
    </ul>
  )
}
