import type { HubProgressEvent, InstalledApp } from '#desktop/bridge.ts'
import { type HubCatalogApp, isAvailable, publishedVersion } from '#desktop/hub/shared/catalog.ts'
import {
  selectMacInstaller,
  selectWindowsInstaller,
} from '#desktop/hub/shared/installerSelection.ts'
import { isNewerVersion } from '#desktop/hub/shared/version.ts'
import { formatFileSize } from '#lib/fileSize.ts'

export type HubAction = 'install' | 'update' | 'open' | 'remove' | 'cancel' | 'visit'

export interface AppStatus {
  /** Where the app stands, in words. */
  text: string
  tone: 'plain' | 'good' | 'news'
  /** The one step that makes sense now. */
  action?: HubAction
  /** Further steps, behind the row's menu. */
  more: HubAction[]
  /** From 0 to 100; null while nobody knows how long it takes. */
  progress?: number | null
}

/** What a row says and offers, from what is published, what is installed and what goes on. */
export function appStatus(
  app: HubCatalogApp,
  installed: InstalledApp | undefined,
  event: HubProgressEvent | undefined,
  platform: string,
): AppStatus {
  const running = event && jobStatus(event)
  if (running) return running

  const newest = publishedVersion(app) ?? ''
  const size = installerSize(app, platform)
  const offer = size ? `${newest} · ${formatFileSize(size)}` : newest
  if (!installed) {
    if (!isAvailable(app)) return { text: 'Not available yet', tone: 'plain', more: [] }
    // Elsewhere the hub can't install; the download page says what to do.
    const action = platform === 'win32' || platform === 'darwin' ? 'install' : 'visit'
    return { text: `Version ${offer}`, tone: 'plain', action, more: [] }
  }
  const remove: HubAction[] = platform === 'win32' ? ['remove'] : []
  if (isAvailable(app) && isNewerVersion(newest, installed.version)) {
    const text = `Update from ${installed.version} to ${offer}`
    return { text, tone: 'news', action: 'update', more: ['open', ...remove] }
  }
  const text = installed.version ? `Version ${installed.version}` : 'Installed'
  return { text, tone: 'good', action: 'open', more: remove }
}

function jobStatus({
  phase,
  percent,
  transferred,
  total,
}: HubProgressEvent): AppStatus | undefined {
  const busy = (text: string, rest: Partial<AppStatus> = {}): AppStatus => ({
    text,
    tone: 'plain',
    more: [],
    progress: null,
    ...rest,
  })
  switch (phase) {
    case 'queued':
      return busy('Waits for its turn', { action: 'cancel', progress: undefined })
    case 'downloading':
      return busy(
        total
          ? `Downloading, ${formatFileSize(transferred ?? 0)} of ${formatFileSize(total)}`
          : 'Downloading',
        { action: 'cancel', progress: total ? (percent ?? 0) : null },
      )
    case 'verifying':
      return busy('Checking the download')
    case 'installing':
      return busy('Installing')
    case 'uninstalling':
      return busy('Removing')
    default:
      return undefined
  }
}

/** The page doesn't know the processor; installers for all of them are about as large. */
function installerSize(app: HubCatalogApp, platform: string): number | undefined {
  if (platform === 'win32') return selectWindowsInstaller(app, 'arm64')?.size
  if (platform === 'darwin') return selectMacInstaller(app, 'arm64')?.size
  return undefined
}
