import type { CellObject, SheetData } from 'write-excel-file/universal'
import { bookedDigits } from '../currency.ts'
import { readDay } from '../day.ts'
import { columnLetters } from '../formula/reference.ts'
import { roundTo } from '../number.ts'
import { sheetNames } from '../tables/writeWorkbook.ts'
import { fileNamePart } from '../text.ts'
import { freezeHeaderPanes } from './freezeHeaderPanes.ts'
import {
  alignOf,
  type CellValue,
  type ColumnSpec,
  filledRows,
  leadingColumn,
  type RowSpec,
  type SheetSpec,
  type WorkbookSpec,
} from './workbook.ts'
import { workbookProperties } from './workbookProperties.ts'

const mediaType = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'

const formats = { percent: '0.0"%"', qty: '#,##0.####', number: '#,##0.00', date: 'yyyy-mm-dd' }
/** Amounts with the digits in which the ledger keeps them. */
export const moneyFormat = (currency: string) => {
  const digits = bookedDigits(currency)
  return digits > 0 ? `#,##0.${'0'.repeat(digits)}` : '#,##0'
}

type Style = Partial<Omit<CellObject, 'value' | 'type'>>

/** One value as a spreadsheet keeps it: figures are figures, days are days, and any text stays a text. */
export function toWorkbookCell(
  value: CellValue,
  column: ColumnSpec,
  currency: string,
  style: Style = {},
  indent?: number,
): CellObject {
  const kind = column.kind ?? 'text'
  const look = { ...style, align: alignOf(column), ...(indent && { indent }) }
  if (value === null || value === undefined || value === '') return look
  if (kind === 'date' && typeof value === 'string') {
    // The writer counts days in UTC, so that a day stays the same day everywhere.
    const day = readDay(value)
    if (day) {
      const moment = new Date(value.length > 10 ? value : `${day}T00:00:00Z`)
      if (!Number.isNaN(moment.getTime())) {
        return { ...look, value: moment, type: Date, format: formats.date }
      }
    }
  }
  if (typeof value === 'number' && kind !== 'text' && Number.isFinite(value)) {
    const format = kind === 'money' ? moneyFormat(currency) : formats[kind]
    return { ...look, value: roundTo(value, 4), type: Number, format }
  }
  return { ...look, value: String(value), type: String }
}

const rowStyles: Record<RowSpec['kind'], Style> = {
  data: {},
  blank: {},
  section: { fontWeight: 'bold', backgroundColor: '#F3F4F6' },
  subtotal: { fontWeight: 'bold', topBorderStyle: 'thin', topBorderColor: '#9AA1AC' },
  total: {
    fontWeight: 'bold',
    topBorderStyle: 'thin',
    topBorderColor: '#374151',
    bottomBorderStyle: 'double',
    bottomBorderColor: '#374151',
  },
}
const headerStyle: Style = {
  fontWeight: 'bold',
  backgroundColor: '#E5E7EB',
  bottomBorderStyle: 'thin',
  bottomBorderColor: '#9AA1AC',
}
const zebra: Style = { backgroundColor: '#FAFAFA' }
const widths = { text: 24, money: 16, number: 14, percent: 12, qty: 12, date: 12 }

interface BuiltSheet {
  data: SheetData
  widths: number[]
  /** The first row below the header, counted from 1. */
  freezeAt: number
  filter?: string
}

function buildSheet(sheet: SheetSpec, spec: WorkbookSpec): BuiltSheet {
  const { columns } = sheet
  const heading = [spec.title, spec.company, spec.subtitle, `Amounts in ${spec.currency}`]
    .filter(Boolean)
    .map((text, i) => [
      {
        value: text,
        type: String,
        ...(i === 0 ? { fontWeight: 'bold', fontSize: 14 } : { textColor: '#6B7280' }),
      },
    ])
  const above = [
    ...heading,
    ...(sheet.note
      ? [[{ value: sheet.note, type: String, fontStyle: 'italic', textColor: '#6B7280' }]]
      : []),
    [],
  ]
  const header = columns.map((column) => ({
    ...headerStyle,
    align: alignOf(column),
    value: column.header,
    type: String,
  }))
  const leading = leadingColumn(columns)
  let banded = 0
  const rows = filledRows(columns, sheet.rows).map(({ kind, cells = [], indent }) => {
    banded = kind === 'data' ? banded + 1 : 0
    const style = sheet.zebra && banded > 0 && banded % 2 === 0 ? zebra : rowStyles[kind]
    if (kind === 'blank') return []
    return columns.map((column, i) =>
      // A level belongs to the text that leads the row.
      toWorkbookCell(cells[i], column, spec.currency, style, i === leading ? indent : undefined),
    )
  })
  const headerRow = above.length + 1
  return {
    data: [...above, header, ...rows] as SheetData,
    widths: columns.map(({ kind = 'text', width }) => width ?? widths[kind]),
    freezeAt: headerRow + 1,
    ...(sheet.autoFilter && {
      filter: `A${headerRow}:${columnLetters(columns.length - 1)}${headerRow + sheet.rows.filter(({ kind }) => kind === 'data').length}`,
    }),
  }
}

/** Writes a report as a styled workbook whose header rows stay in view. */
export async function buildWorkbook(
  spec: WorkbookSpec,
): Promise<{ blob: Blob; filename: string; buffer: Uint8Array }> {
  const { default: write } = await import('write-excel-file/universal')
  const names = sheetNames(spec.sheets.map(({ name }) => name))
  const sheets = spec.sheets.map((sheet) => buildSheet(sheet, spec))
  const file = write(
    sheets.map(({ data, widths }, i) => ({
      sheet: names[i],
      data,
      columns: widths.map((width) => ({ width })),
      showGridLines: false,
      ...(widths.length > 6 && { orientation: 'landscape' as const }),
    })),
    {
      features: [
        workbookProperties(spec),
        {
          files: {
            transform: {
              'xl/worksheets/sheet{id}.xml': {
                transform: (xml, _, { sheetIndex }) => {
                  const filter = sheets[sheetIndex]?.filter
                  return filter
                    ? xml.replace('</sheetData>', `</sheetData><autoFilter ref="${filter}"/>`)
                    : xml
                },
              },
            },
          },
        },
      ],
    },
  )
  const written = new Uint8Array(await (await file.toBlob()).arrayBuffer())
  const buffer = freezeHeaderPanes(
    written,
    sheets.map(({ freezeAt }) => freezeAt),
  )
  return {
    blob: new Blob([buffer as BlobPart], { type: mediaType }),
    filename: `${fileNamePart(spec.filename) || 'report'}.xlsx`,
    buffer,
  }
}
