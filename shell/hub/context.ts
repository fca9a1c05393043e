import type { ChildProcess } from 'node:child_process'
import { setTimeout as pause } from 'node:timers/promises'
import type { HubProgressEvent } from '#desktop/bridge.ts'
import type { Platform } from '../platform/platform.ts'
import type { FetchCatalog } from './catalog.ts'
import type { createInstalledApps, InstalledMap } from './installedApps.ts'

/** What every operation of the hub works with. */
export interface HubContext {
  platform: Pick<Platform, 'os' | 'openPath'>
  /** The hub's own target id. */
  hubId: string
  request: typeof fetch
  fetchCatalog: FetchCatalog
  installedApps: ReturnType<typeof createInstalledApps>
  emitProgress: (event: HubProgressEvent) => void
}

const INSTALL_POLL_INTERVAL_MS = 2000
const INSTALL_POLL_TIMEOUT_MS = 3 * 60_000

/** Installers may go on in the background after they have ended; false when nothing came of it. */
export async function pollInstalledState(
  { installedApps }: HubContext,
  isReached: (installed: InstalledMap) => boolean,
): Promise<boolean> {
  const end = Date.now() + INSTALL_POLL_TIMEOUT_MS
  while (Date.now() < end) {
    if (isReached(await installedApps.scanInstalled(true))) return true
    await pause(INSTALL_POLL_INTERVAL_MS)
  }
  return false
}

/** The exit code of a program, -1 when it was ended from outside. */
export function waitForExit(child: ChildProcess): Promise<number> {
  return new Promise((done, fail) => {
    child.once('exit', (code) => done(code ?? -1)).once('error', fail)
  })
}
