import type { FormulaContext } from '#lib/formula/evaluate.ts'
import { columnIndex } from '#lib/formula/reference.ts'
import type { FormulaValue } from '#lib/formula/values.ts'
import { cellOf, type DatabaseProperty, type DatabaseRow, type LinkedTables } from './model.ts'
import { cellValue } from './propertyTypes.ts'

export interface FormulaSurroundings {
  /** What TODAY and NOW answer. */
  now?: Date
  /** Related tables, by whose titles links read. */
  linked?: LinkedTables | undefined
  /** Notes tell "Price" from "price"; spreadsheets don't. */
  exactNames?: boolean
}

/** A table as formulas see it. Each column is read once, when the first formula asks for it. */
export interface TableContext extends FormulaContext {
  /** The values of each column that was read, by the column's index. */
  columns: (FormulaValue[] | undefined)[]
  columnValues: (index: number) => FormulaValue[]
  /** The index of the column with that name, or -1. */
  columnNamed: (name: string) => number
}

/** A slip such as A1:ZZZ9999 would fill the memory. */
const mostCells = 10_000_000

const noCells: readonly FormulaValue[] = []

export function createFormulaContext(
  properties: readonly DatabaseProperty[],
  rows: readonly DatabaseRow[],
  currentRowIndex: number,
  { now = new Date(), linked, exactNames = false }: FormulaSurroundings = {},
): TableContext {
  const nameOf = (name: string) => (exactNames ? name.trim() : name.trim().toLowerCase())
  // Formulas ask for the same few names in every row.
  const asked = new Map<string, number>()
  const columnNamed = (name: string): number => {
    const known = asked.get(name)
    if (known !== undefined) return known
    const index = byName.get(nameOf(name)) ?? -1
    asked.set(name, index)
    return index
  }
  const byName = new Map<string, number>()
  for (const [index, { name }] of properties.entries()) {
    // Of two columns with one name the first counts.
    if (!byName.has(nameOf(name))) byName.set(nameOf(name), index)
  }
  const columns: TableContext['columns'] = []
  const columnValues = (index: number) => {
    const property = properties[index]!
    columns[index] ??= rows.map((row) => cellValue(property, cellOf(row, property.id), linked))
    return columns[index]
  }
  const valueAt = (column: number, row: number): FormulaValue =>
    column >= 0 && column < properties.length ? (columnValues(column)[row] ?? null) : null

  return {
    currentRowIndex,
    now,
    columns,
    columnValues,
    columnNamed,
    getCellValue: ({ col, row }) => valueAt(columnIndex(col), row - 1),
    getRangeValues({ start, end }) {
      const [first, last] = [columnIndex(start.col), columnIndex(end.col)]
      if ((last - first) * Math.min(end.row, rows.length) > mostCells) {
        throw new RangeError('The range is too large')
      }
      const range: (readonly FormulaValue[])[] = []
      // Whole columns end with the table.
      const lastRow = Number.isFinite(end.row) ? end.row : rows.length
      for (let row = start.row - 1; row < lastRow; row += 1) {
        if (row >= rows.length) {
          range.push(noCells)
          continue
        }
        const values: FormulaValue[] = []
        for (let column = first; column <= last; column += 1) values.push(valueAt(column, row))
        range.push(values)
      }
      return range
    },
    getPropertyValue(name) {
      return valueAt(columnNamed(name), this.currentRowIndex)
    },
    getPropertyNames: () => properties.map(({ name }) => name),
    getAllRows: () =>
      rows.map((_, row) =>
        Object.fromEntries(properties.map(({ name }, column) => [name, valueAt(column, row)])),
      ),
  }
}
