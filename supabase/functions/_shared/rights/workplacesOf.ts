import type { Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'

/** The workspaces that somebody works in by now. Whoever has left one since learns no more of it, by mail either. */
export async function workplacesOf(db: Client, userId: string): Promise<string[]> {
  const places = db.from('workspace_members').select('workspace_id').eq('user_id', userId)
  return dataOf(await places.neq('role', 'guest')).map(({ workspace_id }) => workspace_id)
}
