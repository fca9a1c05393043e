import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

/** Whose recordings are in front, and what the reader may do with them. */
export function useGatheron() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  return {
    workspaceId: currentWorkspace?.id,
    userId: user?.id,
    canEdit: reaches(currentWorkspace?.role, 'editor'),
    isAdmin: reaches(currentWorkspace?.role, 'admin'),
  }
}
