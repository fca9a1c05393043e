import { useEffect, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { toBackendError } from '#core/data/errors.ts'
import { RouteLoader } from '#core/start/RouteLoader.tsx'
import { ProblemPage } from '#core/ui/ProblemPage.tsx'
import { useAcceptWorkspaceInvitation } from './invitations.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'

/** Uses up an invitation and opens the workspace it leads to. */
export function JoinWorkspace({ token, home }: { token: string; home: string }) {
  const accept = useAcceptWorkspaceInvitation()
  const { refreshWorkspaces, switchWorkspace } = useWorkspace()
  const navigate = useNavigate()
  const [problem, setProblem] = useState<string>()
  const started = useRef(false)

  useEffect(() => {
    if (started.current) return
    started.current = true
    const join = async () => {
      try {
        const { workspaceId } = await accept(token)
        await refreshWorkspaces()
        if (workspaceId) switchWorkspace(workspaceId)
        navigate(home, { replace: true })
      } catch (error) {
        const failure = toBackendError(error)
        failure.isShown = true
        setProblem(failure.message)
      }
    }
    void join()
  }, [accept, token, refreshWorkspaces, switchWorkspace, navigate, home])

  if (!problem) return <RouteLoader message="Joining the workspace" />
  return (
    <ProblemPage title="You could not join the workspace" message={problem} primaryAction={null} />
  )
}
