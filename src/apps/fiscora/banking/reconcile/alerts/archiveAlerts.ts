import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import {
  type AlertAction,
  alertRefusals,
  decideAlertTransition,
} from '#lib/banking/alerts/archiveAlerts.ts'
import type { BulkAcknowledgePlan } from '#lib/banking/alerts/bulkAcknowledge.ts'
import { writeFinanceAuditLog } from '../../../kit/writeFinanceAuditLog.ts'
import { verifyArchives } from '../reconciliationReports.ts'

export type StoredAlert = Row<'ledgra_archive_alerts'>

const week = 604_800_000

/** What was found in the last days and isn't settled yet. */
export const recentArchiveAlerts = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-archive-alerts', companyId],
    tables: ['ledgra_archive_alerts'],
    enabled: companyId !== null,
    read: async () =>
      dataOf(
        await supabase
          .from('ledgra_archive_alerts')
          .select()
          .eq('company_id', companyId!)
          .in('status', ['open', 'acknowledged', 'auto_healed'])
          .gte('created_at', new Date(Date.now() - week).toISOString())
          .order('created_at', { ascending: false })
          .order('id')
          .limit(50),
      ) ?? [],
  })

/** The reports with something to see to, however long ago it was found. */
export const unsettledReports = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-archive-alerts', companyId, 'unsettled'],
    tables: ['ledgra_archive_alerts'],
    enabled: companyId !== null,
    read: () =>
      readAll((from, to) =>
        supabase
          .from('ledgra_archive_alerts')
          .select('id, report_id')
          .eq('company_id', companyId!)
          .in('status', ['open', 'acknowledged'])
          .order('id')
          .range(from, to),
      ),
  })

export const archiveAlertHistory = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-archive-alerts', companyId, 'all'],
    tables: ['ledgra_archive_alerts'],
    enabled: companyId !== null,
    read: async () =>
      dataOf(
        await supabase
          .from('ledgra_archive_alerts')
          .select()
          .eq('company_id', companyId!)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(500),
      ) ?? [],
  })

/** When the sealed months of a company were last looked at. */
export const lastArchiveCheck = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-recon-verif-history', 'last', companyId],
    tables: ['ledgra_reconciliation_archive_verifications'],
    enabled: companyId !== null,
    read: async () =>
      dataOf(
        await supabase
          .from('ledgra_reconciliation_archive_verifications')
          .select('ran_at')
          .eq('company_id', companyId!)
          .order('ran_at', { ascending: false })
          .limit(1),
      )?.[0]?.ran_at ?? null,
  })

/** All that people did with a company's alerts. */
export const alertActivity = (companyId: string, alertId: string) =>
  tableQuery({
    key: ['fiscora-archive-alert-activity', companyId, alertId],
    tables: ['ledgra_audit_log', 'ledgra_archive_alerts'],
    read: async () =>
      dataOf(
        await supabase
          .from('ledgra_audit_log')
          .select('action, created_at, user_id, entity_id, changes')
          .eq('company_id', companyId)
          .eq('entity_type', 'archive_alert')
          // Only what was done with this one, so that no number of others hides it.
          .or(`entity_id.eq.${alertId},changes->alert_ids.cs.["${alertId}"]`)
          .order('created_at')
          .order('id')
          .limit(200),
      ) ?? [],
  })

const changes = ['ledgra_archive_alerts', 'ledgra_audit_log'] as const

/** Acknowledges or resolves one alert; the database stamps who and when. */
export async function handleAlert(
  alert: StoredAlert,
  action: AlertAction,
  actorId: string | undefined,
  note?: string,
): Promise<void> {
  const decision = decideAlertTransition({ alert, action, actorId, note })
  if (!decision.ok) throw new Error(alertRefusals[decision.reason])
  await write({
    run: async () => {
      const count = await callDatabase('ledgra_handle_archive_alerts', {
        p_company_id: alert.company_id,
        p_alert_ids: [alert.id],
        p_action: action,
        ...(note && { p_note: note }),
      })
      if (count === 0) throw new Error('Someone else has seen to this alert meanwhile.')
    },
    changes,
    failure: false,
  })
}

export const acknowledgeAlerts = (companyId: string, plan: BulkAcknowledgePlan) =>
  write({
    run: () =>
      callDatabase('ledgra_handle_archive_alerts', {
        p_company_id: companyId,
        p_alert_ids: plan.toAcknowledge,
        p_action: 'acknowledge',
        p_selected: plan.selectedCount,
      }),
    changes,
    failure: false,
  })

/** Has the archive behind an alert made anew, however often that has failed. */
export async function forceReHeal(alert: StoredAlert) {
  const results = await verifyArchives([alert.report_id], {
    companyId: alert.company_id,
    autoHeal: true,
    force: true,
    limit: 1,
  })
  await writeFinanceAuditLog({
    companyId: alert.company_id,
    entityId: alert.id,
    action: 'archive_alert.force_heal',
    changes: { previous_attempts: alert.auto_heal_attempts },
  })
  return results[0]
}
