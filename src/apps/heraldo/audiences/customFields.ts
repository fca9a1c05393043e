import type { Row } from '#core/data/client.ts'
import type { ConditionField } from '#core/filters/conditionFields.ts'
import { writeDay, writeFigure } from '#core/ui/notation.ts'
import { readDay } from '#lib/day.ts'
import { readObject } from '#lib/read.ts'
import type { TableField } from '#lib/tables/fields.ts'

export type CustomField = Row<'heraldo_custom_fields'>

/** How a file's cells are read for a field, so that "1.234,50" can be compared as a number later on. */
export const customKind = (type: string): TableField['kind'] =>
  type === 'number' ? 'number' : type === 'date' ? 'day' : 'text'

/** A field as conditions ask for it. */
export function customCondition({ name, label, field_type, options }: CustomField): ConditionField {
  const common = { value: `custom_fields.${name}`, label }
  if (options?.length) return { ...common, type: 'select', options }
  return { ...common, type: field_type === 'number' || field_type === 'date' ? field_type : 'text' }
}

/** What readers have in further fields, by the label of each; what nobody gave is left out. */
export const knownOf = (values: unknown, fields: readonly CustomField[]) =>
  fields.flatMap(({ name, label, field_type }) => {
    const value = readObject(values)[name]
    if (value === null || value === undefined || value === '') return []
    const day = field_type === 'date' && readDay(value)
    const isFigure = typeof value === 'number' && field_type === 'number'
    return { label, text: day ? writeDay(day) : isFigure ? writeFigure(value) : String(value) }
  })

/** What somebody typed into further fields, as it is stored. An emptied one is null. */
export const storedEdits = (edits: Record<string, string>, fields: readonly CustomField[]) =>
  Object.fromEntries(
    Object.entries(edits).map(([name, text]) => {
      const isNumber = fields.find((field) => field.name === name)?.field_type === 'number'
      return [name, text.trim() === '' ? null : isNumber ? Number(text) : text.trim()]
    }),
  )

/** What a field is called in double braces, after the header of its column. */
export function fieldName(header: string, taken: readonly string[]): string {
  const name =
    header
      .normalize('NFKD')
      .toLowerCase()
      .replace(/\p{M}/gu, '')
      .replaceAll('ß', 'ss')
      .replace(/[^a-z0-9]+/g, '_')
      .replace(/^_|_$/g, '') || 'field'
  let free = name
  for (let n = 2; taken.includes(free); n += 1) free = `${name}_${n}`
  return free
}
