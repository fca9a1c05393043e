import { z } from 'zod'
import { dataOf } from '../dataOf.ts'
import { requireCompany, requireWorkspaceRole } from '../rights/access.ts'
import type { Caller } from '../rights/caller.ts'
import type { Payer } from './spend.ts'

/** For whom a document is read: a company, or the workspace in which one is being set up. */
export const readingPlace = z.union([
  z.object({ companyId: z.uuid() }),
  z.object({ workspaceId: z.uuid() }),
])

/** Refuses whoever could do nothing with the answer; others' reading counts in the workspace. */
export async function equityPayer(
  person: Caller,
  place: z.infer<typeof readingPlace>,
): Promise<Payer> {
  const payer = { userId: person.user.id, app: 'sharewick' } as const
  if ('workspaceId' in place) {
    await requireWorkspaceRole(person, place.workspaceId, 'editor')
    return { ...payer, workspaceId: place.workspaceId }
  }
  await requireCompany(person, place.companyId, 'records', true)
  const data = dataOf(
    await person.db
      .from('sharewick_companies')
      .select('workspace_id')
      .eq('id', place.companyId)
      .single(),
  )
  return { ...payer, workspaceId: data.workspace_id }
}
