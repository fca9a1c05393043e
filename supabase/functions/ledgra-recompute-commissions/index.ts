import { z } from 'zod'
import type { FunctionHandler } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { caller } from '../_shared/rights/caller.ts'

const body = z.object({ company_id: z.uuid(), invoice_id: z.uuid().optional() })

/** Brings a company's commissions in line with what is paid. */
const recompute: FunctionHandler = async (request, host) => {
  const { db } = await caller(request, host)
  const { company_id, invoice_id } = await readBody(request, body)
  const { data, error } = await db.rpc('ledgra_recompute_commissions', {
    p_company_id: company_id,
    ...(invoice_id && { p_invoice_id: invoice_id }),
  })
  if (error) throw error
  return Response.json(data)
}
export default recompute
