import { dataOf } from '../dataOf.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from '../rights/caller.ts'

/** Refuses whoever doesn't see the matters of a workspace. */
export async function requirePractice({ db }: Caller, workspaceId: string): Promise<void> {
  const isOpen = dataOf(await db.rpc('juriva_is_open', { p_workspace_id: workspaceId }))
  if (!isOpen)
    throw new Refusal(403, 'forbidden', 'The matters of this workspace are not open to you.')
}
