import { Field } from '#core/ui/Field.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import type { Sheet } from '#lib/tables/cells.ts'

interface SheetChoiceProps {
  sheets: readonly Sheet[]
  value: number
  onValueChange: (sheet: number) => void
  label?: string
}

/** Which sheet of a workbook to import. Shown where there is more than one. */
export function SheetChoice({ sheets, value, onValueChange, label = 'Sheet' }: SheetChoiceProps) {
  if (sheets.length < 2) return null
  return (
    <Field label={label}>
      <Select
        options={sheets.map(({ name, rows }, i) => ({
          value: String(i),
          label: name,
          detail: `${writeFigure(rows.length)} rows`,
        }))}
        value={String(value)}
        onValueChange={(sheet) => onValueChange(Number(sheet))}
      />
    </Field>
  )
}
