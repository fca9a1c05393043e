import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import { useDisabledPlugins } from '#core/apps/addIns.ts'
import { ownApp, type SuiteApp, suiteApps } from '#core/apps/suiteApps.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useWorkspace } from './WorkspaceProvider.tsx'

const guestApps = (workspaceId: string, isGuest: boolean) =>
  tableQuery({
    key: ['guest-apps', workspaceId],
    tables: [
      'workspace_members',
      'sharewick_companies',
      'ledgra_companies',
      'ledgra_members',
      'inquira_members',
    ],
    enabled: isGuest,
    read: () => callDatabase('my_guest_apps', { p_workspace_id: workspaceId }),
  })

/** Whether an administrator has switched an app off for everybody. What this page is made for, and their own console, stay. */
export function useSwitchedOff(): (id: string) => boolean {
  const disabled = useDisabledPlugins()
  return useCallback(
    (id) => disabled.includes(id) && id !== ownApp()?.id && id !== 'wardel',
    [disabled],
  )
}

/** The apps that hold something for the user: all that are on, or for a guest those that they were let into. */
export function useOpenApps(): readonly SuiteApp[] {
  const { currentWorkspace } = useWorkspace()
  const isGuest = currentWorkspace?.role === 'guest'
  const { data } = useQuery(guestApps(currentWorkspace?.id ?? '', isGuest))
  const isOff = useSwitchedOff()
  return useMemo(() => {
    const apps = suiteApps().filter(({ id }) => !isOff(id))
    if (!isGuest) return apps
    return apps.filter(({ id, opens }) => (data ? data.includes(id) : opens?.guest))
  }, [isGuest, data, isOff])
}
