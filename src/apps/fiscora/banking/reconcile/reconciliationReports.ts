import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { checkReopenAllowed } from '#lib/banking/reconcile/signOff.ts'

export type ReconciliationReport = Row<'ledgra_reconciliation_reports'>
export type ReconciliationSignoff = Row<'ledgra_reconciliation_signoffs'>

export const reconciliationReports = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-recon-reports', companyId],
    tables: ['ledgra_reconciliation_reports'],
    enabled: companyId !== null,
    read: () =>
      readAll((from, to) =>
        supabase
          .from('ledgra_reconciliation_reports')
          .select()
          .eq('company_id', companyId!)
          .order('period_end', { ascending: false })
          .order('id')
          .range(from, to),
      ),
  })

/** The signatures in force. */
export const reconciliationSignoffs = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-recon-signoffs', companyId],
    tables: ['ledgra_reconciliation_signoffs', 'ledgra_reconciliation_reports'],
    enabled: companyId !== null,
    read: () =>
      readAll((from, to) =>
        supabase
          .from('ledgra_reconciliation_signoffs')
          .select()
          .eq('company_id', companyId!)
          .is('revoked_at', null)
          .order('signed_off_at', { ascending: false })
          .order('id')
          .range(from, to),
      ),
  })

/** The ids of sealed reports that aren't what was signed any more, whether or not someone has settled their alert. */
export const changedReports = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-recon-reports', 'changed', companyId],
    tables: [
      'ledgra_reconciliation_reports',
      'ledgra_reconciliation_archive_verifications',
      'ledgra_archive_alerts',
    ],
    enabled: companyId !== null,
    read: () => callDatabase('ledgra_changed_reconciliations', { p_company_id: companyId! }),
  })

/** What a sign-off or a reopening changes. */
const sealed = [
  'ledgra_reconciliation_reports',
  'ledgra_reconciliation_signoffs',
  'ledgra_bank_transactions',
  'ledgra_number_sequences',
  'ledgra_audit_log',
] as const

/** The statement that is signed with a month. */
export interface StatementFile {
  statement_file_s3_key: string
  statement_file_name: string
  statement_file_sha256: string
  statement_file_size_bytes: number
}

interface SignOff {
  bankAccountId: string
  periodStart: string
  periodEnd: string
  openingBalance: number
  closingBalance: number
  signatureName: string
  notes?: string | null
  txnIds: string[]
  statement?: StatementFile
}

/** Signs a period off and seals it. Answers the report's id. */
export const finalizeReconciliation = (signOff: SignOff): Promise<string> =>
  write({
    run: () =>
      callDatabase('ledgra_finalize_reconciliation', {
        p_bank_account_id: signOff.bankAccountId,
        p_period_start: signOff.periodStart,
        p_period_end: signOff.periodEnd,
        p_opening_balance: signOff.openingBalance,
        p_closing_balance: signOff.closingBalance,
        p_signature_name: signOff.signatureName,
        p_txn_ids: signOff.txnIds,
        ...(signOff.notes && { p_notes: signOff.notes }),
        ...(signOff.statement && {
          p_statement_file_s3_key: signOff.statement.statement_file_s3_key,
          p_statement_file_name: signOff.statement.statement_file_name,
          p_statement_file_sha256: signOff.statement.statement_file_sha256,
          p_statement_file_size_bytes: signOff.statement.statement_file_size_bytes,
        }),
      }),
    changes: sealed,
    failure: false,
  })

export async function reopenReport(input: {
  report_id: string
  reason: string
  isAdmin: boolean
}): Promise<void> {
  const { report_id, reason, isAdmin } = input
  const report = dataOf(
    await supabase
      .from('ledgra_reconciliation_reports')
      .select('status, signoffs:ledgra_reconciliation_signoffs(revoked_at)')
      .eq('id', report_id)
      .maybeSingle(),
  )
  if (!report) throw new Error('Report not found')
  const hasActiveSignoff = report.signoffs.some(({ revoked_at }) => revoked_at === null)
  const allowed = checkReopenAllowed({ status: report.status, hasActiveSignoff, isAdmin, reason })
  if (!allowed.ok) throw new Error(allowed.message)
  await write({
    run: () =>
      callDatabase('ledgra_reopen_reconciliation', {
        p_report_id: report_id,
        p_reason: reason.trim(),
      }),
    changes: sealed,
    failure: false,
  })
}

interface VerifyOptions {
  companyId?: string
  source?: 'manual' | 'sweep'
  /** Makes missing and changed files anew. */
  autoHeal?: boolean
  /** Also after that has failed several times. */
  force?: boolean
  limit?: number
}

/** Has the server look at sealed reports and their archives. */
export const verifyArchives = (reportIds: string[], options: VerifyOptions = {}) =>
  write({
    run: async () =>
      (
        await callFunction('ledgra-verify-reconciliation-archives', {
          reportIds,
          ...options,
        })
      ).results,
    changes: [
      'ledgra_reconciliation_archive_verifications',
      'ledgra_archive_alerts',
      ...(options.autoHeal ? (['ledgra_reconciliation_reports'] as const) : []),
    ],
    failure: false,
  })
