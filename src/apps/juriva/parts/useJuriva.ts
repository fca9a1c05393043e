import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { sampleScope } from '#core/live/sampleRows.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

const hasBegun = (workspaceId: string | undefined, canRead: boolean) =>
  tableQuery({
    key: ['juriva-has-begun', workspaceId ?? null],
    tables: ['juriva_matters'],
    enabled: Boolean(workspaceId) && canRead,
    read: () => callDatabase('juriva_has_begun', { p_workspace_id: workspaceId ?? '' }),
  })

/** Whose practice is in front, and what the reader may do there. */
export function useJuriva() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const workspaceId = currentWorkspace?.id
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const { data } = useQuery(hasBegun(workspaceId, canEdit))
  return {
    workspaceId,
    /** The samples stand in for a practice that never had a matter; undefined until that is known. */
    scopeId: data === undefined ? undefined : data ? workspaceId : sampleScope,
    isSample: data === false,
    userId: user?.id,
    canEdit,
    isAdmin: reaches(currentWorkspace?.role, 'admin'),
  }
}
