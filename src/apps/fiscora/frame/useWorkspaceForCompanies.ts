import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches, type Workspace } from '#core/workspaces/workspaces.ts'

/** Where the user can set up a company: the workspace in use, else the first that lets them. */
export function useWorkspaceForCompanies(): Workspace | undefined {
  const { currentWorkspace, workspaces } = useWorkspace()
  return [currentWorkspace, ...workspaces].find((each) => reaches(each?.role, 'editor'))
}
