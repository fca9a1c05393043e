import { createHash } from 'node:crypto'
import type { SheetPermission } from '#lib/databases/sheetPermissions.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { bearer } from '../rights/caller.ts'

export interface SheetKey {
  workspaceId: string
  /** The workbooks that it opens; all of them where it names none. */
  sheetIds: string[]
}

/** The spreadsheet key that a program sends as its bearer. Refuses other keys, lesser ones and too many calls. */
export async function requireSheetKey(
  request: Request,
  host: FunctionHost,
  permission: SheetPermission,
): Promise<SheetKey> {
  const digest = createHash('sha256')
    .update(bearer(request) ?? '')
    .digest('hex')
  const data = dataOf(
    await asService(host).rpc('use_api_key', { p_app: 'gridmere', p_digest: digest }),
  )
  if (!data) throw new Refusal(401, 'unauthorized', 'This key opens nothing, or it has expired.')
  const key = readObject(data)
  if (key.is_over) {
    throw new Refusal(429, 'throttled', 'Too many calls with this key. Wait a minute.')
  }
  if (!readList(key.permissions).includes(permission)) {
    throw new Refusal(403, 'forbidden', `This key may not ${permission} rows.`)
  }
  return {
    workspaceId: readText(key.workspace_id, ''),
    sheetIds: readList(key.scopes).map(String),
  }
}
