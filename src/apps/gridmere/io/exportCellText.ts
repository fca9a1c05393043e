import {
  type DatabaseProperty,
  findOption,
  optionOf,
  type SelectOption,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { isFormulaDate, readDate, readLocalDay, toText } from '#lib/formula/values.ts'
import { writeTags } from '#lib/tagText.ts'

export type OptionLookup = ReadonlyMap<string, SelectOption>

/** A column as an export needs it; it can travel to a worker. */
export type ExportColumn = Pick<DatabaseProperty, 'id' | 'name' | 'type' | 'options'>

const allDigits = new Intl.NumberFormat('en-US', {
  useGrouping: false,
  maximumSignificantDigits: 17,
})

/** Every digit of a number, and no power of ten, which not all programs read. */
const numberText = (value: number): string => {
  const text = String(value)
  return text.includes('e') && Number.isFinite(value) ? allDigits.format(value) : text
}

const two = (part: number) => String(part).padStart(2, '0')

/** A calendar day, the same one everywhere; with its time of day where the column has one. */
function dateText(value: string, column: ExportColumn): string {
  const day = readLocalDay(value)
  if (!day) return value
  const date = optionOf(column, 'includeTime') === true && readDate(value)
  if (!date || Number.isInteger(date.serial)) return day
  const moment = new Date(value)
  const seconds = moment.getSeconds() ? `:${two(moment.getSeconds())}` : ''
  return `${day} ${two(moment.getHours())}:${two(moment.getMinutes())}${seconds}`
}

/** In quotes only where a name would come back as two. */
const choicesText = (names: readonly string[]): string =>
  names.some((name) => /[;"]/.test(name)) ? writeTags(names) : names.join('; ')

/** The text of one value in a file. What the import reads of it is the value again. */
export function exportCellText(value: unknown, column: ExportColumn): string {
  if (value === null || value === undefined) return ''
  switch (column.type) {
    case 'checkbox':
      return value === true ? 'TRUE' : 'FALSE'
    case 'date':
      return typeof value === 'string' ? dateText(value, column) : String(value)
    case 'select':
      return findOption(column, value)?.name ?? String(value)
    case 'multiselect':
      return Array.isArray(value)
        ? choicesText(value.map((id) => findOption(column, id)?.name ?? String(id)))
        : String(value)
    case 'progress':
      return typeof value === 'number' ? `${numberText(value)}%` : String(value)
    default:
      if (typeof value === 'number') return numberText(value)
      if (isFormulaDate(value)) return toText(value)
      return typeof value === 'object' ? cellText(column, value) : String(value)
  }
}
