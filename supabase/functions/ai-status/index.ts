import { modelsOf } from '../_shared/ai/models.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

/** Which models are set up, so that screens can say beforehand what won't work. */
export default async function aiStatus(request: Request, host: FunctionHost) {
  await caller(request, host)
  const models = (await modelsOf(host)).map(({ name }) => name)
  return reply({ isReady: models.length > 0, models })
}
