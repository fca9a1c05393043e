import type { FunctionHost } from '../_shared/host.ts'
import { mailState } from '../_shared/mail/mailState.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

/** Whether letters can leave this server, so that screens can say beforehand what won't arrive. Why not is for its admins. */
export default async function mailStatus(request: Request, host: FunctionHost) {
  await caller(request, host)
  const { status } = await mailState(host.env)
  return reply({ status })
}
