import { useQuery } from '@tanstack/react-query'
import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { requireValid } from '#lib/fieldIssues.ts'
import { validateProjectMember } from '#lib/projects/validateProject.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { colleaguesOf } from '../security/members.ts'

export type ProjectMember = Row<'ledgra_project_members'> & {
  display_name: string | null
  email: string | null
}

const none: ProjectMember[] = []
const changes = ['ledgra_project_members'] as const

export const membersOf = (projectId: string | null) =>
  tableQuery<ProjectMember[]>({
    key: ['fiscora-project-members', projectId],
    tables: ['ledgra_project_members', 'profiles'],
    enabled: projectId !== null,
    read: async (signal) => {
      const rows =
        dataOf(
          await supabase
            .from('ledgra_project_members')
            .select()
            .eq('project_id', projectId!)
            .order('created_at')
            .abortSignal(signal),
        ) ?? []
      // Without their names people are still members.
      const profiles = await inParts(
        rows.map(({ user_id }) => user_id),
        (some) =>
          supabase
            .from('profiles')
            .select('user_id, display_name, email')
            .in('user_id', some)
            .abortSignal(signal),
      ).catch(() => [])
      return rows.map((row) => {
        const profile = profiles.find(({ user_id }) => user_id === row.user_id)
        return {
          ...row,
          display_name: profile?.display_name ?? null,
          email: profile?.email ?? null,
        }
      })
    },
  })

const addMember = (member: NewRow<'ledgra_project_members'>) =>
  write({
    run: async () => {
      requireValid(validateProjectMember(member))
      dataOf(await supabase.from('ledgra_project_members').insert(member))
    },
    changes,
    success: 'Member added',
  })

const updateMember = ({ id, ...patch }: { id: string } & RowChange<'ledgra_project_members'>) =>
  write({
    run: async () => {
      if ('hourly_rate' in patch || 'role' in patch) {
        requireValid(validateProjectMember({ project_id: 'kept', user_id: 'kept', ...patch }))
      }
      const rows = dataOf(
        await supabase.from('ledgra_project_members').update(patch).eq('id', id).select('id'),
      )
      if (!rows?.length) throw new BackendError('refused', "You can't change this member.")
    },
    changes,
  })

const removeMember = (id: string) =>
  write({
    run: async () => {
      const rows = dataOf(
        await supabase.from('ledgra_project_members').delete().eq('id', id).select('id'),
      )
      if (!rows?.length) throw new BackendError('refused', "You can't remove this member.")
    },
    changes,
    success: 'Member removed',
  })

export function useProjectMembers(projectId: string | null) {
  const query = useQuery(membersOf(projectId))
  return {
    query,
    members: query.data ?? none,
    isLoading: query.isLoading,
    addMember,
    updateMember,
    removeMember,
  }
}

/** Everyone in the company's workspace: those who can be made members. */
export function useCompanyWorkspaceMembers() {
  const company = useActiveCompany()
  return useQuery(colleaguesOf(company?.workspace_id)).data ?? []
}
