import { useEffect, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { showFirst } from '#core/apps/addIns.ts'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { toBackendError } from '#core/data/errors.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { RouteLoader } from '#core/start/RouteLoader.tsx'
import { ProblemPage } from '#core/ui/ProblemPage.tsx'
import { useAcceptWorkspaceInvitation } from './invitations.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'

/** Uses up an invitation and opens what it was for: an app, and a company in it. */
export function JoinWorkspace({ token, home }: { token: string; home: string }) {
  const accept = useAcceptWorkspaceInvitation()
  const { refreshWorkspaces, switchWorkspace } = useWorkspace()
  const userId = useAuth().user?.id
  const navigate = useNavigate()
  const [problem, setProblem] = useState<string>()
  const started = useRef(false)

  useEffect(() => {
    if (started.current) return
    started.current = true
    const join = async () => {
      try {
        const { workspaceId, app, companyId } = await accept(token)
        await refreshWorkspaces()
        if (workspaceId) switchWorkspace(workspaceId)
        if (app && userId) await showFirst(userId, app).catch(() => {})
        const route = suiteApps().find(({ id }) => id === app)?.route
        const company = route && companyId ? `?company=${companyId}` : ''
        navigate((route ?? home) + company, { replace: true })
      } catch (error) {
        const failure = toBackendError(error)
        failure.isShown = true
        setProblem(failure.message)
      }
    }
    void join()
  }, [accept, token, refreshWorkspaces, switchWorkspace, navigate, home, userId])

  if (!problem) return <RouteLoader message="Joining the workspace" />
  return (
    <ProblemPage title="You could not join the workspace" message={problem} primaryAction={null} />
  )
}
