import { z } from 'zod'
import { dataOf } from '../_shared/dataOf.ts'
import { syncBankFeed } from '../_shared/finance/syncBankFeed.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ connection_id: z.guid() })

/** Fetches a connection's new lines for someone who keeps the company's bank accounts. */
export default async function syncFeed(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { connection_id } = await readBody(request, body)
  const data = dataOf(
    await db
      .from('ledgra_bank_feed_connections')
      .select('company_id')
      .eq('id', connection_id)
      .maybeSingle(),
  )
  if (!data) throw new Refusal(404, 'not_found', 'Bank feed not found')
  const rights = await db.rpc('ledgra_my_capabilities', { p_company_id: data.company_id })
  if (!rights.data?.includes('banking.edit')) {
    throw new Refusal(403, 'forbidden', "Your role in this company doesn't allow this.")
  }
  return reply(await syncBankFeed(host, connection_id))
}
