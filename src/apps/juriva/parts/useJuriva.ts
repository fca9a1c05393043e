import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { sampleScope } from '#core/live/sampleRows.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

const hasMatters = (workspaceId: string | undefined, canRead: boolean) =>
  tableQuery({
    key: ['juriva-has-matters', workspaceId ?? null],
    tables: ['juriva_matters'],
    enabled: Boolean(workspaceId) && canRead,
    read: async (signal) => {
      const rows = supabase
        .from('juriva_matters')
        .select('id')
        .eq('workspace_id', workspaceId ?? '')
      return (dataOf(await rows.limit(1).abortSignal(signal)) ?? []).length > 0
    },
  })

/** Whose practice is in front, and what the reader may do there. */
export function useJuriva() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const workspaceId = currentWorkspace?.id
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const { data } = useQuery(hasMatters(workspaceId, canEdit))
  return {
    workspaceId,
    /** The samples stand in for a practice that has no matter yet; undefined until that is known. */
    scopeId: data === undefined ? undefined : data ? workspaceId : sampleScope,
    isSample: data === false,
    userId: user?.id,
    canEdit,
    isAdmin: reaches(currentWorkspace?.role, 'admin'),
  }
}
