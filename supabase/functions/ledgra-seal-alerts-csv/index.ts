import { z } from 'zod'
import { sanitizeAlertFilters } from '#lib/banking/alerts/alertFilters.ts'
import { writeAlertsCsv } from '#lib/banking/alerts/alertsCsv.ts'
import type { Database } from '#lib/database.generated.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { requireFinance } from '../_shared/finance/requireFinance.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

type Alert = Database['public']['Tables']['ledgra_archive_alerts']['Row']

export const body = z.object({
  companyId: z.guid(),
  /** In the order in which they are exported. */
  alertIds: z.array(z.guid()).min(1).max(500),
  filters: z.unknown(),
  totalRows: z.number().int().nonnegative(),
})

/** As many ids as fit into the address of a request. */
const idsAtOnce = 50

/** Exports alerts as a CSV file and keeps its digest, so that nobody can pass off a file of their own as ours. */
export default async function sealAlertsCsv(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const { companyId, alertIds, filters, totalRows } = await readBody(request, body)
  await requireFinance(db, companyId, 'banking.view')
  const company = dataOf(
    await db.from('ledgra_companies').select('name').eq('id', companyId).single(),
  )
  const found = new Map<string, Alert>()
  for (let from = 0; from < alertIds.length; from += idsAtOnce) {
    const data = dataOf(
      await db
        .from('ledgra_archive_alerts')
        .select()
        .eq('company_id', companyId)
        .in('id', alertIds.slice(from, from + idsAtOnce)),
    )
    for (const alert of data) found.set(alert.id, alert)
  }
  const listed = alertIds.flatMap((id) => found.get(id) ?? [])
  const people = dataOf(
    await asService(host)
      .from('profiles')
      .select('user_id, display_name, email')
      .in(
        'user_id',
        [...new Set(listed.flatMap((alert) => [alert.acknowledged_by, alert.resolved_by]))].filter(
          (id) => id !== null,
        ),
      ),
  )
  const names = new Map(people.map((each) => [each.user_id, each.display_name || each.email]))
  const nameOf = (id: string | null) => id && (names.get(id) ?? id)
  const exported = listed.map((alert) => ({
    ...alert,
    acknowledged_by: nameOf(alert.acknowledged_by),
    resolved_by: nameOf(alert.resolved_by),
  }))
  const { text, digest } = await writeAlertsCsv(exported, {
    companyName: company.name,
    filters: sanitizeAlertFilters(filters),
    totalRows,
    exportedRows: exported.length,
    generatedAt: new Date(),
  })
  dataOf(
    await asService(host).from('ledgra_sealed_exports').insert({
      company_id: companyId,
      sha256: digest,
      row_count: exported.length,
      exported_by: user.id,
    }),
  )
  return reply({ text, count: exported.length })
}
