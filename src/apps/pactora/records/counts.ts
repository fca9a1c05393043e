import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'

export interface SidebarCounts {
  pendingApprovals: number
  /** Of those, what waits for the reader. */
  mine: number
  overdueObligations: number
  expiringSoon: number
}

const none: SidebarCounts = {
  pendingApprovals: 0,
  mine: 0,
  overdueObligations: 0,
  expiringSoon: 0,
}
const tables = ['pactora_approvals', 'pactora_obligations', 'pactora_contracts'] as const

/** What waits in the app's places; nothing while that isn't known. */
export function useContractSidebarCounts(workspaceId: string | undefined) {
  useLiveRows(['pactora_contracts', 'pactora_obligations'], 'workspace_id', workspaceId)
  const { data, isLoading } = useQuery({
    ...tableQuery({
      key: ['pactora-sidebar-counts', workspaceId ?? null],
      tables: [...tables],
      enabled: Boolean(workspaceId),
      read: async () =>
        (await callDatabase('pactora_counts', {
          p_workspace_id: workspaceId ?? '',
        })) as unknown as SidebarCounts,
    }),
    // A day passes, and a colleague's approval is told to those alone whom it concerns.
    refetchInterval: 60_000,
  })
  return { counts: data ?? none, isLoading }
}
