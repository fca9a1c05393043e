import type { Drill } from '../kit/DrillSheet.tsx'
import type { ReportSheetSpec } from '../kit/ReportSheet.tsx'
import type { DocumentsRequest } from '../kit/reportDocuments.ts'
import type { ContactShare, CountedShare } from './documentBreakdowns.ts'
import { shareSheet } from './shares.ts'

type DrillTo = (label: string, where: NonNullable<DocumentsRequest['where']>) => Drill

export const contactSheet = (
  name: string,
  contact: string,
  documents: string,
  share: string,
  rows: readonly ContactShare[],
  drill: DrillTo,
): ReportSheetSpec =>
  shareSheet({
    name,
    columns: [
      { header: contact, width: 34 },
      { header: documents, kind: 'qty' },
      { header: 'Total', kind: 'money' },
      { header: 'Paid', kind: 'money' },
      { header: 'Outstanding', kind: 'money' },
    ],
    share,
    rows,
    cells: (row) => [row.name, row.documents, row.total, row.paid, row.due],
    behind: (row) => {
      const all = drill(row.name, { contact_id: row.id })
      const open = drill(row.name, { contact_id: row.id, open: true })
      return [all, all, all, undefined, open]
    },
  })

export const itemSheet = (
  share: string,
  rows: readonly CountedShare[],
  drill: DrillTo,
): ReportSheetSpec =>
  shareSheet({
    name: 'By Item',
    columns: [
      { header: 'Item', width: 34 },
      { header: 'Line Count', kind: 'qty' },
      { header: 'Total', kind: 'money' },
    ],
    share,
    rows,
    cells: (row) => [row.name, row.count, row.total],
    behind: (row) => drill(row.name, { item_id: row.id }),
  })
