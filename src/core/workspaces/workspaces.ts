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
      .select('role, workspaces!workspace_members_workspace_id_fkey(*)')
      .eq('user_id', userId)
      .order('created_at'),
  )
  return (memberships ?? []).flatMap(({ role, workspaces: workspace }) =>
    workspace ? [{ ...workspace, role: role as WorkspaceRole }] : [],
  )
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
