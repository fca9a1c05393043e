import type { Row } from '#core/data/client.ts'
import type { ConditionField } from '#core/filters/conditionFields.ts'
import type { TableField } from '#lib/tables/fields.ts'

type CustomField = Row<'heraldo_custom_fields'>

/** How a file's cells are read for a field, so that "1.234,50" can be compared as a number later on. */
export const customKind = (type: string): TableField['kind'] =>
  type === 'number' ? 'number' : type === 'date' ? 'day' : 'text'

/** A field as conditions ask for it. */
export function customCondition({ name, label, field_type, options }: CustomField): ConditionField {
  const common = { value: `custom_fields.${name}`, label }
  if (options?.length) return { ...common, type: 'select', options }
  return { ...common, type: field_type === 'number' || field_type === 'date' ? field_type : 'text' }
}

/** What a field is called in double braces, after the header of its column. */
export function fieldName(header: string, taken: readonly string[]): string {
  const name =
    header
      .normalize('NFKD')
      .toLowerCase()
      .replace(/\p{M}/gu, '')
      .replace(/[^a-z0-9]+/g, '_')
      .replace(/^_|_$/g, '') || 'field'
  let free = name
  for (let n = 2; taken.includes(free); n += 1) free = `${name}_${n}`
  return free
}
