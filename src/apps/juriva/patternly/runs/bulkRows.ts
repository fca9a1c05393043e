import type { Json } from '#core/data/client.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { type Formats, fillTitle } from '#lib/templates/fillTemplate.ts'
import type { TemplateVariable, VariableRegistry } from '#lib/templates/variable.ts'
import type { BulkRow } from '../records/runs.ts'

const kinds: Partial<Record<TemplateVariable['variable_type'], TableField['kind']>> = {
  number: 'number',
  percent: 'number',
  currency: 'number',
  duration: 'number',
  date: 'day',
}

/** What a list can hold for a template: a column for each of its fields. */
export const bulkFields = (keys: readonly string[], registry: VariableRegistry): TableField[] =>
  keys.map((key) => {
    const { label = key, variable_type } = registry[key] ?? {}
    const kind = variable_type && kinds[variable_type]
    return { key, label, headers: [key.replaceAll('_', ' ')], ...(kind && { kind }) }
  })

const yes = /^(true|1|yes|y|ja|oui|sí|si|x)$/i

/** A row of a list as the values of one document. An empty cell leaves its field to the template. */
export function bulkRow(
  { values }: TableRecord<TableField>,
  registry: VariableRegistry,
  titleOf: string,
  formats: Formats,
): BulkRow {
  const given = Object.entries(values as Record<string, Json>).filter(
    ([, value]) => value !== null && value !== '',
  )
  const context = Object.fromEntries(
    given.map(([key, value]) => [
      key,
      registry[key]?.variable_type === 'boolean' ? yes.test(String(value)) : value,
    ]),
  )
  return {
    row_data: Object.fromEntries(given),
    context_values: context,
    document_title: fillTitle(titleOf, registry, context, formats),
  }
}
