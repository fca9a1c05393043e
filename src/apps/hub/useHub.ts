import { queryOptions, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { desktopBridge } from '#core/desktop/desktopBridge.ts'
import type { HubProgressEvent } from '#desktop/bridge.ts'
import { explainDownload } from '#desktop/explainDownload.ts'
import { downloadPageOrigin } from '#desktop/origins.ts'
import type { HubAction } from './appStatus.ts'

const catalogQuery = queryOptions({
  queryKey: ['hub-catalog'],
  async queryFn() {
    const { apps } = await hub()
      .catalog({ forceRefresh: true })
      .catch((error: Error) => {
        throw new Error(explainDownload(error.message), { cause: error })
      })
    // The hub keeps itself up to date and can't remove itself.
    return apps.filter(({ id }) => id !== 'hub')
  },
  retry: false,
})

const installedQuery = queryOptions({
  queryKey: ['hub-installed'],
  queryFn: () => hub().installed({ forceRefresh: true }),
  // People install and remove apps in other ways too.
  refetchOnWindowFocus: 'always',
  retry: false,
})

function hub() {
  const bridge = desktopBridge()
  if (!bridge) throw new Error('Orvane Hub works as a desktop app.')
  return bridge.hub
}

const steps: Record<HubAction, (appId: string) => Promise<unknown>> = {
  install: (appId) => hub().install(appId),
  update: (appId) => hub().install(appId),
  open: (appId) => hub().launch(appId),
  remove: (appId) => hub().uninstall(appId),
  cancel: (appId) => hub().cancel(appId),
  visit: (appId) => hub().openPage(`${downloadPageOrigin}/${appId}`),
}

/** What happened last with an app, and what the user had asked for. */
export interface AppActivity {
  asked?: HubAction
  event?: HubProgressEvent
}

/** The maker's apps, what this computer has of them, and what is going on. */
export function useHub() {
  const cache = useQueryClient()
  const catalog = useQuery(catalogQuery)
  const installed = useQuery(installedQuery)
  const [activities, setActivities] = useState<Record<string, AppActivity>>({})

  const note = (appId: string, news: AppActivity) =>
    setActivities((before) => ({ ...before, [appId]: { ...before[appId], ...news } }))

  useEffect(
    () =>
      desktopBridge()?.hub.onProgress((event) => {
        const { appId, phase } = event
        setActivities((before) => ({ ...before, [appId]: { ...before[appId], event } }))
        if (phase === 'done' || phase === 'uninstalled') cache.invalidateQueries(installedQuery)
      }),
    [cache],
  )

  async function act(appId: string, action: HubAction): Promise<void> {
    // What goes on is still true while it is being cancelled.
    if (action !== 'cancel') note(appId, { asked: action, event: undefined })
    try {
      await steps[action](appId)
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error)
      note(appId, { event: { appId, phase: 'error', message } })
    }
  }

  const refresh = () => Promise.all([catalog.refetch(), installed.refetch()])
  return {
    // Without knowing what is installed, every app would offer to be installed for a moment.
    catalog: {
      data: installed.data && catalog.data,
      error: catalog.error ?? installed.error,
      refetch: refresh,
    },
    installed: installed.data ?? {},
    activities,
    refresh,
    act,
  }
}
