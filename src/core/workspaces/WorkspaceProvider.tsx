import { useQuery } from '@tanstack/react-query'
import { createContext, type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { followAccess } from '#core/live/access.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { NotationProvider } from '#core/ui/NotationProvider.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import { guessNotation } from './notation.ts'
import {
  fetchUserWorkspaces,
  pickCurrentWorkspace,
  rememberWorkspace,
  type Workspace,
} from './workspaces.ts'

interface WorkspaceState {
  currentWorkspace: Workspace | undefined
  workspaces: Workspace[]
  loading: boolean
  /** Set when the list could not be read; an empty list then says nothing about the user. */
  error: Error | null
  createWorkspace: (name: string) => Promise<Workspace>
  switchWorkspace: (id: string) => void
  refreshWorkspaces: () => Promise<void>
}

const WorkspaceContext = createContext<WorkspaceState | undefined>(undefined)

export const useWorkspace = (): WorkspaceState =>
  useRequired(WorkspaceContext, 'useWorkspace must be used within a WorkspaceProvider')

const workspacesOf = (userId: string | undefined) =>
  tableQuery({
    key: ['workspaces', userId ?? null],
    // A workspace goes by the name of its first company.
    tables: ['workspaces', 'workspace_members', 'sharewick_companies', 'ledgra_companies'],
    enabled: Boolean(userId),
    isKept: true,
    read: () => fetchUserWorkspaces(userId ?? ''),
  })

async function readAhead(): Promise<void> {
  const { data } = await supabase.auth.getSession()
  if (data.session) await queryClient.prefetchQuery(workspacesOf(data.session.user.id))
}

const none: Workspace[] = []

export function WorkspaceProvider({ children }: { children: ReactNode }) {
  const { user } = useAuth()
  const userId = user?.id
  const { data: workspaces = none, isLoading, error } = useQuery(workspacesOf(userId))
  // Asked as soon as the session is known, and not once the page has drawn itself anew with it.
  useEffect(() => void readAhead().catch(() => {}), [])
  useEffect(() => (userId ? followAccess(userId) : undefined), [userId])
  // Chosen again whenever the list changes, so a workspace that the user has lost is never current.
  const [chosen, setChosen] = useState<string>()
  const currentWorkspace = useMemo(
    () => workspaces.find(({ id }) => id === chosen) ?? pickCurrentWorkspace(workspaces),
    [workspaces, chosen],
  )

  useEffect(() => guessNotation(currentWorkspace), [currentWorkspace])

  const switchWorkspace = useCallback((id: string) => {
    rememberWorkspace(id)
    setChosen(id)
    window.dispatchEvent(
      new CustomEvent('orvane-workspace-changed', { detail: { workspaceId: id } }),
    )
  }, [])

  const refreshWorkspaces = useCallback(async () => {
    const { queryKey } = workspacesOf(userId)
    // The first read may still be under way, and would answer without the workspace just joined.
    await queryClient.cancelQueries({ queryKey })
    await queryClient.invalidateQueries({ queryKey })
  }, [userId])

  const createWorkspace = useCallback(
    async (name: string) => {
      if (!userId) throw new Error('Sign in to create a workspace.')
      // The database makes the creator its owner.
      const row = dataOf(
        await supabase
          .from('workspaces')
          // Nobody chose the name: the first company brings its own. Its days begin as its founder's do.
          .insert({
            name,
            created_by: userId,
            is_named: false,
            timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
          })
          .select()
          .single(),
      )
      if (!row) throw new Error('Could not create a workspace.')
      const workspace: Workspace = { ...row, role: 'owner' }
      queryClient.setQueryData(workspacesOf(userId).queryKey, (list) => [
        ...(list ?? []),
        workspace,
      ])
      switchWorkspace(workspace.id)
      return workspace
    },
    [userId, switchWorkspace],
  )

  const value = useMemo(
    () => ({
      currentWorkspace,
      workspaces,
      loading: isLoading,
      error,
      createWorkspace,
      switchWorkspace,
      refreshWorkspaces,
    }),
    [
      currentWorkspace,
      workspaces,
      isLoading,
      error,
      createWorkspace,
      switchWorkspace,
      refreshWorkspaces,
    ],
  )
  return (
    <WorkspaceContext value={value}>
      <NotationProvider notation={currentWorkspace?.notation}>{children}</NotationProvider>
    </WorkspaceContext>
  )
}
