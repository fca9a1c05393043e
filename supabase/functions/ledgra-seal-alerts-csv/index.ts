import { z } from 'zod'
import { sanitizeAlertFilters } from '#lib/banking/alerts/alertFilters.ts'
import { writeAlertsCsv } from '#lib/banking/alerts/alertsCsv.ts'
import { asService } from '../_shared/clients.ts'
import { requireFinance } from '../_shared/finance/requireFinance.ts'
import type { FunctionHandler } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { caller } from '../_shared/rights/caller.ts'

const Body = z.object({
  companyId: z.guid(),
  /** In the order in which they are exported. */
  alertIds: z.array(z.guid()).min(1).max(500),
  filters: z.unknown(),
  totalRows: z.number().int().nonnegative(),
})

/** Exports alerts as a CSV file and keeps its digest, so that nobody can pass off a file of their own as ours. */
const sealAlertsCsv: FunctionHandler = async (request, host) => {
  const { db, user } = await caller(request, host)
  const { companyId, alertIds, filters, totalRows } = await readBody(request, Body)
  await requireFinance(db, companyId, 'banking.view')
  const [company, alerts] = await Promise.all([
    db.from('ledgra_companies').select('name').eq('id', companyId).single(),
    db.from('ledgra_archive_alerts').select().eq('company_id', companyId).in('id', alertIds),
  ])
  if (company.error ?? alerts.error) throw company.error ?? alerts.error
  const found = new Map(alerts.data!.map((alert) => [alert.id, alert]))
  const exported = alertIds.flatMap((id) => found.get(id) ?? [])
  const { text, digest } = await writeAlertsCsv(exported, {
    companyName: company.data!.name,
    filters: sanitizeAlertFilters(filters),
    totalRows,
    exportedRows: exported.length,
    generatedAt: new Date(),
  })
  const kept = await asService(host).from('ledgra_sealed_exports').insert({
    company_id: companyId,
    sha256: digest,
    row_count: exported.length,
    exported_by: user.id,
  })
  if (kept.error) throw kept.error
  return Response.json({ text, count: exported.length })
}
export default sealAlertsCsv
