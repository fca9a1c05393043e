import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'
import { reaches } from './workspaces.ts'

const hiringIn = (workspaceId: string, isAsked: boolean) =>
  tableQuery({
    key: ['may-hire', workspaceId],
    tables: ['crewden_roles', 'workspace_members'],
    enabled: isAsked,
    read: () => callDatabase('may_hire', { p_workspace_id: workspaceId }),
  })

/** Whether the user writes and sends offers and contracts: editors do, and those in HR who look after pay. */
export function useMayHire(): boolean {
  const { currentWorkspace } = useWorkspace()
  const isEditor = reaches(currentWorkspace?.role, 'editor')
  const isAsked = currentWorkspace !== undefined && !isEditor
  return useQuery(hiringIn(currentWorkspace?.id ?? '', isAsked)).data === true || isEditor
}
