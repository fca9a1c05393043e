import { type Cell, textOf } from './cells.ts'

/** What an import looks for in the columns of a file. */
export interface TableField {
  key: string
  label: string
  /** How its cells are read; text as it is where nothing is said. A moment may be a day without a time. */
  kind?: 'text' | 'number' | 'day' | 'moment'
  /** It needs a column, and a row without it can't be read; "column" leaves its cells free. */
  required?: boolean | 'column'
  /** Other headers under which files carry it. Letter case, blanks and marks don't count. */
  headers?: readonly string[]
  help?: string
  /** Of an amount: the only currency that it can be in, where no other field names one. */
  currency?: string
  /** Of an amount: it may be written as "$2.5M", or stand below a header that says "€ in thousands" or "($M)". */
  isShortened?: boolean
  /** Of a count: what may stand behind it and says nothing more, such as "shares". */
  unit?: RegExp
  /** Says what is wrong with a value that could be read: "Shares can't be below zero." */
  check?: (value: never) => string | undefined
}

/** The column of each field, counted from 0, or null where it isn't imported. */
export type ColumnMatch<Key extends string = string> = Record<Key, number | null>

const headerKey = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}%#]+/gu, '')

const namesOf = (field: TableField) =>
  [field.label, field.key, ...(field.headers ?? [])].map(headerKey)

/**
 * Finds each field's column by its header: first those that have one of its names, then those that
 * contain one ("Investment amount (USD)"). No column serves two fields.
 */
export function matchColumns<const Field extends TableField>(
  headers: readonly string[],
  fields: readonly Field[],
): ColumnMatch<Field['key']> {
  const keys = headers.map(headerKey)
  const taken = new Set<number>()
  const match: Record<string, number | null> = Object.fromEntries(
    fields.map(({ key }) => [key, null]),
  )
  const fits = [
    (header: string, name: string) => header === name,
    (header: string, name: string) => name.length > 3 && header.includes(name),
  ]
  for (const agrees of fits) {
    for (const field of fields) {
      if (match[field.key] !== null) continue
      for (const name of namesOf(field)) {
        const column = keys.findIndex((key, i) => key && !taken.has(i) && agrees(key, name))
        if (column < 0) continue
        match[field.key] = column
        taken.add(column)
        break
      }
    }
  }
  return match as ColumnMatch<Field['key']>
}

/**
 * The row that names the columns, counted from 0. Files may begin with a title, a date and blank
 * lines: of the first rows it is the one in which most fields find their name, else the first that is filled
 * about as far as the others.
 */
export function findHeaderRow(rows: readonly Cell[][], fields: readonly TableField[]): number {
  const names = new Set(fields.flatMap(namesOf))
  const filled = rows.slice(0, 40).map((row) => row.filter((cell) => textOf(cell)).length)
  const widest = Math.max(...filled, 1)
  let best = Math.max(
    filled.findIndex((count) => count * 2 > widest),
    0,
  )
  let most = 1
  for (const [i, row] of rows.slice(0, 20).entries()) {
    const known = row.filter((cell) => names.has(headerKey(textOf(cell)))).length
    if (known > most) [best, most] = [i, known]
  }
  return best
}
