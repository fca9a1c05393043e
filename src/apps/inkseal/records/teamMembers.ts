import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { changeRole } from '#core/workspaces/people/changeRole.tsx'

export interface TeamMember {
  /** Of the membership, not the person. */
  id: string
  user_id: string
  role: string
  created_at: string
  display_name: string
  email: string
  avatar_url: string | null
  documents_sent: number
  documents_completed: number
}

const membersOf = (workspaceId: string | undefined) =>
  tableQuery<TeamMember[]>({
    key: ['inkseal-team-members', workspaceId ?? null],
    tables: ['workspace_members', 'profiles', 'inkseal_documents'],
    enabled: Boolean(workspaceId),
    read: async (signal) => {
      const [members, counts] = await Promise.all([
        supabase
          .from('workspace_members')
          .select(
            'id, user_id, role, created_at, profiles!workspace_members_profile_user_id_fkey (display_name, email, avatar_url)',
          )
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at')
          .abortSignal(signal),
        // The team is worth showing without its figures.
        callDatabase('inkseal_team_counts', { p_workspace_id: workspaceId ?? '' }).catch(() => []),
      ])
      return (dataOf(members) ?? []).map(({ profiles, ...member }) => {
        const own = counts.find(({ user_id }) => user_id === member.user_id)
        return {
          ...member,
          display_name: profiles?.display_name ?? 'Unknown',
          email: profiles?.email ?? '',
          avatar_url: profiles?.avatar_url ?? null,
          documents_sent: own?.documents_sent ?? 0,
          documents_completed: own?.documents_completed ?? 0,
        }
      })
    },
  })

async function onlyChanged(answer: PromiseLike<{ data: unknown[] | null; error: unknown }>) {
  const rows = dataOf((await answer) as never) as unknown[] | null
  if (!rows?.length) throw new BackendError('refused', 'Only an admin can change the team.')
}

const removeMember = (memberId: string) =>
  write<void>({
    run: () =>
      onlyChanged(supabase.from('workspace_members').delete().eq('id', memberId).select('id')),
    changes: ['workspace_members'],
    success: 'Member removed',
  })

/** Who works in a workspace, and how many agreements each has sent. */
export function useInksealTeamMembers(workspaceId: string | undefined) {
  const query = useQuery(membersOf(workspaceId))
  const { data: members = [], isLoading, error } = query
  return { members, isLoading, error, query, changeRole, removeMember }
}
