import { useQuery } from '@tanstack/react-query'
import type { Row, TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { isObject, readObject } from '#lib/read.ts'
import {
  type CustomReportConfig,
  migrateSavedReport,
  normalizeCustomReport,
  type ReportRecord,
  type ReportSource,
  readSchedule,
  type SavedCustomReport,
  sourceOf,
} from '#lib/reports/customReport.ts'
import { resolveReportPeriod } from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'

export type CustomReport = Row<'ledgra_custom_reports'>

/** The company's saved reports, the newest first. */
export const customReports = defineRecords({
  table: 'ledgra_custom_reports',
  key: 'fiscora-custom-reports',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  messages: { removed: 'Report deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

export function savedReportOf(row: CustomReport): SavedCustomReport {
  const { id, name, created_at, frequency, email } = row
  const config = readObject(row.config)
  const own = { id, createdAt: created_at, schedule: readSchedule({ frequency, email }) }
  if (!('preset' in config)) return { ...migrateSavedReport({ ...config, name }), ...own }
  return { ...normalizeCustomReport({ ...config, name }), ...own }
}

const tablesOf: Record<ReportSource, TableName[]> = {
  invoices: ['ledgra_invoices', 'ledgra_contacts'],
  bills: ['ledgra_bills', 'ledgra_contacts'],
  expenses: ['ledgra_expenses', 'ledgra_contacts', 'ledgra_projects'],
  journal_lines: ['ledgra_journal_entries', 'ledgra_accounts'],
  items: ['ledgra_items'],
  contacts: ['ledgra_contacts'],
}

/** What a report is made of. Its grouping and measure don't matter here: they change without a new read. */
export function useCustomReportData(config: CustomReportConfig, enabled = true) {
  const { companyId } = useCompanyContext()
  const { source, statuses, includeInactive, includeUnposted } = config
  const { from, to } = sourceOf(source).isDated ? resolveReportPeriod(config) : {}
  return useQuery(
    tableQuery<ReportRecord[]>({
      key: [
        'fiscora-custom-report',
        companyId,
        source,
        from ?? null,
        to ?? null,
        statuses.toSorted().join(),
        includeInactive,
        includeUnposted,
      ],
      tables: tablesOf[source],
      enabled: enabled && companyId !== null,
      read: async () => {
        const records = await callDatabase('ledgra_report_records', {
          p_company_id: companyId!,
          p_source: source,
          ...(from && { p_from: from }),
          ...(to && { p_to: to }),
          p_statuses: statuses,
          p_include_inactive: includeInactive,
          p_include_unposted: includeUnposted,
        })
        return (Array.isArray(records) ? records.filter(isObject) : []) as unknown as ReportRecord[]
      },
    }),
  )
}
