import { z } from 'zod'
import type { ArchiveCheck } from '#lib/banking/reconcile/archiveCheck.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { requireFinance } from '../_shared/finance/requireFinance.ts'
import { verifyReconciliation } from '../_shared/finance/verifyReconciliation.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  companyId: z.guid().optional(),
  reportIds: z.array(z.guid()).max(200),
  autoHeal: z.boolean().default(false),
  force: z.boolean().default(false),
  source: z.enum(['manual', 'sweep']).default('manual'),
  limit: z.number().int().min(1).max(16).default(4),
})

/**
 * Checks sealed reports of someone's companies, a few at a time and in the order asked for, and makes their archives
 * anew where asked.
 */
export default async function verifyArchives(request: Request, host: FunctionHost) {
  const { db, user } = await caller(request, host)
  const { companyId, reportIds, autoHeal, force, source, limit } = await readBody(request, body)
  let query = db
    .from('ledgra_reconciliation_reports')
    .select('id, company_id')
    .in('id', reportIds)
    .eq('status', 'signed_off')
  if (companyId) query = query.eq('company_id', companyId)
  const data = dataOf(await query)
  if (autoHeal || force) {
    for (const id of new Set(data.map(({ company_id }) => company_id))) {
      await requireFinance(db, id, 'banking.edit')
    }
  }
  const found = new Set(data.map(({ id }) => id))
  const asked = [...new Set(reportIds)].filter((id) => found.has(id))
  const results: ArchiveCheck[] = []
  for (let from = 0; from < asked.length; from += limit) {
    const checks = asked
      .slice(from, from + limit)
      .map((id) => verifyReconciliation(host, id, { source, ranBy: user.id, autoHeal, force }))
    results.push(...(await Promise.all(checks)).filter((check) => check !== undefined))
  }
  return reply({ results })
}
