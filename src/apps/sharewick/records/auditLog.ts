import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type EquityAuditEntry = Row<'sharewick_audit_log'>

/** Written by the database itself when a record is archived, restored or moved; nobody can change it. */
const auditRecords = defineRecords({
  table: 'sharewick_audit_log',
  key: 'sharewick-audit-log',
  scope: 'company_id',
  order: [['created_at', 'desc']],
})

export function useAuditLog(companyId: string | null | undefined) {
  const { rows: entries, ...list } = auditRecords.useList(companyId)
  return { entries, ...list }
}
