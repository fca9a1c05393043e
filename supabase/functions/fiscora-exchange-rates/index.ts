import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { fetchExchangeRates } from '../_shared/finance/exchangeRates.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ company_id: z.guid() })

/** Reads the day's exchange rates for someone who keeps a company's books, and from then on by itself. */
export default async function exchangeRates(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { company_id } = await readBody(request, body)
  const data = dataOf(await db.rpc('ledgra_my_capabilities', { p_company_id: company_id }))
  if (!data.includes('accounting.edit')) {
    throw new Refusal(403, 'forbidden', "Your role in this company doesn't allow this.")
  }
  const count = await fetchExchangeRates(host, company_id)
  dataOf(await asService(host).rpc('ledgra_plan_rates', { p_company_id: company_id }))
  return reply({ count })
}
