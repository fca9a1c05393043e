import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { writeReportValue } from '#lib/reports/reportPaper.ts'
import {
  alignOf,
  filledRows,
  labelSpan,
  leadingColumn,
  type RowSpec,
  type SheetSpec,
} from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { sections } from '../../frame/sections.ts'
import { DrillButton, figureClass } from './DrillButton.tsx'
import type { Drill } from './DrillSheet.tsx'
import { ReportTable, ReportTableCell } from './ReportTable.tsx'

/** What a press on a figure opens: the journal lines behind it, or a place such as "invoices/<id>". */
export type Behind = Drill | string | undefined

export interface ReportRow extends RowSpec {
  /** One for the whole row, or one for each column. */
  behind?: Behind | readonly Behind[]
  /** Cells that need attention. */
  tones?: readonly ('bad' | undefined)[]
}

export interface ReportSheetSpec extends SheetSpec {
  rows: ReportRow[]
}

interface ReportSheetProps {
  sheet: ReportSheetSpec
  onDrill?: (drill: Drill) => void
  className?: string
}

/** A browser takes its time over more rows than anyone reads at once. */
const shownAtFirst = 500

/** Shows a sheet of a report as a table, with its figures as ways to what is behind them. */
export function ReportSheet({ sheet, onDrill, className }: ReportSheetProps) {
  const formats = useFinanceFormats()
  const [showsAll, setShowsAll] = useState(false)
  const { columns } = sheet
  const leading = leadingColumn(columns)
  const rows = filledRows(columns, sheet.rows)
  const isCut = !showsAll && rows.length > shownAtFirst * 1.2
  const shown = isCut ? rows.slice(0, shownAtFirst) : rows

  const line = (row: ReportRow, key: number) => {
    const { kind, cells = [], indent = 0, behind, tones = [] } = row
    const span = labelSpan(row, columns)
    if (kind === 'blank') {
      return (
        <tr key={key}>
          <td colSpan={columns.length} className="h-3 border-b" />
        </tr>
      )
    }
    return (
      <tr
        key={key}
        className={cn(
          kind === 'data' ? 'hover:bg-muted' : 'font-semibold',
          kind === 'section' && 'bg-muted/60',
          kind === 'total' && 'bg-muted',
        )}
      >
        {columns.map((column, at) => {
          if (at > 0 && at < span) return null
          const value = cells[at]
          const isLeft = alignOf(column) === 'left'
          const target = Array.isArray(behind) ? behind[at] : (behind as Behind)
          return (
            <ReportTableCell
              // biome-ignore lint/suspicious/noArrayIndexKey: columns keep their order.
              key={at}
              colSpan={at === 0 ? span : undefined}
              mono={(column.kind ?? 'text') !== 'text'}
              right={!isLeft && (at > 0 || span === 1)}
              className={cn(
                column.align === 'center' && 'text-center',
                // Names may take two lines, a number such as "INV-1021" stays whole.
                isLeft && String(value ?? '').length <= 12 && 'whitespace-nowrap',
                tones[at] === 'bad' && 'text-destructive',
              )}
              {...(indent > 0 && at === leading && { style: { paddingLeft: 16 + indent * 16 } })}
            >
              <Figure
                behind={value === null || value === '' ? undefined : target}
                onDrill={onDrill}
              >
                {writeReportValue(value, column, formats)}
              </Figure>
            </ReportTableCell>
          )
        })}
      </tr>
    )
  }

  return (
    <>
      <ReportTable
        label={sheet.name}
        className={className}
        headers={columns.map((column) => ({
          label: column.header,
          right: alignOf(column) === 'right',
        }))}
      >
        {shown.map(line)}
        {isCut && rows.at(-1)?.kind === 'total' && line(rows.at(-1)!, rows.length)}
      </ReportTable>
      {isCut && (
        <div className="border-t py-2 text-center">
          <Button variant="ghost" size="sm" onClick={() => setShowsAll(true)}>
            {`Show all ${writeFigure(rows.length)} rows`}
          </Button>
        </div>
      )}
      {sheet.note && (
        <p className="border-t px-4 py-2 text-muted-foreground text-xs">{sheet.note}</p>
      )}
    </>
  )
}

interface FigureProps {
  behind: Behind
  onDrill?: (drill: Drill) => void
  children: ReactNode
}

function Figure({ behind, onDrill, children }: FigureProps) {
  if (typeof behind === 'string') {
    const section = behind.split('/')[0]
    if (!sections.some(({ key }) => key === section)) return children
    return (
      <Link to={`/fiscora/${behind}`} className={figureClass}>
        {children}
      </Link>
    )
  }
  const open = behind && onDrill && (() => onDrill(behind))
  const title = behind && 'kind' in behind ? 'Show what makes this up' : undefined
  return (
    <DrillButton onClick={open} title={title} className="text-left">
      {children}
    </DrillButton>
  )
}
