import type { UpdaterEvent, UpdaterState } from '#desktop/bridge.ts'
import { isObject } from '#lib/read.ts'
import type { DesktopWindow, Platform } from './platform/platform.ts'
import type { ResolvedTarget } from './target.ts'

export const CHECK_DELAY_MS = 15_000
export const CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000

interface Surroundings {
  platform: Pick<Platform, 'os' | 'packaged' | 'version' | 'handle' | 'updates' | 'restart'>
  target: Pick<ResolvedTarget, 'release'>
  getMainWindow: () => Pick<DesktopWindow, 'send'> | undefined
  saveWindowState: () => void
}

/**
 * Keeps an installed build current, and tells the page how far it is. A run from sources is told from outside when they
 * have been built anew.
 */
export function initAutoUpdater({
  platform,
  target,
  getMainWindow,
  saveWindowState,
}: Surroundings): { offerNewBuild: () => void } {
  const { env } = process
  const channel = env.ORVANE_UPDATE_CHANNEL || target.release.defaultChannel
  const folder = { win32: 'win', darwin: 'mac' }[platform.os as string] ?? 'linux'
  const feed = `${target.release.updateBaseUrl}/${channel}/${folder}`
  const supported = platform.packaged && env.ORVANE_DISABLE_UPDATES !== '1'

  let state: UpdaterState['state'] = 'idle'
  let message: string | undefined
  let newVersion: string | undefined

  platform.handle('updater:get-state', (): UpdaterState => {
    const { version } = platform
    return { supported, version, channel, feed, state, message, newVersion }
  })
  const tell = (event: UpdaterEvent) => getMainWindow()?.send('updater:event', event)
  const offerNewBuild = () => {
    state = 'downloaded'
    tell({ type: 'update-downloaded', payload: {} })
  }
  if (!supported) {
    platform.handle('updater:check', () => ({ status: 'unsupported' }))
    platform.handle('updater:quit-and-install', () => {
      if (state !== 'downloaded') return
      saveWindowState()
      platform.restart()
    })
    return { offerNewBuild }
  }

  const updates = platform.updates()
  // What goes wrong arrives as the component's "error" notification.
  const check = () => void updates.check().catch(() => {})

  updates.start(feed, {
    'checking-for-update'() {
      state = 'checking'
      message = undefined
      tell({ type: 'checking-for-update', payload: {} })
    },
    'update-available'({ version, releaseNotes }) {
      state = 'available'
      const payload = { version, releaseNotes: releaseNotesToString(releaseNotes) }
      tell({ type: 'update-available', payload })
    },
    'update-not-available'() {
      state = 'idle'
      tell({ type: 'update-not-available', payload: {} })
    },
    'download-progress'({ percent, bytesPerSecond, transferred, total }) {
      state = 'downloading'
      const payload = { percent, bytesPerSecond, transferred, total }
      tell({ type: 'download-progress', payload })
    },
    'update-downloaded'({ version, releaseNotes }) {
      state = 'downloaded'
      newVersion = version
      const payload = { version, releaseNotes: releaseNotesToString(releaseNotes) }
      tell({ type: 'update-downloaded', payload })
    },
    error(error) {
      state = 'error'
      message = error.message || 'Update check failed'
      tell({ type: 'error', payload: { message } })
    },
  })

  platform.handle('updater:check', () => {
    check()
    return { status: 'checking' }
  })
  platform.handle('updater:quit-and-install', () => {
    saveWindowState()
    updates.quitAndInstall({ silent: false, startAgain: true })
  })
  setTimeout(check, CHECK_DELAY_MS).unref()
  setInterval(check, CHECK_INTERVAL_MS).unref()
  return { offerNewBuild }
}

/** Notes come as one text, or as a list with a text or a note for each version. */
export function releaseNotesToString(notes: unknown): string | undefined {
  if (typeof notes === 'string') return notes
  if (!Array.isArray(notes)) return undefined
  return notes
    .map((entry) => (isObject(entry) ? entry.note : entry))
    .filter((text) => typeof text === 'string' && text !== '')
    .join('\n')
}
