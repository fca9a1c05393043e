import type { Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { Refusal } from '../reply.ts'

/** Refuses someone whose role in a finance company doesn't allow this. */
export async function requireFinance(
  db: Client,
  companyId: string,
  capability: string,
): Promise<void> {
  const data = dataOf(await db.rpc('ledgra_my_capabilities', { p_company_id: companyId }))
  if (!data.includes(capability)) {
    throw new Refusal(403, 'forbidden', "Your role in this company doesn't allow this.")
  }
}
