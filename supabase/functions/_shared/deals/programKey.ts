import { createHash } from 'node:crypto'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { keyedDigest } from '../outside/codes.ts'
import { Refusal } from '../reply.ts'
import { callerNetwork } from '../rights/callerAddress.ts'

export interface ProgramKey {
  id: string
  workspaceId: string
  permissions: string[]
}

const digestOf = (key: string) => createHash('sha256').update(key).digest('hex')

/** Refuses a visitor who sends a form again and again, before that counts as a call with its key. */
export async function countVisitor(host: FunctionHost, request: Request, key: string) {
  const p_visitor = keyedDigest(host, `visitor ${callerNetwork(request)}`).slice(0, 32)
  const call = { p_digest: digestOf(key), p_visitor }
  if (!dataOf(await asService(host).rpc('dealwright_let_visitor', call))) {
    throw new Refusal(429, 'throttled', 'You have sent this many times. Wait an hour.')
  }
}

/** Whose key this is. Refuses one that opens nothing, and too many calls. */
export async function openProgramKey(host: FunctionHost, key: string): Promise<ProgramKey> {
  const call = { p_app: 'dealwright', p_digest: digestOf(key) }
  const found = dataOf(await asService(host).rpc('use_api_key', call))
  if (!found) throw new Refusal(401, 'unauthorized', 'This key opens nothing, or it has expired.')
  const { id, workspace_id, permissions, is_over, is_first_over } = readObject(found)
  const own = {
    id: readText(id, ''),
    workspaceId: readText(workspace_id, ''),
    permissions: readList(permissions).map(String),
  }
  if (is_over) {
    // Once a minute: everybody can read a form's key, and fill the log with it.
    if (is_first_over) await noteCall(host, own, '', 429, 'Too many calls', 0)
    throw new Refusal(429, 'throttled', 'Too many calls with this key. Wait a minute.')
  }
  return own
}

/** Requests with a key stand in the log, also refused ones. */
export async function noteCall(
  host: FunctionHost,
  key: ProgramKey,
  action: string,
  status_code: number,
  error: string | null,
  duration_ms: number,
): Promise<void> {
  dataOf(
    await asService(host)
      .from('dealwright_api_logs')
      .insert({
        workspace_id: key.workspaceId,
        key_id: key.id,
        action: action.slice(0, 100),
        status_code,
        error,
        duration_ms,
      }),
  )
}

/** Does what a program asked for, and notes how that went. */
export async function loggedCall<T>(
  host: FunctionHost,
  key: ProgramKey,
  action: string,
  work: () => Promise<T>,
): Promise<T> {
  const start = Date.now()
  const note = (status: number, error: string | null) =>
    noteCall(host, key, action, status, error, Date.now() - start)
  try {
    const result = await work()
    await note(200, null)
    return result
  } catch (error) {
    const isRefusal = error instanceof Refusal
    await note(isRefusal ? error.status : 500, isRefusal ? error.message : 'Server error')
    throw error
  }
}
