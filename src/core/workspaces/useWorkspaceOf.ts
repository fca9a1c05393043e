import { useEffect } from 'react'
import { useWorkspace } from './WorkspaceProvider.tsx'

/**
 * Goes over to the workspace of what an address opens: a link in a mail may lead into another one than the
 * reader was in last, where they have other rights and colleagues. False until that is done.
 */
export function useWorkspaceOf(id: string | undefined): boolean {
  const { currentWorkspace, workspaces, loading, switchWorkspace } = useWorkspace()
  const isElsewhere = id !== currentWorkspace?.id && workspaces.some((own) => own.id === id)
  useEffect(() => {
    if (id && isElsewhere) switchWorkspace(id)
  }, [id, isElsewhere, switchWorkspace])
  return !loading && !isElsewhere
}
