import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

export interface Colleague {
  /** Of their membership, by which it is changed. */
  memberId: string
  userId: string
  name: string
  email: string
  avatarUrl: string | null
  role: string
}

const none: Colleague[] = []

export const colleaguesOf = (workspaceId: string | undefined) =>
  tableQuery<Colleague[]>({
    key: ['colleagues', workspaceId ?? null],
    tables: ['workspace_members', 'profiles'],
    enabled: Boolean(workspaceId),
    staleTime: 5 * 60_000,
    read: async (signal) => {
      const members = await readAll((from, to) =>
        supabase
          .from('workspace_members')
          .select(
            'id, user_id, role, profiles!workspace_members_profile_user_id_fkey (display_name, email, avatar_url)',
          )
          .eq('workspace_id', workspaceId ?? '')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      return members
        .map(({ id, user_id, role, profiles }) => ({
          memberId: id,
          userId: user_id,
          name: profiles?.display_name || profiles?.email?.split('@')[0] || user_id.slice(0, 8),
          email: profiles?.email ?? '',
          avatarUrl: profiles?.avatar_url ?? null,
          role,
        }))
        .sort((a, b) => a.name.localeCompare(b.name))
    },
  })

/** Everyone in the current workspace, the reader included, by name. */
export function useColleagues(): Colleague[] {
  const { currentWorkspace } = useWorkspace()
  return useQuery(colleaguesOf(currentWorkspace?.id)).data ?? none
}
