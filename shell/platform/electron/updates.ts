import type { AppUpdater } from 'electron-updater'
import type { UpdateComponent } from '../platform.ts'

export function updateComponent(updater: AppUpdater): UpdateComponent {
  return {
    start(url, notifications) {
      updater.autoDownload = true
      updater.autoInstallOnAppQuit = true
      updater.allowDowngrade = false
      updater.setFeedURL({ provider: 'generic', url })
      for (const [name, listener] of Object.entries(notifications)) {
        updater.on(name as keyof typeof notifications, listener)
      }
    },
    // The download's own failure arrives as an "error" notification like any other.
    async check() {
      const result = await updater.checkForUpdates()
      result?.downloadPromise?.catch(() => {})
    },
    quitAndInstall: ({ silent, startAgain }) => updater.quitAndInstall(silent, startAgain),
  }
}
