import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import type { Json } from '#lib/database.generated.ts'

interface AlertEntry {
  companyId: string
  /** What someone did with an archive alert. Changes of records tell the log by themselves. */
  action: string
  entityId: string
  changes?: Json
}

/** Keeps in the company's log what someone did with an archive alert. Who it was, the database knows. */
export async function writeFinanceAuditLog(entry: AlertEntry & { userId?: string }): Promise<void> {
  await callDatabase('ledgra_log_alert', {
    p_company_id: entry.companyId,
    p_entity_id: entry.entityId,
    p_action: entry.action,
    p_changes: entry.changes ?? {},
  })
  void refreshTables(['ledgra_audit_log'])
}
