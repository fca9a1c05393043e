import { cellWords } from '#lib/databases/cellReading.ts'
import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  findOption,
  isEmptyCell,
  type LinkedTables,
  selectOptions,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import { isObject, readText } from '#lib/read.ts'

export interface FilterChoice {
  value: string
  label: string
}

/** What a filter offers: the column's options, or the values that occur in it. */
export function filterChoices(
  property: DatabaseProperty,
  rows: readonly DatabaseRow[],
): FilterChoice[] {
  const options = selectOptions(property)
  if (options.length > 0) return options.map(({ id, name }) => ({ value: id, label: name }))
  const words = new Set(rows.map((row) => cellWords(cellOf(row, property.id))))
  words.delete('')
  return [...words].sort().map((text) => ({ value: text, label: text }))
}

/** A filter control with the value that was chosen in it. */
export interface ActiveFilter {
  databaseId: string
  property: DatabaseProperty
  filterType: string
  value: unknown
}

type Test = (cell: unknown, property: DatabaseProperty, linked?: LinkedTables) => boolean

function testOf({ property, filterType, value }: ActiveFilter): Test | undefined {
  if (filterType === 'dateRange') {
    const range = isObject(value) ? value : {}
    const [start, end] = [readText(range.start, ''), readText(range.end, '')]
    if (!start && !end) return undefined
    return (cell) => {
      const day = readLocalDay(cell)
      return day !== undefined && (!start || day >= start) && (!end || day <= end)
    }
  }
  if (typeof value !== 'string' || !value) return undefined
  if (filterType === 'search') {
    const wanted = value.toLowerCase()
    return (cell, own, linked) => cellText(own, cell, linked).toLowerCase().includes(wanted)
  }
  // Another table has the same options under ids of its own.
  const name = findOption(property, value)?.name
  return (cell, own) =>
    name === undefined
      ? !isEmptyCell(cell) && cellWords(cell) === value
      : [cell].flat().some((each) => findOption(own, each)?.name === name)
}

/** A filter's own column, or in another table the one of the same name and kind. */
const counterpart = (
  { databaseId, property }: ActiveFilter,
  properties: readonly DatabaseProperty[],
  tableId: string,
) =>
  properties.find((each) =>
    databaseId === tableId
      ? each.id === property.id
      : each.type === property.type && each.name.toLowerCase() === property.name.toLowerCase(),
  )

/** The rows of a table that pass a dashboard's filters. One whose column it lacks leaves it as it is. */
export function applyDashboardFilters<Row extends DatabaseRow>(
  tableId: string,
  rows: readonly Row[],
  properties: readonly DatabaseProperty[],
  filters: readonly ActiveFilter[],
  linked?: LinkedTables,
): readonly Row[] {
  const tests = filters.flatMap((filter) => {
    const own = counterpart(filter, properties, tableId)
    const test = testOf(filter)
    return own && test ? [(row: Row) => test(cellOf(row, own.id), own, linked)] : []
  })
  return tests.length > 0 ? rows.filter((row) => tests.every((test) => test(row))) : rows
}
