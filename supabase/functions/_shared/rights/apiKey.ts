import { createHash } from 'node:crypto'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { bearer } from './caller.ts'

interface ApiCaller {
  keyId: string
  workspaceId: string
  scopes: string[]
}

/** The workspace whose key a program sends as its bearer. Refuses other keys, lesser ones and too many calls. */
export async function requireApiKey(
  request: Request,
  host: FunctionHost,
  app: string,
  scope = 'read',
): Promise<ApiCaller> {
  const digest = createHash('sha256')
    .update(bearer(request) ?? '')
    .digest('hex')
  const data = dataOf(await asService(host).rpc('use_api_key', { p_app: app, p_digest: digest }))
  if (!data) throw new Refusal(401, 'unauthorized', 'This key opens nothing, or it has expired.')
  const key = readObject(data)
  if (key.is_over) {
    throw new Refusal(429, 'throttled', 'Too many calls with this key. Wait a minute.')
  }
  const scopes = readList(key.scopes).map(String)
  if (!scopes.includes(scope) && !scopes.includes('admin')) {
    throw new Refusal(403, 'forbidden', `This key may not ${scope}.`)
  }
  return { keyId: readText(key.id, ''), workspaceId: readText(key.workspace_id, ''), scopes }
}
