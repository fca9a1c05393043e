import { useMemo } from 'react'
import type { Column } from '#core/ui/DataTable.tsx'
import { sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from './useFigures.ts'

interface Options<Row> extends Partial<Column<Row>> {
  /** Stands where there is no value. */
  blank?: string
}

interface FigureOptions<Row> extends Options<Row> {
  /** Shows below the rows what they add up to. */
  summed?: boolean
}

type Get<Row, Value> = (row: Row) => Value | null | undefined

function columnOf<Row, Value extends string | number>(
  column: Pick<Column<Row>, 'id' | 'header' | 'width' | 'align'>,
  get: Get<Row, Value>,
  write: (value: Value) => string,
  { blank = '', ...options }: Options<Row>,
): Column<Row> {
  const cell = (row: Row) => {
    const value = get(row)
    return value == null ? blank : write(value)
  }
  return { ...column, sort: get, cell, ...options }
}

/** Columns for what most tables hold: sorted by the value itself, and written as the region writes it. */
export function useColumns() {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  return useMemo(() => {
    const figures =
      (write: (figure: number) => string) =>
      <Row>(
        id: string,
        header: string,
        width: number,
        get: Get<Row, number>,
        { summed, ...options }: FigureOptions<Row> = {},
      ) =>
        columnOf({ id, header, width, align: 'right' }, get, write, {
          total: summed ? (rows) => write(sum(rows.map((row) => get(row) ?? 0))) : undefined,
          ...options,
        })
    return {
      count: figures(format.formatNumber),
      money: figures(format.formatCurrency),
      price: figures(formatPrice),
      day: <Row>(
        id: string,
        header: string,
        width: number,
        get: Get<Row, string>,
        options: Options<Row> = {},
      ) => columnOf({ id, header, width }, get, format.formatDate, options),
    }
  }, [format, formatPrice])
}
