import { currencySymbolFor } from '#lib/currency.ts'
import { findOption, optionOf } from '#lib/databases/model.ts'
import { readList, readNumber, readText } from '#lib/read.ts'
import {
  type WorkbookColumn,
  type WorkbookValue,
  writeWorkbook,
} from '#lib/tables/writeWorkbook.ts'
import { type ExportColumn, exportCellText } from './exportCellText.ts'
import { colorToHex, shade, tint } from './exportColors.ts'

/** Colours that the tab's rules give a cell, as they stand on screen. */
export interface ExportMark {
  background?: string
  color?: string
}

export interface ExportTable {
  columns: readonly ExportColumn[]
  /** Values in the order of the columns. */
  rows: readonly (readonly unknown[])[]
  /** By row and column, both counted from 0: "12:3". */
  marks?: ReadonlyMap<string, ExportMark>
}

interface Line {
  cells: readonly unknown[]
  place: number
}

/** As spreadsheets write a number of this column; plain numbers keep all their digits without one. */
function numberFormat(column: ExportColumn): string | undefined {
  if (column.type === 'progress') return '0%'
  const format = column.type === 'number' && optionOf(column, 'format')
  const places = Math.min(
    readNumber(optionOf(column, 'decimalPlaces'), format === 'currency' ? 2 : 0),
    20,
  )
  const digits = places > 0 ? `.${'0'.repeat(places)}` : ''
  if (format === 'percent') return `0${digits}%`
  if (format !== 'currency') return undefined
  const code = readText(optionOf(column, 'currency'), 'USD')
  const symbol = readText(optionOf(column, 'currencySymbol'), '') || currencySymbolFor(code)
  // In quotes, since letters of a code would stand for parts of a date.
  return `"${symbol.replaceAll('"', '')}"#,##0${digits}`
}

function fileValue(value: unknown, column: ExportColumn): WorkbookValue {
  if (typeof value !== 'number') return exportCellText(value, column)
  const isShare = column.type === 'progress' || numberFormat(column)?.endsWith('%')
  return isShare ? Number((value / 100).toPrecision(15)) : value
}

function fillOf(value: unknown, column: ExportColumn) {
  const [first] = column.type === 'select' ? [value] : readList(value)
  const color =
    /select$/.test(column.type) && first ? colorToHex(findOption(column, first)?.color) : undefined
  if (!color) return undefined
  return column.type === 'select'
    ? { fill: `#${tint(color, 0.8)}`, ink: `#${shade(color, 0.3)}` }
    : { fill: `#${tint(color, 0.85)}` }
}

/** A tab as an Excel workbook with the look of the grid: real numbers and days, and its colours. */
export function exportSheetToXlsx(
  { columns, rows, marks }: ExportTable,
  fileName = 'export.xlsx',
): Promise<Blob> {
  const lines = rows.map((cells, place): Line => ({ cells, place }))
  const name = fileName.replace(/\.xlsx$/, '').slice(0, 31) || 'Sheet1'
  return writeWorkbook([
    {
      name,
      rows: lines,
      headerLook: { ink: '#FFFFFF', fill: '#1F2937', align: 'center' },
      columns: columns.map((column, n): WorkbookColumn<Line> => {
        const isDay = column.type === 'date' && optionOf(column, 'includeTime') !== true
        const value = ({ cells }: Line) => fileValue(cells[n], column)
        const format = numberFormat(column)
        return {
          header: column.name,
          value,
          ...(isDay && { kind: 'day' }),
          ...(format && { format }),
          width: Math.max(
            10,
            Math.min(
              50,
              2 +
                rows.reduce(
                  (most, cells) => Math.max(most, exportCellText(cells[n], column).length),
                  column.name.length,
                ),
            ),
          ),
          look({ cells, place }) {
            const mark = marks?.get(`${place}:${n}`)
            const [fill, ink] = [colorToHex(mark?.background), colorToHex(mark?.color)]
            return {
              ...(place % 2 === 1 && { fill: '#F9FAFB' }),
              ...(column.type === 'rating' && { ink: '#F59E0B' }),
              ...(column.type === 'checkbox' && { align: 'center' }),
              ...fillOf(cells[n], column),
              ...(fill && { fill: `#${fill}` }),
              ...(ink && { ink: `#${ink}` }),
            }
          },
        }
      }),
    },
  ] as never)
}
