import { z } from 'zod'
import { findProvider } from '#lib/databases/enrichmentProviders.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'
import { modelsOf } from '../_shared/ai/models.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  databaseId: z.uuid(),
  rowIds: z.array(z.uuid()).min(1).max(5000),
  propertyId: z.uuid(),
  provider: z.string(),
  inputs: z.array(z.uuid()).min(1).max(20),
  instructions: z.string().max(2000).default(''),
})

/** Queues one job for each row. The queue works on them, also when the window is closed meanwhile. */
export default async function process(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { databaseId, rowIds, propertyId, provider: id, ...asked } = await readBody(request, body)
  const provider = findProvider(id)
  if (!provider) throw new Refusal(400, 'invalid_request', 'There is no such provider.')
  if (provider.type === 'ai' && (await modelsOf(host, 'gridmere')).length === 0) {
    const detail = 'AI is not set up. An administrator can add a service.'
    throw new Refusal(503, 'model_unavailable', detail)
  }
  if (provider.secretName && !host.env(provider.secretName)) {
    const detail = `${provider.name} is not set up. An administrator adds its key as ${provider.secretName}.`
    throw new Refusal(503, 'provider_disabled', detail)
  }
  const { data, error } = await db.rpc('start_enrichment', {
    p_database_id: databaseId,
    p_property_id: propertyId,
    p_source_type: id,
    p_request: asked,
    p_row_ids: rowIds,
  })
  if (error?.code === '42501') throw new Refusal(403, 'forbidden', error.message)
  if (error) throw databaseRefusal(error)
  const { run_id, count } = readObject(data)
  return reply({ runId: readText(run_id, ''), count: readNumber(count, 0) })
}
