import type { HubProgressEvent } from '#desktop/bridge.ts'
import { makerDomain } from '#desktop/origins.ts'
import { readObject, readText } from '#lib/read.ts'
import type { DesktopWindow, Platform } from '../platform/platform.ts'
import type { ResolvedTarget } from '../target.ts'
import { createCatalog, isMakerAddress } from './catalog.ts'
import type { HubContext } from './context.ts'
import { installApp } from './installApp.ts'
import { createInstalledApps } from './installedApps.ts'
import { createJobQueue } from './jobQueue.ts'
import { launchApp } from './launchApp.ts'
import { assertNotHubItself, uninstallApp } from './uninstallApp.ts'

interface Surroundings {
  platform: Pick<Platform, 'os' | 'handle' | 'openPath' | 'openOutside'>
  target: Pick<ResolvedTarget, 'id'>
  getMainWindow: () => Pick<DesktopWindow, 'send'> | undefined
  request?: typeof fetch
}

/** Installs, updates, removes and opens the maker's other apps. */
export function initHub({ platform, target, getMainWindow, request = fetch }: Surroundings): void {
  const emitProgress = (event: HubProgressEvent) => getMainWindow()?.send('hub:progress', event)
  const fetchCatalog = createCatalog(request)
  const installedApps = createInstalledApps(platform.os, fetchCatalog)
  const jobs = createJobQueue(emitProgress)
  const hub: HubContext = {
    platform,
    hubId: target.id,
    request,
    fetchCatalog,
    installedApps,
    emitProgress,
  }

  platform.handle('hub:catalog', (payload) => fetchCatalog(readForceRefresh(payload)))
  platform.handle('hub:installed', (payload) =>
    installedApps.scanInstalled(readForceRefresh(payload)),
  )
  platform.handle('hub:install', (payload) => {
    const appId = readAppId(payload)
    jobs.enqueue({ appId, run: (createSignal) => installApp(hub, appId, createSignal) })
    return { queued: true }
  })
  platform.handle('hub:uninstall', (payload) => {
    const appId = readAppId(payload)
    assertNotHubItself(hub, appId)
    jobs.enqueue({ appId, run: () => uninstallApp(hub, appId) })
    return { queued: true }
  })
  platform.handle('hub:cancel', (payload) => ({
    cancelled: jobs.cancel(readText(readObject(payload).appId, '')),
  }))
  platform.handle('hub:launch', async (payload) => {
    await launchApp(hub, readAppId(payload))
    return { launched: true }
  })
  platform.handle('hub:open-page', async (payload) => {
    const url = readText(readObject(payload).url, '')
    if (!URL.canParse(url)) throw new Error('Invalid URL')
    if (!isMakerAddress(url)) {
      throw new Error(`Only https://*.${makerDomain} pages can be opened`)
    }
    await platform.openOutside(url)
    return { opened: true }
  })
}

const readForceRefresh = (payload: unknown) => readObject(payload).forceRefresh === true

function readAppId(payload: unknown): string {
  const appId = readText(readObject(payload).appId, '')
  if (!/^[a-z0-9][a-z0-9-]*$/.test(appId)) throw new Error('Invalid app id')
  return appId
}
