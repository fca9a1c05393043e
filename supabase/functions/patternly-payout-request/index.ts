import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { allowed, followPayments, refreshSeller } from '../_shared/payments/sales.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ workspace_id: z.uuid(), currency: z.string().regex(/^[A-Z]{3}$/) })

const lately = 7 * 86_400_000

/** Claims the royalties that are due. Each is then transferred out of its own sale, whatever becomes of this call. */
export default async function payout(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspace_id, currency } = await readBody(request, body)
  await requireWorkspaceRole(person, workspace_id, 'admin')
  // Nothing is paid out of a sale that went back meanwhile.
  await Promise.all([refreshSeller(host, workspace_id), followPayments(host, Date.now() - lately)])
  const db = asService(host)
  const { id, total_minor } = allowed(
    await db.rpc('begin_patternly_payout', {
      p_workspace_id: workspace_id,
      p_currency: currency,
      p_user_id: person.user.id,
    }),
  )
  const p_payload = { payout_id: id, lane: id }
  dataOf(await db.rpc('schedule_work', { p_kind: 'patternly-payout', p_payload }))
  return reply({ ok: true, total_minor, currency })
}
