import { modelsOf } from '../_shared/ai/models.ts'
import type { FunctionHandler } from '../_shared/host.ts'
import { caller } from '../_shared/rights/caller.ts'

/** Which models are set up, so that screens can say beforehand what won't work. */
const aiStatus: FunctionHandler = async (request, host) => {
  await caller(request, host)
  const models = modelsOf(host).map(({ name }) => name)
  return Response.json({ isReady: models.length > 0, models })
}
export default aiStatus
