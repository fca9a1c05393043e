import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

export interface WorkspaceMember {
  userId: string
  email?: string
  displayName?: string
  avatarUrl?: string
  workspaceRole: string
  joinedAt: string
}

async function readMembers(workspaceId: string, signal: AbortSignal): Promise<WorkspaceMember[]> {
  const memberships =
    dataOf(
      await supabase
        .from('workspace_members')
        .select('user_id, role, created_at')
        .eq('workspace_id', workspaceId)
        .abortSignal(signal),
    ) ?? []
  if (memberships.length === 0) return []
  // People without a readable profile are listed all the same.
  const { data: profiles } = await supabase
    .from('profiles')
    .select('user_id, email, display_name, avatar_url')
    .in(
      'user_id',
      memberships.map(({ user_id }) => user_id),
    )
    .abortSignal(signal)
  const profileOf = new Map(profiles?.map((profile) => [profile.user_id, profile]))
  const nameOf = ({ displayName, email }: WorkspaceMember) => displayName ?? email ?? ''
  return memberships
    .map(({ user_id, role, created_at }) => {
      const profile = profileOf.get(user_id)
      return {
        userId: user_id,
        email: profile?.email ?? undefined,
        displayName: profile?.display_name ?? undefined,
        avatarUrl: profile?.avatar_url ?? undefined,
        workspaceRole: role,
        joinedAt: created_at,
      }
    })
    .sort((a, b) => nameOf(a).localeCompare(nameOf(b)))
}

const none: WorkspaceMember[] = []

const liveTables = ['workspace_members'] as const

/** Everyone in the current workspace, by name; who joins or leaves meanwhile shows at once. */
export function useWorkspaceMembers() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  useLiveRows(liveTables, 'workspace_id', workspaceId)
  const query = useQuery(
    tableQuery({
      key: ['sharewick-members', workspaceId ?? null],
      tables: ['workspace_members', 'profiles'],
      enabled: Boolean(workspaceId),
      staleTime: 5 * 60_000,
      read: (signal) => readMembers(workspaceId ?? '', signal),
    }),
  )
  return { members: query.data ?? none, isLoading: query.isLoading, query }
}
