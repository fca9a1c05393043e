import { dataOf } from '../../dataOf.ts'
import { Refusal } from '../../reply.ts'
import type { Caller } from '../../rights/caller.ts'

/** What somebody may do in a mailbox; "own" is the owner's alone. */
export type BoxRight = 'read' | 'organize' | 'send' | 'own'

/** Refuses whoever may not do this in a mailbox: its row is there for those who may read it. */
export async function requireBox({ db }: Caller, accountId: string, right: BoxRight = 'read') {
  const may = dataOf(await db.rpc('postara_may', { p_account_id: accountId, p_right: right }))
  if (!may) throw new Refusal(403, 'forbidden', 'This mailbox isn’t open to you, or not for this.')
}
