import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'

const heldBack = (workspaceId: string, enabled: boolean) =>
  tableQuery({
    key: ['held-back', workspaceId],
    tables: ['workspace_members', 'sharewick_companies'],
    enabled,
    isKept: true,
    read: () => callDatabase('am_held_back', { p_workspace_id: workspaceId }),
  })

/**
 * Whether a company of the workspace keeps its agreements from the user. Tables under `app.hide_from_held_back` look empty
 * to them, so an app asks before it offers to begin; undefined until that is known.
 */
export function useHeldBack(workspaceId: string, isAsked: boolean): boolean | undefined {
  const { data, isError } = useQuery(heldBack(workspaceId, isAsked))
  return isError ? false : data
}
