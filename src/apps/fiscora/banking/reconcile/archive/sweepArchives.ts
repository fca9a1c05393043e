import { type ArchiveCheck, sumUpSweep } from '#lib/banking/reconcile/archiveCheck.ts'
import { clamp } from '#lib/number.ts'
import { type ReconciliationReport, verifyArchives } from '../reconciliationReports.ts'

interface SweepEntry extends ArchiveCheck {
  /** Names the report. */
  label: string
}
export interface SweepResult extends ReturnType<typeof sumUpSweep> {
  entries: SweepEntry[]
}

/** Checks all sealed reports of a company, a few at a time. */
export async function sweepReconciliationArchives(
  companyId: string,
  reports: readonly ReconciliationReport[],
  nameOf: (report: ReconciliationReport) => string,
  batchSize = 4,
): Promise<SweepResult> {
  const sealed = reports.filter(({ status }) => status === 'signed_off')
  const limit = clamp(batchSize, 1, 16)
  const names = new Map(sealed.map((report) => [report.id, nameOf(report)]))
  const entries: SweepEntry[] = []
  // One request per so many keeps each short of what a host allows.
  const part = 10 * limit
  for (let from = 0; from < sealed.length; from += part) {
    const ids = sealed.slice(from, from + part).map(({ id }) => id)
    const checks = await verifyArchives(ids, { companyId, source: 'sweep', limit })
    entries.push(...checks.map((check) => ({ ...check, label: names.get(check.reportId) ?? '' })))
  }
  return { ...sumUpSweep(entries), entries }
}
