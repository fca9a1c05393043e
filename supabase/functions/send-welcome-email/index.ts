import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

const day = 86_400_000

/** Not looked at, or anyone could send mail in our name. */
export const body = z.object({ email: z.string(), userName: z.string(), loginUrl: z.string() })

/** Greets the signed-in person once, when the account is new. */
export default async function sendWelcomeEmail(request: Request, host: FunctionHost) {
  const { user } = await caller(request, host)
  const isNew = Date.now() - Date.parse(user.created_at) < day
  if (!isNew) return reply({ scheduled: false })
  const data = dataOf(
    await asService(host).rpc('schedule_work', {
      p_kind: 'welcome-mail',
      p_payload: { userId: user.id },
      p_occasion: user.id,
    }),
  )
  return reply({ scheduled: data })
}
