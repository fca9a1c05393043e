import { useAuth } from '#core/session/AuthProvider.tsx'
import { useMayHire } from '#core/workspaces/useMayHire.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

/** Whose contracts are in front, and what the reader may do with them. */
export function usePactora() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const canEdit = reaches(currentWorkspace?.role, 'editor')
  const mayHire = useMayHire()
  return {
    workspaceId: currentWorkspace?.id,
    userId: user?.id,
    canEdit,
    isAdmin: reaches(currentWorkspace?.role, 'admin'),
    /** Those in HR who look after pay write employment contracts, also where they edit nothing else. */
    mayChange: ({ is_personal }: { is_personal: boolean }) => canEdit || (is_personal && mayHire),
  }
}
