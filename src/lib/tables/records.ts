import type { Day } from '#lib/day.ts'
import { currencyOfSign, currencySignOf } from './amountCurrency.ts'
import { readAmount, unitOfHeader } from './amountUnit.ts'
import { type Cell, isBlankRow, textOf } from './cells.ts'
import type { Conventions } from './conventions.ts'
import { readCellDay, readCellMoment } from './dayText.ts'
import type { ColumnMatch, TableField } from './fields.ts'
import { readNumber, withoutScale } from './numberText.ts'

type ValueOf<Field extends TableField> = Field extends { kind: 'number' }
  ? number | null
  : Field extends { kind: 'day' | 'moment' }
    ? Day | null
    : string

/** What was read of one row. Numbers and days are null where the cell is empty, texts are empty. */
type TableValues<Field extends TableField> = {
  [key in Field['key']]: ValueOf<Extract<Field, { key: key }>>
}

/** Something in a row that can't be imported as it stands. */
export interface RowProblem {
  /** As the file counts: its first row is 1. */
  row: number
  /** The label of the field at fault. */
  field?: string
  /** What the cell shows. */
  text: string
  reason: string
}

export interface TableRecord<Field extends TableField> {
  row: number
  values: TableValues<Field>
}

export interface ReadRecords<Field extends TableField> {
  /** The rows that could be read whole. */
  records: TableRecord<Field>[]
  problems: RowProblem[]
}

const unreadable = { text: '', number: 'Not a number', day: 'Not a date', moment: 'Not a date' }

export interface RecordReading<Field extends TableField> {
  fields: readonly Field[]
  match: ColumnMatch
  conventions: Conventions
  /** The row that names the columns, counted from 0; the records begin below it. */
  headerRow: number
}

/**
 * Reads the rows below the header by their matched columns. A row with anything that can't be read is
 * left out and listed with the reason: nothing becomes 0 or goes missing in silence. What an amount says of its
 * currency is taken over into an empty field called "currency", and refused where it contradicts.
 */
export function readRecords<const Field extends TableField>(
  rows: readonly Cell[][],
  { fields, match, conventions, headerRow }: RecordReading<Field>,
  /** Only these rows, counted from 0, where the whole file would take too long at once. */
  [from, to] = [headerRow + 1, rows.length],
): ReadRecords<Field> {
  const records: TableRecord<Field>[] = []
  const problems: RowProblem[] = []
  const units = new Map(
    fields
      .filter(({ isShortened }) => isShortened)
      .map(({ key }) => [
        key,
        unitOfHeader(textOf(rows[headerRow]?.[match[key as Field['key']] ?? -1])),
      ]),
  )
  for (let i = from; i < to; i += 1) {
    const cells = rows[i]
    if (!cells || isBlankRow(cells)) continue
    const row = i + 1
    const values: Record<string, unknown> = {}
    const before = problems.length
    for (const field of fields) {
      const column = match[field.key]
      const stored = typeof column === 'number' ? cells[column] : undefined
      const cell =
        field.unit && typeof stored === 'string' ? stored.replace(field.unit, '') : stored
      const unit = units.get(field.key)
      const value = unit
        ? readAmount(cell, conventions.decimal, unit.zeros)
        : readValue(cell, field.kind, conventions)
      const reason =
        value === undefined
          ? unreadable[field.kind ?? 'text']
          : value === null || value === ''
            ? field.required === true && 'Missing'
            : field.check?.(value as never)
      if (reason) problems.push({ row, field: field.label, text: textOf(cell), reason })
      values[field.key] = value
    }
    for (const { key, label, kind, currency: only } of fields) {
      const text = textOf(cells[match[key as Field['key']] ?? -1])
      if (kind !== 'number' || values[key] === null) continue
      const told = typeof values.currency === 'string' ? values.currency : only
      const unit = units.get(key)
      const sign = unit
        ? currencySignOf(withoutScale(text).text) || (values.currency ? '' : unit.sign)
        : currencySignOf(text)
      if (!sign) continue
      if (told === undefined) continue
      const wanted = currencyOfSign(told)
      if (told === '') values.currency = sign
      else if (wanted && currencyOfSign(sign, wanted) !== wanted) {
        problems.push({ row, field: label, text, reason: `Not in ${wanted}` })
      }
    }
    if (problems.length === before) records.push({ row, values: values as TableValues<Field> })
  }
  return { records, problems }
}

function readValue(cell: Cell | undefined, kind: TableField['kind'], how: Conventions) {
  if (kind === 'number') return readNumber(cell, how.decimal)
  if (kind === 'moment') return readCellMoment(cell, how.dayOrder)
  return kind === 'day' ? readCellDay(cell, how.dayOrder) : textOf(cell)
}
