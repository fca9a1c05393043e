import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'

/** The workspace whose readers and campaigns are shown, and whether this person may change them. */
export function useMarketing() {
  const { currentWorkspace } = useWorkspace()
  return {
    workspaceId: currentWorkspace?.id,
    canEdit: reaches(currentWorkspace?.role, 'editor'),
    canManage: reaches(currentWorkspace?.role, 'admin'),
  }
}
