import { z } from 'zod'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { remindCustomers } from '../_shared/finance/remindCustomers.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ mode: z.literal('company'), companyId: z.uuid() })

/** Sends the reminders that are due in one company, now. With reminders on, this also happens every day. */
export default async function remind(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { companyId } = await readBody(request, body)
  const may = await db.rpc('ledgra_may_remind', { p_company_id: companyId })
  if (may.error) throw databaseRefusal(may.error)
  const { processed, reason } = await remindCustomers(host, companyId)
  if (reason && processed === 0) {
    if (reason instanceof Refusal) throw reason
    throw new Refusal(503, 'not_sent', (reason as Error).message)
  }
  return reply({ processed })
}
