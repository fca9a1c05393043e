import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import type { FunctionHost } from '../host.ts'
import type { Caller } from '../rights/caller.ts'

/** What a person may ask of each service in a day. The logo service is cheap, and a run over all brands asks it for each. */
const perDay = { logos: 1000, brands: 100 }

/** Before a call that goes on the key of whoever runs the system. Refuses strangers, and those who had enough today. */
export async function countPaidCall(
  host: FunctionHost,
  { user }: Caller,
  service: keyof typeof perDay,
): Promise<void> {
  const { error } = await asService(host).rpc('count_paid_call', {
    p_user_id: user.id,
    p_service: service,
    p_per_day: perDay[service],
  })
  if (error) throw databaseRefusal(error)
}
