import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type SuiteApp, suiteApps } from '#core/apps/suiteApps.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'

const guestApps = (workspaceId: string, isGuest: boolean) =>
  tableQuery({
    key: ['guest-apps', workspaceId],
    tables: ['workspace_members', 'sharewick_companies', 'ledgra_companies', 'ledgra_members'],
    enabled: isGuest,
    read: () => callDatabase('my_guest_apps', { p_workspace_id: workspaceId }),
  })

/** The apps that hold something for the user: all of them, or for a guest those that they were let into. */
export function useOpenApps(): readonly SuiteApp[] {
  const { currentWorkspace } = useWorkspace()
  const isGuest = currentWorkspace?.role === 'guest'
  const { data } = useQuery(guestApps(currentWorkspace?.id ?? '', isGuest))
  return useMemo(() => {
    if (!isGuest) return suiteApps()
    return suiteApps().filter(({ id, opens }) => (data ? data.includes(id) : opens?.guest))
  }, [isGuest, data])
}
