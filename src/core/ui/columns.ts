import { sum } from '#lib/number.ts'
import type { Column } from './DataTable.tsx'

type Get<Row, Value> = (row: Row) => Value | null | undefined

interface Options<Row> extends Partial<Column<Row>> {
  /** Stands where there is no value. */
  blank?: string
}

interface FigureOptions<Row> extends Options<Row> {
  /** Shows below the rows what they add up to. */
  summed?: boolean
}

/** Makes columns for texts and days: sorted by the value itself, and all written in one way. */
export const textColumns =
  (write: (text: string) => string = (text) => text, usual: { blank?: string } = {}) =>
  <Row>(
    id: string,
    header: string,
    width: number | undefined,
    get: Get<Row, string>,
    { blank = usual.blank ?? '', ...options }: Options<Row> = {},
  ): Column<Row> => ({
    id,
    header,
    width,
    sort: get,
    cell: (row) => {
      const text = get(row)
      return text ? write(text) : blank
    },
    ...options,
  })

/** The same for figures, which stand right. A way to write them may look at the row, say for its currency. */
export const figureColumns =
  <Any = unknown>(write: (figure: number, row?: Any) => string, usual: { blank?: string } = {}) =>
  <Row extends Any>(
    id: string,
    header: string,
    width: number | undefined,
    get: Get<Row, number>,
    { summed, blank = usual.blank ?? '', ...options }: FigureOptions<Row> = {},
  ): Column<Row> => ({
    id,
    header,
    width,
    align: 'right',
    sort: get,
    cell: (row) => {
      const figure = get(row)
      return figure == null ? blank : write(figure, row)
    },
    total: summed ? (rows) => write(sum(rows.map((row) => get(row) ?? 0))) : undefined,
    ...options,
  })
