import { readDay } from '../day.ts'
import type { Paper, Table, Words } from '../papers/paper.ts'
import {
  alignOf,
  type CellValue,
  type ColumnSpec,
  filledRows,
  labelSpan,
  leadingColumn,
  type SheetSpec,
  type WorkbookSpec,
} from './workbook.ts'

/** How a company writes amounts and days. */
export interface ReportFormats {
  money: (amount: number) => string
  day: (day: string) => string
  locale?: string
}

/** A value as people read it, the same on screen and on paper. */
export function writeReportValue(
  value: CellValue,
  { kind = 'text' }: ColumnSpec,
  { money, day, locale = 'en-US' }: ReportFormats,
): string {
  if (value === null || value === undefined || value === '') return ''
  // Headings stand in the first column, whatever it is for.
  if (typeof value === 'string') return kind === 'date' && readDay(value) ? day(value) : value
  if (kind === 'money') return money(value)
  if (kind === 'percent') return `${value.toLocaleString(locale, oneDigit)}%`
  if (kind === 'number') return value.toLocaleString(locale, twoDigits)
  return kind === 'text'
    ? String(value)
    : value.toLocaleString(locale, { maximumFractionDigits: 4 })
}
const twoDigits = { minimumFractionDigits: 2, maximumFractionDigits: 2 }
const oneDigit = { minimumFractionDigits: 1, maximumFractionDigits: 1 }

const edges = { left: 'start', center: 'center', right: 'end' } as const

function tableOf({ columns, rows }: SheetSpec, formats: ReportFormats): Table {
  const leading = leadingColumn(columns)
  const filled = filledRows(columns, rows)
  const written = filled.map(({ kind, cells = [], indent = 0 }) =>
    columns.map((column, i): Words => {
      const text = writeReportValue(cells[i], column, formats)
      const shown = text && i === leading ? '\u2003'.repeat(indent) + text : text
      return kind === 'data' || !shown ? shown : [{ text: shown, bold: true }]
    }),
  )
  return {
    kind: 'table',
    columns: columns.map((column) => ({ title: column.header, align: edges[alignOf(column)] })),
    rows: written,
    cells: filled.map((row) => {
      const span = labelSpan(row, columns)
      return span > 1 ? [{ span, align: 'start' }] : []
    }),
  }
}

/** A report as a paper, to be printed or kept as a PDF. */
export function reportPaper(spec: WorkbookSpec, formats: ReportFormats): Paper {
  const { title, company, subtitle, sheets } = spec
  const isWide = sheets.some(({ columns }) => columns.length > 6)
  return {
    title,
    author: company ?? 'Fiscora',
    face: 'sans',
    margin: 16,
    isLandscape: isWide,
    blocks: [
      { kind: 'heading', level: 1, text: title },
      {
        kind: 'paragraph',
        text: [company, subtitle, `Amounts in ${spec.currency}`].filter(Boolean).join(' · '),
      },
      ...sheets.flatMap((sheet): Paper['blocks'] => [
        ...(sheets.length > 1 ? [{ kind: 'heading', level: 2, text: sheet.name } as const] : []),
        tableOf(sheet, formats),
        ...(sheet.note ? [{ kind: 'paragraph', text: sheet.note, small: true } as const] : []),
      ]),
    ],
  }
}
