import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

/** Makes the invoices that are due in the caller's companies. On their day they also make themselves. */
export default async function runRecurring(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const data = dataOf(await db.rpc('ledgra_run_recurring'))
  return reply({ ran: data })
}
