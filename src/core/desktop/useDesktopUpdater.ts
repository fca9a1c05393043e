import { useCallback, useEffect, useState } from 'react'
import type { UpdaterEvent, UpdaterStateName } from '#desktop/bridge.ts'
import { explainDownload } from '#desktop/explainDownload.ts'
import { desktopBridge } from './desktopBridge.ts'

interface UpdateProgress {
  supported: boolean
  state: UpdaterStateName
  /** The running version. */
  version: string
  /** The version that was found or downloaded. */
  newVersion?: string
  progressPercent?: number
  errorMessage?: string
}

export interface DesktopUpdaterState extends UpdateProgress {
  /** The page runs in a shell that updates itself. */
  available: boolean
  check: () => Promise<void>
  restartToUpdate: () => Promise<void>
}

const initial: UpdateProgress = { supported: false, state: 'idle', version: '' }

/** How far the shell is with its next version. */
export function useDesktopUpdater(): DesktopUpdaterState {
  const [progress, setProgress] = useState(initial)
  const updater = desktopBridge()?.updater

  useEffect(() => {
    if (!updater) return
    let isUsed = true
    updater.getState().then(
      ({ supported, state, version, newVersion, message }) => {
        if (!isUsed) return
        setProgress((before) => ({
          ...before,
          supported,
          state,
          version,
          newVersion: newVersion ?? before.newVersion,
          errorMessage: message,
        }))
      },
      // The events still tell what happens from now on.
      () => {},
    )
    const unsubscribe = updater.onEvent((event) => setProgress((before) => follow(before, event)))
    return () => {
      isUsed = false
      unsubscribe()
    }
  }, [updater])

  return {
    ...progress,
    available: updater !== undefined,
    check: useCallback(async () => void (await updater?.check()), [updater]),
    restartToUpdate: useCallback(async () => updater?.quitAndInstall(), [updater]),
  }
}

function follow(before: UpdateProgress, event: UpdaterEvent): UpdateProgress {
  switch (event.type) {
    case 'checking-for-update':
      return { ...before, state: 'checking', errorMessage: undefined }
    case 'update-available':
      return {
        ...before,
        state: 'available',
        newVersion: event.payload.version ?? before.newVersion,
      }
    case 'update-not-available':
      return { ...before, state: 'idle', progressPercent: undefined }
    case 'download-progress':
      return {
        ...before,
        state: 'downloading',
        progressPercent: event.payload.percent ?? before.progressPercent,
      }
    case 'update-downloaded':
      return {
        ...before,
        state: 'downloaded',
        progressPercent: 100,
        newVersion: event.payload.version ?? before.newVersion,
      }
    case 'error':
      return { ...before, state: 'error', errorMessage: event.payload.message || 'Update failed' }
    default:
      return before
  }
}

/** The state in one line. */
export function describeUpdateStatus(
  state: string,
  newVersion?: string | null,
  progressPercent?: number | null,
  errorMessage?: string | null,
): string {
  const update = newVersion ? `Update ${newVersion}` : 'Update'
  switch (state) {
    case 'checking':
      return 'Checking for updates…'
    case 'available':
      return `${update} found, preparing download…`
    case 'downloading':
      return `Downloading update${newVersion ? ` ${newVersion}` : ''} (${Math.round(progressPercent ?? 0)}%)`
    case 'downloaded':
      return `${update} ready — restart to install.`
    case 'error':
      return explainDownload(errorMessage || 'Update check failed.')
    default:
      return 'You are up to date.'
  }
}
