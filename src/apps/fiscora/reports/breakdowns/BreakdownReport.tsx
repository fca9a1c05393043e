import { useState } from 'react'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { periodSubtitle, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import type { ReportSheetSpec } from '../kit/ReportSheet.tsx'
import type { DocumentsRequest } from '../kit/reportDocuments.ts'

export interface BreakdownView<Data> {
  key: string
  /** "By Vendor" */
  label: string
  sheet: (
    data: Data,
    drill: (label: string, where: NonNullable<DocumentsRequest['where']>) => Drill,
  ) => ReportSheetSpec
  csv: (data: Data) => readonly object[]
}

interface BreakdownReportProps<Data> {
  title: string
  kind: 'invoice' | 'bill' | 'expense'
  views: readonly BreakdownView<Data>[]
  period: ReportPeriod
  onPeriod: (period: ReportPeriod) => void
  query: QueryState<Data>
  emptyText: string
  /** `purchases-by-` */
  csvName: string
  filename: (view: BreakdownView<Data>) => string
  fileTitle?: string
  /** Whether the workbook holds every view, and not only the one on screen. */
  hasAllViews?: boolean
  note?: string
}

/** One set of documents, added up in several ways. */
export function BreakdownReport<Data>({
  title,
  kind,
  views,
  period: range,
  onPeriod,
  query,
  emptyText,
  csvName,
  filename,
  fileTitle,
  hasAllViews,
  note,
}: BreakdownReportProps<Data>) {
  const [key, setKey] = useState(views[0]!.key)
  const view = views.find((each) => each.key === key) ?? views[0]!
  const period = tidyPeriod(range)
  const drill = (label: string, where: DocumentsRequest['where']): Drill => ({
    label,
    kind,
    period,
    where,
  })
  const reportOf = (shown: readonly BreakdownView<Data>[]) => (data: Data) => ({
    filename: filename(view),
    title: fileTitle ?? `${title} ${view.label}`,
    subtitle: periodSubtitle(period.from, period.to),
    sheets: shown.map((each) => ({ ...each.sheet(data, drill), ...(note && { note }) })),
  })

  return (
    <ReportPage
      query={query}
      controls={
        <>
          <ReportPeriodPicker value={range} onChange={onPeriod} />
          <SegmentedControl
            label="View"
            options={views.map(({ key: value, label }) => ({ value, label }))}
            value={view.key}
            onValueChange={setKey}
          />
        </>
      }
      emptyText={emptyText}
      report={reportOf([view])}
      workbook={reportOf(hasAllViews ? views : [view])}
      cardTitle={`${title} ${view.label.toLowerCase()}`}
      csv={(data) => ({ filename: `${csvName}${view.key}.csv`, rows: view.csv(data) })}
    />
  )
}
