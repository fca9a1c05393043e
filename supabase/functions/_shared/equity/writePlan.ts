import type { Json } from '#lib/database.generated.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from '../rights/caller.ts'

/** Writes a planned change of the cap table, all or nothing, in the name of the caller. */
export async function writePlan(
  host: FunctionHost,
  { user }: Caller,
  companyId: string,
  plan: object,
): Promise<void> {
  const { error } = await asService(host).rpc('sharewick_write_plan', {
    p_company_id: companyId,
    p_user_id: user.id,
    p_plan: plan as Json,
  })
  if (error?.code === 'PT409') throw new Refusal(409, 'changed_meanwhile', error.message)
  if (error?.code === '23514') {
    throw new Refusal(422, 'not_possible', 'These numbers are larger than can be recorded.')
  }
  if (error) throw databaseRefusal(error)
}
