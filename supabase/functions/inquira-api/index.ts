/*
 * Lets outside programs read and change forms and responses with a key. The request is reduced to
 * a pattern that names an action, the key is checked for the permission its method calls for, and
 * one database function does the work. The key comes before the address, so a wrong key gets a 401
 * even where there is no such address.
 */
import { createHash } from 'node:crypto'
import { z } from 'zod'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { bearer } from '../_shared/rights/caller.ts'

/** The key of a program, if it may do this. */
async function keyFor(request: Request, host: FunctionHost, permission: string): Promise<string> {
  // The database is asked by the SHA-256 digest, so the key itself isn't passed on.
  const digest = createHash('sha256')
    .update(bearer(request) ?? '')
    .digest('hex')
  const found = dataOf(
    await asService(host).rpc('use_api_key', { p_app: 'inquira', p_digest: digest }),
  )
  if (!found) throw new Refusal(401, 'unauthorized', 'This key opens nothing, or it has expired.')
  const { id, permissions, is_over } = readObject(found)
  if (is_over) throw new Refusal(429, 'throttled', 'Too many calls with this key. Wait a minute.')
  if (!readList(permissions).includes(permission)) {
    throw new Refusal(403, 'forbidden', `This key may not ${permission}.`)
  }
  return readText(id, '')
}

const actions: Record<string, string> = {
  'GET/forms': 'forms',
  'GET/forms/:id/responses': 'responses',
  'POST/forms/:id/publish': 'publish',
  'POST/forms/:id/close': 'close',
  'DELETE/responses/:id': 'delete',
}

const before = z.iso.datetime({ offset: true }).optional()

/**
 * An author's forms and what was answered, for programs with a key:
 *   GET /forms, GET /forms/:id/responses?before=…, DELETE /responses/:id
 *   POST /forms/:id/publish, POST /forms/:id/close
 */
export default openToOutsiders(async (request, host) => {
  const url = new URL(request.url)
  // For /inquira-api/forms/7/close this gives kind "forms", id "7" and part "close". Further
  // pieces land in more and stay in the pattern, so a longer address doesn't pass for a shorter
  // one.
  const [kind, id, part, ...more] = url.pathname.split('/inquira-api')[1]!.split('/').slice(1)
  const isId = z.uuid().safeParse(id).success
  // A uuid becomes ":id" and any other id "?", which no entry of actions contains. Such a request
  // ends in a 404 and its id doesn't reach the database.
  const asked = [request.method, kind, id && (isId ? ':id' : '?'), part, ...more]
    .filter(Boolean)
    .join('/')
  const action = actions[asked]
  const permission = { DELETE: 'delete', POST: 'write' }[request.method] ?? 'read'
  const key = await keyFor(request, host, permission)
  if (!action) throw new Refusal(404, 'not_found', 'There is no such address.')
  // An empty "before" counts as none.
  const since = before.safeParse(url.searchParams.get('before') || undefined)
  if (!since.success) throw new Refusal(400, 'invalid_request', '“before” is no moment.')
  const answer = dataOf(
    await asService(host).rpc('inquira_call', {
      p_key_id: key,
      p_action: action,
      ...(id && { p_id: id }),
      ...(since.data && { p_before: since.data }),
    }),
  )
  // Null alone means not found; an empty list is a proper answer.
  if (answer === null) throw new Refusal(404, 'not_found', 'This key opens no such thing.')
  const names: Record<string, string> = { delete: 'deleted', publish: 'form', close: 'form' }
  return reply({ [names[action] ?? action]: answer })
})
