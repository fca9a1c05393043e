import { type FreshParty, findConflicts, type KnownParty } from '#lib/legal/conflicts.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/** Looks for each party of a practice whose name is new among those of all its matters, and notes what it finds. */
export async function checkParties(host: FunctionHost, workspaceId: string): Promise<number> {
  const db = asService(host)
  const p_workspace_id = workspaceId
  let count = 0
  for (;;) {
    const { fresh, known } = dataOf(
      await db.rpc('juriva_unchecked_parties', { p_workspace_id }),
    ) as unknown as { fresh: FreshParty[]; known: KnownParty[] }
    if (fresh.length === 0) return count
    const found = findConflicts(fresh, known)
    count += dataOf(
      await db.rpc('juriva_note_conflicts', {
        p_workspace_id,
        p_checked: fresh as never,
        p_found: found as never,
      }),
    )
  }
}
