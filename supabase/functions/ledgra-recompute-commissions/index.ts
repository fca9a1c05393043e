import { z } from 'zod'
import { readNumber, readObject } from '#lib/read.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ company_id: z.uuid(), invoice_id: z.uuid().optional() })

/** Brings a company's commissions in line with what is paid. */
export default async function recompute(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { company_id, invoice_id } = await readBody(request, body)
  const { data, error } = await db.rpc('ledgra_recompute_commissions', {
    p_company_id: company_id,
    ...(invoice_id && { p_invoice_id: invoice_id }),
  })
  if (error) throw databaseRefusal(error)
  const { plans, upserts, removed } = readObject(data)
  return reply({
    plans: readNumber(plans, 0),
    upserts: readNumber(upserts, 0),
    removed: readNumber(removed, 0),
  })
}
