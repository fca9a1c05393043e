import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { type Day, localToday } from '#lib/day.ts'
import { type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { sections } from '../../frame/sections.ts'
import { entryAddress } from '../../ledger/journal/useEntryPlace.ts'

/** "cost" is whatever a project cost: bills, expenses and time. */
export type ReportedKind = 'invoice' | 'bill' | 'expense' | 'cost'

export interface DocumentsRequest {
  kind: ReportedKind
  period?: ReportPeriod
  /** The day on which they were open, where that isn't today. */
  asOf?: Day
  /** What they have in common, by column; null stands for none. `ledgra_report_documents` lists the keys. */
  where?: Record<string, string | null | true | [number, number]>
}

export interface ReportedDocument {
  kind: 'invoice' | 'bill' | 'expense' | 'time'
  id: string
  number: string
  date: Day
  status: string
  name: string | null
  entry_id: string | null
  /** Its part of the figure, in the company's currency. */
  amount: number
}

export const reportDocuments = (
  companyId: string | null,
  { kind, period = {}, asOf = localToday(), where = {} }: DocumentsRequest,
) =>
  tableQuery<{ total: number; documents: ReportedDocument[] }>({
    key: ['fiscora-report-documents', companyId, kind, period, asOf, where],
    tables: ['ledgra_invoices', 'ledgra_bills', 'ledgra_expenses'],
    enabled: companyId !== null,
    read: async () => {
      const { from, to } = tidyPeriod(period)
      return (await callDatabase('ledgra_report_documents', {
        p_company_id: companyId!,
        p_kind: kind,
        ...(from && { p_from: from }),
        ...(to && { p_to: to }),
        p_where: Object.fromEntries(
          Object.entries(where).map(([key, value]) => [key, value ?? '']),
        ),
        p_today: asOf,
      })) as never
    },
  })

const places: Record<ReportedDocument['kind'], string> = {
  invoice: 'invoices',
  bill: 'bills',
  expense: 'expenses',
  time: 'time-tracking',
}

/** Where a document is shown, else its entry. */
export function documentAddress(document: ReportedDocument): string | undefined {
  const place = places[document.kind]
  if (sections.some(({ key }) => key === place)) return `/fiscora/${place}/${document.id}`
  return document.entry_id ? entryAddress(document.entry_id) : undefined
}
