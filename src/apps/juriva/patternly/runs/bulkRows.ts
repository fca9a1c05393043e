import type { Json } from '#core/data/client.ts'
import type { RichNode } from '#lib/richText/document.ts'
import type { TableField } from '#lib/tables/fields.ts'
import type { TableRecord } from '#lib/tables/records.ts'
import { type Formats, fillTitle } from '#lib/templates/fillTemplate.ts'
import {
  collectVariableKeys,
  type FieldPlace,
  fieldPlaces,
} from '#lib/templates/resolveVariables.ts'
import { type TemplateVariable, untouched, type VariableRegistry } from '#lib/templates/variable.ts'
import type { BulkRow } from '../records/runs.ts'

const kinds: Partial<Record<TemplateVariable['variable_type'], TableField['kind']>> = {
  number: 'number',
  percent: 'number',
  currency: 'number',
  duration: 'number',
  date: 'day',
}

/** In which currency a text writes an amount; nothing where it does so in several. */
function currencyIn(places: readonly FieldPlace[], isMoney: boolean, usual: string) {
  const codes = new Set(
    places.flatMap(({ format }) => {
      const [asked, code] = format?.split(':') ?? []
      return asked === 'currency' ? (code?.toUpperCase() ?? usual) : isMoney ? usual : []
    }),
  )
  return codes.size === 1 ? [...codes][0] : undefined
}

/** What a list can hold for a template: a column for each of its fields. Amounts are in this currency, or their rows are refused. */
export const bulkFields = (
  body: RichNode,
  registry: VariableRegistry,
  usualCurrency: string,
): TableField[] =>
  [...Map.groupBy(fieldPlaces(body), ({ key }) => key)].map(([key, places]) => {
    const { label = key, variable_type } = registry[key] ?? {}
    const kind = variable_type && kinds[variable_type]
    const currency = currencyIn(places, variable_type === 'currency', usualCurrency)
    return {
      key,
      label,
      headers: [key.replaceAll('_', ' ')],
      ...(kind && { kind }),
      ...(currency && { currency }),
    }
  })

/** Tells the documents of a list apart: by a name, else by the first words that each row fills in. */
export function bulkTitle(title: string, body: RichNode, registry: VariableRegistry): string {
  const keys = collectVariableKeys(body)
  const told =
    keys.find((key) => /name/i.test(key)) ??
    keys.find((key) => registry[key]?.variable_type === 'string')
  return told ? `${title} – {{${told}}}` : title
}

const yes = /^(true|1|yes|y|ja|oui|sí|si|x)$/i

/** Lists say "yes" in many languages, and name a choice as the form does. */
function readCell(value: Json, { variable_type, enum_options }: Partial<TemplateVariable>): Json {
  const text = String(value).trim()
  if (variable_type === 'boolean') return yes.test(text)
  const isMeant = (name: string) => name.toLowerCase() === text.toLowerCase()
  const option = enum_options?.find((each) => isMeant(each.value) || isMeant(each.label))
  return option?.value ?? value
}

/** A row of a list as the values of one document. An empty cell leaves its field to the template; a switch then says no. */
export function bulkRow(
  { row, values }: TableRecord<TableField>,
  registry: VariableRegistry,
  titleOf: string,
  formats: Formats,
): BulkRow {
  const given = Object.entries(values as Record<string, Json>).filter(
    ([, value]) => value !== null && value !== '',
  )
  const context = {
    ...(untouched(Object.keys(values).flatMap((key) => registry[key] ?? [])) as typeof values),
    ...Object.fromEntries(given.map(([key, value]) => [key, readCell(value, registry[key] ?? {})])),
  } as Record<string, Json>
  return {
    row,
    row_data: Object.fromEntries(given),
    context_values: context,
    document_title: fillTitle(titleOf, registry, context, formats),
  }
}
