import { dataOf } from '../dataOf.ts'
import { Refusal } from '../reply.ts'
import type { Caller } from './caller.ts'

const ranks = { guest: 0, viewer: 1, editor: 2, admin: 3, owner: 4 }
type WorkspaceRole = keyof typeof ranks

/** Refuses a caller who has no such role in the workspace, or a lesser one. */
export async function requireWorkspaceRole(
  { db, user }: Caller,
  workspaceId: string,
  least: WorkspaceRole = 'viewer',
): Promise<void> {
  const data = dataOf(
    await db
      .from('workspace_members')
      .select('role')
      .eq('workspace_id', workspaceId)
      .eq('user_id', user.id)
      .maybeSingle<{ role: WorkspaceRole }>(),
  )
  if (!data) throw new Refusal(403, 'forbidden', "You're not a member of this workspace.")
  if (ranks[data.role] < ranks[least]) {
    throw new Refusal(403, 'forbidden', `Only ${plural[least]} of this workspace can do that.`)
  }
}

const plural = {
  guest: 'guests',
  viewer: 'members',
  editor: 'editors',
  admin: 'admins',
  owner: 'owners',
}

/** What a company's access levels tell apart: who owns what, grants and what follows from them, the rest. */
type CompanyArea = 'ownership' | 'people' | 'records'

/** Refuses a caller who may not read (or write) this area of the company. */
export async function requireCompany(
  { db }: Caller,
  companyId: string,
  area: CompanyArea,
  write = false,
): Promise<void> {
  const data = dataOf(
    await db.rpc('may_use_company', {
      p_company_id: companyId,
      p_area: area,
      p_write: write,
    }),
  )
  if (data !== true) {
    throw new Refusal(
      403,
      'forbidden',
      `You can't ${write ? 'change' : 'see'} this company's records.`,
    )
  }
}

/** Refuses a caller who may not read (or write) these stored files, each by its whole path. */
export async function requireFiles(person: Caller, paths: string[], write = false): Promise<void> {
  const data = dataOf(await person.db.rpc('may_use_files', { p_paths: paths, p_write: write }))
  if (data === true) return
  // Whoever lacks the role in the workspace hears that first.
  const [workspaceId = ''] = paths[0]?.split('/') ?? []
  await requireWorkspaceRole(person, workspaceId, write ? 'editor' : 'viewer')
  const reason = write
    ? "You can't change this file: a document holds it, or what it belongs to is closed to you."
    : "You can't see this file."
  throw new Refusal(403, 'forbidden', reason)
}
