import { z } from 'zod'
import { readObject } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { ignoredFields } from '../_shared/ignoredFields.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { jsonOf, readSent } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'

const text = (most: number) => z.string().max(most).optional()

const task = z.object({
  title: z.string().trim().min(1).max(1000),
  description: text(20_000),
  owner: text(300),
  priority: z.enum(['urgent', 'high', 'medium', 'low', 'none']).optional(),
  due_date: z.iso.date().optional(),
})
const several = z.object({ tasks: z.array(task).min(1).max(100) })

const query = z.object({ type: z.literal('incoming'), id: z.uuid() })

/**
 * Tasks from other programs: a POST with one task, or with several as "tasks". Whoever knows the address may call
 * it, sixty times a minute.
 */
export default openToOutsiders(async (request, host) => {
  const asked = query.safeParse(Object.fromEntries(new URL(request.url).searchParams))
  const closed = new Refusal(
    404,
    'not_found',
    'This address opens nothing, or it was switched off.',
  )
  if (!asked.success) throw closed
  if (request.method !== 'POST') throw new Refusal(405, 'not_allowed', 'Use POST.')
  const sent = await jsonOf(request)
  // One or the other, so that a refusal names the field that is wrong.
  const read = 'tasks' in readObject(sent) ? readSent(sent, several) : readSent(sent, task)
  const ignored = ignoredFields(sent, read)
  const { data, error } = await asService(host).rpc('workstep_take_call', {
    p_webhook_id: asked.data.id,
    p_items: 'tasks' in read ? read.tasks : [read],
  })
  if (error) throw databaseRefusal(error)
  if (!data) throw closed
  const { is_over, created } = readObject(data)
  if (is_over) throw new Refusal(429, 'throttled', 'Too many calls. Wait a minute.')
  return reply({ created, ...(ignored.length && { ignored }) })
})
