/*
 * Shows a button with a popover of filter fields, built from the columns it is given. The filters
 * belong to the caller: a change produces a new object with the edited column merged in and goes
 * out through onChange, and the fields then show what comes back. The rows themselves aren't
 * filtered here.
 */
import { ListFilter } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import {
  type Bounds,
  type ColumnFilters,
  type FilteredColumn,
  isNarrowed,
} from './filterByColumns.ts'

interface ColumnFilterButtonProps<Row> {
  columns: readonly FilteredColumn<Row>[]
  filters: ColumnFilters
  onChange: (filters: ColumnFilters) => void
}

/** Narrows a table column by column. */
export function ColumnFilterButton<Row>({
  columns,
  filters,
  onChange,
}: ColumnFilterButtonProps<Row>) {
  // Counts narrowed columns and not filled fields, so a column with both from and to set counts
  // once. Fields that were emptied leave an entry behind, which is why isNarrowed is asked and not
  // whether the key exists.
  const count = columns.filter(({ id }) => isNarrowed(filters[id])).length
  return (
    <Popover
      title="Filter by column"
      className="w-96"
      trigger={
        <Button variant="outline" size="sm">
          <ListFilter aria-hidden />
          Filter{count > 0 && ` (${count})`}
        </Button>
      }
    >
      <div className="grid grid-cols-2 gap-3">
        {columns.map(({ id, label, kind }) => {
          // A column without a filter yet starts from an empty object.
          const own = filters[id] ?? {}
          // Keeps the column's other bound: with { value: { from: '100' } }, typing 500 on the to
          // side gives { value: { from: '100', to: '500' } }.
          const set = (change: Bounds) => onChange({ ...filters, [id]: { ...own, ...change } })
          if (kind === 'text') {
            return (
              <Field key={id} label={label}>
                <Input value={own.words ?? ''} onValueChange={(words) => set({ words })} />
              </Field>
            )
          }
          // Other kinds get two fields, one per bound. Numbers stay text, and a day that is
          // cleared is stored as empty text, which the picker gets back as null.
          return (['from', 'to'] as const).map((side) => (
            <Field key={id + side} label={`${label} ${side}`}>
              {kind === 'number' ? (
                <NumericInput value={own[side] ?? ''} onChange={(text) => set({ [side]: text })} />
              ) : (
                <DatePicker
                  value={own[side] || null}
                  onValueChange={(day) => set({ [side]: day ?? '' })}
                />
              )}
            </Field>
          ))
        })}
      </div>
      {count > 0 && (
        <Button variant="ghost" size="sm" className="mt-3" onClick={() => onChange({})}>
          Clear
        </Button>
      )}
    </Popover>
  )
}
