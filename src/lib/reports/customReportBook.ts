import { fileNamePart } from '../text.ts'
import {
  type CustomReportConfig,
  type CustomReportResult,
  describeCustomReport,
} from './customReport.ts'
import type { WorkbookSpec } from './workbook.ts'

/** The result as people see it, take it home and find it in their mail. */
export function customReportBook(
  config: CustomReportConfig,
  { rows, total, count, grouping, measure }: CustomReportResult,
): Omit<WorkbookSpec, 'currency' | 'company'> {
  const hasShares = measure.aggregation !== 'avg'
  const isCount = measure.aggregation === 'count'
  const cells = (label: string, size: number, value: number, share: number | null) => [
    label,
    ...(isCount ? [] : [size]),
    value,
    ...(hasShares ? [share] : []),
  ]
  return {
    filename: fileNamePart(config.name) || 'report',
    title: config.name,
    subtitle: describeCustomReport(config),
    sheets: [
      {
        name: 'Report',
        autoFilter: true,
        columns: [
          { header: grouping.label, width: 36 },
          ...(isCount ? [] : [{ header: 'Records', kind: 'qty' as const }]),
          { header: measure.label, kind: measure.isMoney ? 'money' : 'qty' },
          ...(hasShares ? [{ header: 'Share', kind: 'percent' as const }] : []),
        ],
        rows: [
          ...rows.map((row) => ({
            kind: 'data' as const,
            cells: cells(row.label, row.count, row.value, row.share_pct),
          })),
          {
            kind: 'total',
            cells: cells(measure.aggregation === 'avg' ? 'All' : 'Total', count, total, null),
          },
        ],
      },
    ],
  }
}
