import type { FunctionHandler } from '../_shared/host.ts'
import { caller } from '../_shared/rights/caller.ts'

/** Makes the invoices that are due in the caller's companies. On their day they also make themselves. */
const runRecurring: FunctionHandler = async (request, host) => {
  const { db } = await caller(request, host)
  const { data, error } = await db.rpc('ledgra_run_recurring')
  if (error) throw error
  return Response.json({ ran: data })
}
export default runRecurring
