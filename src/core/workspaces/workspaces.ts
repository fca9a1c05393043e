import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'

/** A guest is here for single companies, and reaches nothing that the workspace shares. */
export type WorkspaceRole = 'owner' | 'admin' | 'editor' | 'viewer' | 'guest'
export type Workspace = Row<'workspaces'> & { role: WorkspaceRole }

const ranks: Record<string, number> = { guest: 0, viewer: 1, editor: 2, admin: 3, owner: 4 }

/** Whether a role reaches at least the other; an unknown one counts as viewer. */
export const reaches = (role: string | undefined, least: WorkspaceRole): boolean =>
  (ranks[role ?? ''] ?? 1) >= (ranks[least] ?? 1)

/** Whose workspace it is, to begin a form with; empty while it only has the name that an app gave it. */
export const companyNameOf = (workspace: Workspace | undefined): string =>
  !workspace || (!workspace.is_named && workspace.name.endsWith(' Workspace')) ? '' : workspace.name

const storageKey = 'orvane-current-workspace-id'

export const rememberWorkspace = (id: string) => localStorage.setItem(storageKey, id)

/** A user's workspaces with the role in each. Fails as a whole: there is no partial list. */
export async function fetchUserWorkspaces(userId: string): Promise<Workspace[]> {
  const memberships = dataOf(
    await supabase
      .from('workspace_members')
      .select('workspace_id, role')
      .eq('user_id', userId)
      .order('created_at'),
  )
  const roles = new Map<string, string>()
  for (const { workspace_id, role } of memberships ?? []) {
    if (!roles.has(workspace_id)) roles.set(workspace_id, role)
  }
  const ids = [...roles.keys()]
  const workspaces: Workspace[] = []
  for (let start = 0; start < ids.length; start += 50) {
    const batch = dataOf(
      await supabase
        .from('workspaces')
        .select()
        .in('id', ids.slice(start, start + 50)),
    )
    for (const workspace of batch ?? []) {
      workspaces.push({
        ...workspace,
        role: (roles.get(workspace.id) || 'viewer') as WorkspaceRole,
      })
    }
  }
  return workspaces
}

/** The workspace used last on this device, else the preferred one, else the first. */
export function pickCurrentWorkspace(
  workspaces: Workspace[],
  preferred?: Workspace,
): Workspace | undefined {
  const byId = (id: string | null | undefined) =>
    workspaces.find((workspace) => workspace.id === id)
  return byId(localStorage.getItem(storageKey)) ?? byId(preferred?.id) ?? workspaces[0]
}
