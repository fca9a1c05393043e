/*
 * Tells components which workspace is in front, who the user is and what their role allows. The
 * role is queried for each workspace, and the answers about rights are derived from it on each
 * render.
 */
import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

/**
 * The order is the ranking, lowest first, because roles are compared by their place here.
 */
export const teamRoles = ['reviewer', 'manager', 'admin'] as const
export type TeamRole = (typeof teamRoles)[number]

const meIn = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['examora-me', workspaceId ?? null],
    tables: ['examora_team_members', 'workspace_members'],
    enabled: Boolean(workspaceId),
    read: async () =>
      (await callDatabase('examora_me', { p_workspace_id: workspaceId ?? '' })) as {
        role: TeamRole | null
        hires: boolean
      },
  })

/** Whose assessments are in front, and what the reader may do there. */
export function useExamora() {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const { data: me } = useQuery(meIn(currentWorkspace?.id))
  // A manager has place 1, so "reviewer" (0) is reached and "admin" (2) is not. Without a role the
  // answer is false; while loading it is undefined, which canManage and isAdmin turn into false.
  const reaches = (least: TeamRole) =>
    me && (me.role ? teamRoles.indexOf(me.role) >= teamRoles.indexOf(least) : false)
  return {
    workspaceId: currentWorkspace?.id ?? '',
    workspaceName: currentWorkspace?.name ?? '',
    userId: user?.id,
    /** Undefined until it is known. */
    reaches,
    canManage: reaches('manager') === true,
    isAdmin: reaches('admin') === true,
    /** Takes people in at Crewden. */
    hires: me?.hires === true,
  }
}
