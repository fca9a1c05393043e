import { LogOut, RotateCw } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { DesktopWindowBar } from '#core/desktop/DesktopWindowBar.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { productName } from '#core/start/product.tsx'
import { RouteLoader } from '#core/start/RouteLoader.tsx'
import { ProblemPage } from '#core/ui/ProblemPage.tsx'
import { useWorkspace } from './WorkspaceProvider.tsx'

/** Lets signed-in users with a workspace through, and makes the first workspace of those without one. */
export function WorkspaceGate({ children }: { children: ReactNode }) {
  const { user, loading: authLoading, signOut } = useAuth()
  const { currentWorkspace, workspaces, loading, error, createWorkspace, refreshWorkspaces } =
    useWorkspace()
  const location = useLocation()
  const [creating, setCreating] = useState(false)
  const [setupError, setSetupError] = useState<string>()

  // A list that could not be read says nothing about the user, so nothing is created then.
  const hasNone = Boolean(user) && !authLoading && !loading && !error && workspaces.length === 0
  useEffect(() => {
    if (!hasNone || creating || setupError !== undefined) return
    setCreating(true)
    createWorkspace(`${productName()} Workspace`)
      .catch((cause: unknown) => {
        console.error('Could not create Sharewick workspace', cause)
        setSetupError((cause instanceof Error && cause.message) || 'Could not create a workspace.')
      })
      .finally(() => setCreating(false))
  }, [hasNone, creating, setupError, createWorkspace])

  if (authLoading) return <RouteLoader message="Checking your secure session" />
  if (!user) {
    const here = location.pathname + location.search + location.hash
    return <Navigate replace to={`/auth?redirect=${encodeURIComponent(here || '/sharewick')}`} />
  }
  const problem = setupError ?? error?.message
  if (problem !== undefined && !currentWorkspace) {
    return (
      <ProblemPage
        windowControls={<DesktopWindowBar />}
        title="Workspace setup did not finish"
        message={`${productName()} could not prepare a workspace for this account. Retry after checking the connection, or sign out and use a different account.`}
        detail={problem}
        primaryAction={{
          label: 'Retry setup',
          icon: <RotateCw />,
          onClick: async () => {
            setSetupError(undefined)
            await refreshWorkspaces()
          },
        }}
        secondaryAction={{
          label: 'Sign out',
          icon: <LogOut />,
          onClick: async () => {
            await signOut()
            window.location.assign('/auth')
          },
        }}
      />
    )
  }
  if (loading || creating || !currentWorkspace) {
    return <RouteLoader message={`Preparing your ${productName()} workspace`} />
  }
  return children
}
