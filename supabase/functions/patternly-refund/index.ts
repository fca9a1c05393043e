/*
 * Starts a refund and tries to settle it within the same request. begin_patternly_refund gets the
 * caller's id and has to accept before anything else happens. The sale is woken before settleSale
 * runs, so that has been done even where settling fails.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { allowed, settleSale } from '../_shared/payments/sales.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ purchase_id: z.uuid() })

/** Gives a purchase back. The template goes at once; the money follows, also if the payment service can't be reached now. */
export default async function refund(request: Request, host: FunctionHost) {
  const { user } = await caller(request, host)
  const { purchase_id } = await readBody(request, body)
  const db = asService(host)
  allowed(await db.rpc('begin_patternly_refund', { p_id: purchase_id, p_user_id: user.id }))
  dataOf(await db.rpc('wake_patternly_sale', { p_id: purchase_id }))
  // A failure is logged and counts as still open. The caller then gets ok with is_returned false,
  // not an error.
  const isOpen = await settleSale(host, purchase_id).catch((error: unknown) => {
    console.error('A refund waits for the payment service:', error)
    return true
  })
  return reply({ ok: true, is_returned: !isOpen })
}
