import type { ArchiveCheck, ArtifactCheck } from '#lib/banking/reconcile/archiveCheck.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { objectStoreOf } from '../files/objectStoreOf.ts'
import { presign } from '../files/presign.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { archivePath, archiveReconciliation, digestOf } from './archiveReconciliation.ts'

/** After so many failures in a row an archive is left to people. */
const mostAttempts = 3

export async function checkArchivedArtifact(
  host: FunctionHost,
  path: string | null,
  expected: string | null,
): Promise<ArtifactCheck> {
  const found = { expected, actual: null, sizeBytes: null, error: null }
  if (!path) return { ...found, present: false, ok: false }
  try {
    const url = presign(objectStoreOf(host), { method: 'GET', path, expiresIn: 120 })
    const response = await host.fetch(url, {
      cache: 'no-store',
      signal: AbortSignal.timeout(30_000),
    })
    if (!response.ok) throw new Error(`HTTP ${response.status}`)
    const bytes = new Uint8Array(await response.arrayBuffer())
    const actual = digestOf(bytes)
    const ok = expected !== null && actual === expected
    return { ...found, present: true, ok, actual, sizeBytes: bytes.length }
  } catch (error) {
    return { ...found, present: true, ok: false, error: (error as Error).message }
  }
}

interface VerifyOptions {
  source: 'manual' | 'sweep'
  ranBy?: string
  /** Makes files anew that are missing or were changed. */
  autoHeal?: boolean
  /** Also after it has failed several times. */
  force?: boolean
}

/** Looks whether a sealed report, its archive and its statement are as they were signed, and keeps what it found. */
export async function verifyReconciliation(
  host: FunctionHost,
  reportId: string,
  { source, ranBy, autoHeal, force }: VerifyOptions,
): Promise<ArchiveCheck | undefined> {
  const db = asService(host)
  const read = dataOf(
    await db
      .from('ledgra_reconciliation_reports')
      .select(
        'status, pdf_url, pdf_sha256, excel_url, excel_sha256, company:ledgra_companies!inner(workspace_id), signoffs:ledgra_reconciliation_signoffs(statement_file_s3_key, statement_file_sha256, revoked_at)',
      )
      .eq('id', reportId)
      .maybeSingle(),
  )
  const report = read
  if (report?.status !== 'signed_off') return undefined
  const workspaceId = report.company.workspace_id
  const signoff = report.signoffs.find(({ revoked_at }) => revoked_at === null)
  const [pdf, xlsx, statement, seal, alert] = await Promise.all([
    checkArchivedArtifact(
      host,
      report.pdf_url && archivePath(workspaceId, reportId, 'pdf'),
      report.pdf_sha256,
    ),
    checkArchivedArtifact(
      host,
      report.excel_url && archivePath(workspaceId, reportId, 'xlsx'),
      report.excel_sha256,
    ),
    signoff?.statement_file_s3_key
      ? checkArchivedArtifact(host, signoff.statement_file_s3_key, signoff.statement_file_sha256)
      : null,
    db.rpc('ledgra_seal_is_intact', { p_report_id: reportId }),
    db
      .from('ledgra_archive_alerts')
      .select('auto_heal_attempts')
      .eq('report_id', reportId)
      .in('status', ['open', 'acknowledged'])
      .maybeSingle(),
  ])
  if (seal.error ?? alert.error) throw seal.error ?? alert.error
  // A store that is down says nothing of its files. Each of them would be called tampered with.
  const unread = [pdf, xlsx, statement].find(
    (file) => file?.error && !/^HTTP 4\d\d$/.test(file.error),
  )
  if (unread) {
    throw new Refusal(502, 'store_failed', `The file store can't be reached (${unread.error}).`)
  }
  const check: ArchiveCheck = {
    reportId,
    pdf,
    xlsx,
    statementOk: statement?.ok ?? null,
    sealOk: seal.data === true,
    status: 'ok',
  }
  if (autoHeal && !(pdf.ok && xlsx.ok)) {
    if (!check.sealOk) {
      check.healSkipped = 'The signed lines were changed, so no new files are made of them.'
    } else if (!force && (alert.data?.auto_heal_attempts ?? 0) >= mostAttempts) {
      check.healSkipped = `It has failed ${mostAttempts} times.`
    } else {
      try {
        await archiveReconciliation(host, reportId)
        // A first archive is looked at as it is now; one that was changed is told of.
        if (!pdf.present && !xlsx.present) {
          const made = await verifyReconciliation(host, reportId, { source, ranBy })
          return made && { ...made, healed: true }
        }
        check.healed = true
      } catch (error) {
        check.healError = (error as Error).message
      }
    }
  }
  const recorded = dataOf(
    await db.rpc('ledgra_record_archive_check', {
      p_report_id: reportId,
      p_check: { ...check, ...(force && { force }) } as never,
      p_source: source,
      ...(ranBy && { p_ran_by: ranBy }),
    }),
  )
  return { ...check, status: String(recorded) }
}
