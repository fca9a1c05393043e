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
  const { data, error } = await db
    .from('workspace_members')
    .select('role')
    .eq('workspace_id', workspaceId)
    .eq('user_id', user.id)
    .maybeSingle<{ role: WorkspaceRole }>()
  if (error) throw error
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
  const { data, error } = await db.rpc('may_use_company', {
    p_company_id: companyId,
    p_area: area,
    p_write: write,
  })
  if (error) throw error
  if (data !== true) {
    throw new Refusal(
      403,
      'forbidden',
      `You can't ${write ? 'change' : 'see'} this company's records.`,
    )
  }
}

/** The receipt of an expense lies in a folder of its own, which the database opens to its owner. */
export const isReceipt = (path: string): boolean => /^[^/]+\/fiscora\/receipts\//.test(path)

/** Refuses a caller who may not read (or write) these stored files of a workspace, each by its whole path. */
export async function requireFiles(
  person: Caller,
  workspaceId: string,
  paths: string[],
  write = false,
): Promise<void> {
  // Whoever hands in expenses needs no other place in the workspace than that.
  const least = paths.every(isReceipt) ? 'guest' : write ? 'editor' : 'viewer'
  await requireWorkspaceRole(person, workspaceId, least)
  const files = { p_paths: paths, p_write: write }
  const answers = await Promise.all([
    person.db.rpc('may_use_files', files),
    person.db.rpc('may_use_note_files', files),
  ])
  for (const { error } of answers) if (error) throw error
  if (answers.every(({ data }) => data === true)) return
  const reason = write
    ? "You can't change this file: a document holds it, or what it belongs to is closed to you."
    : "You can't see this file."
  throw new Refusal(403, 'forbidden', reason)
}
