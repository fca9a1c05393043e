import { type ReactNode, useState } from 'react'
import { printPaper } from '#core/papers/printPaper.ts'
import { savePaper } from '#core/papers/savePaper.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure, type QueryState } from '#core/ui/QueryView.tsx'
import { reportPaper } from '#lib/reports/reportPaper.ts'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { type Drill, DrillSheet } from './DrillSheet.tsx'
import { downloadCsv } from './downloadCsv.ts'
import {
  CsvExportButton,
  ExcelExportButton,
  PdfExportButton,
  PrintButton,
} from './exportButtons.tsx'
import { exportWorkbook } from './exportWorkbook.ts'
import { ReportCard } from './ReportCard.tsx'
import { ReportSheet, type ReportSheetSpec } from './ReportSheet.tsx'
import { ReportEmptyMessage, ReportLoading } from './reportStates.tsx'

/** A report without what the page knows itself: the company and its currency. */
export interface ReportSpec extends Omit<WorkbookSpec, 'company' | 'currency' | 'sheets'> {
  currency?: string
  sheets: ReportSheetSpec[]
}

export interface ReportCsv {
  filename: string
  rows: readonly object[]
  /** The fields that come first, in their order. */
  first?: readonly string[]
}

interface ReportPageProps<Data> {
  query: QueryState<Data>
  /** The period and other choices, at the left of the exports. */
  controls?: ReactNode
  /** What the data says: shown as tables, printed and handed out as files. */
  report: (data: Data) => ReportSpec
  /** For a workbook that holds more than the screen does. */
  workbook?: (data: Data) => ReportSpec | Promise<ReportSpec>
  csv?: (data: Data) => ReportCsv | Promise<ReportCsv>
  emptyText: string
  isEmpty?: (data: Data) => boolean
  /** A screen of its own in place of a table for each sheet. */
  children?: (data: Data, onDrill: ((drill: Drill) => void) | undefined) => ReactNode
  /** In place of a sheet's name above its table. */
  cardTitle?: string
  /** Above the tables, such as tiles. */
  summary?: (data: Data) => ReactNode
}

/** Everything around a report: its choices, its exports, its states, and the lines behind its figures. */
export function ReportPage<Data>({
  query: { data, error, refetch },
  controls,
  report,
  workbook = report,
  csv,
  emptyText,
  cardTitle,
  isEmpty,
  children,
  summary,
}: ReportPageProps<Data>) {
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const seesLines = useMay('accounting.view')
  const [drill, setDrill] = useState<Drill>()
  const spec = data === undefined ? undefined : report(data)
  const hasNothing =
    data === undefined ||
    (isEmpty?.(data) ?? !spec?.sheets.some(({ rows }) => rows.some(({ kind }) => kind === 'data')))
  const onDrill = seesLines ? setDrill : undefined

  const whole = ({ currency = formats.currency, ...own }: ReportSpec): WorkbookSpec => ({
    ...own,
    currency,
    company: company?.legal_name || company?.name,
  })
  const paper = async () => reportPaper(whole(await workbook(data!)), formats)

  return (
    <>
      <Toolbar>
        {controls}
        <div className="ml-auto flex flex-wrap items-center gap-2">
          {csv && !hasNothing && (
            <CsvExportButton
              onClick={async () => {
                const { filename, rows, first } = await csv(data!)
                downloadCsv(filename, rows, first)
              }}
            />
          )}
          <ExcelExportButton
            disabled={hasNothing}
            onExport={async () => exportWorkbook(whole(await workbook(data!)))}
          />
          <PdfExportButton
            disabled={hasNothing}
            onExport={async () => savePaper(await paper(), 'pdf', spec?.filename)}
          />
          <PrintButton disabled={hasNothing} onClick={async () => printPaper(await paper())} />
        </div>
      </Toolbar>
      {data === undefined || !spec ? (
        error ? (
          <LoadFailure title="The report could not be loaded." error={error} onRetry={refetch} />
        ) : (
          <ReportLoading />
        )
      ) : hasNothing ? (
        <ReportEmptyMessage message={emptyText} />
      ) : (
        <>
          {summary?.(data)}
          {children?.(data, onDrill) ??
            spec.sheets.map((sheet) => (
              <ReportCard
                key={sheet.name}
                title={cardTitle ?? (sheet.name === spec.title ? undefined : sheet.name)}
              >
                <ReportSheet sheet={sheet} onDrill={onDrill} />
              </ReportCard>
            ))}
        </>
      )}
      <DrillSheet drill={drill} onOpenChange={(open) => !open && setDrill(undefined)} />
    </>
  )
}
