/*
 * Turns the colleagues of the workspace into agents and picks out those who can be given tickets.
 * All of it is derived in one memo from the same query, so the list, the set of ids and the lookup
 * fit together.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { colleaguesOf } from '#core/talk/useColleagues.ts'
import { reaches } from '#core/workspaces/workspaces.ts'
import { useHelpdesk } from './desk.ts'

export interface Agent {
  user_id: string
  display_name: string
  avatar_url: string | null
  role: string
}

/** The people of the workspace, and which of them can have tickets. */
export function useHelpdeskAgents() {
  const { workspaceId } = useHelpdesk()
  const { data, isLoading } = useQuery(colleaguesOf(workspaceId))
  return useMemo(() => {
    const agents = (data ?? []).map(
      ({ userId, name, avatarUrl, role }): Agent => ({
        user_id: userId,
        display_name: name || 'Agent',
        avatar_url: avatarUrl,
        role,
      }),
    )
    // Who is below editor stays in `agents` and in the lookup, so their names can still be shown.
    const answering = agents.filter(({ role }) => reaches(role, 'editor'))
    const byId = new Map(agents.map((agent) => [agent.user_id, agent]))
    return {
      agents,
      isLoading,
      answering,
      answeringIds: new Set(answering.map(({ user_id }) => user_id)),
      // Undefined for an unassigned ticket as well as for somebody who isn't among the colleagues.
      agentOf: (id: string | null) => (id ? byId.get(id) : undefined),
    }
  }, [data, isLoading])
}
