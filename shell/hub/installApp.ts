import { spawn } from 'node:child_process'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import {
  defaultChannelOf,
  type HubCatalogApp,
  type HubInstaller,
  isAvailable,
  publishedVersion,
} from '#desktop/hub/shared/catalog.ts'
import {
  selectMacInstaller,
  selectWindowsInstaller,
} from '#desktop/hub/shared/installerSelection.ts'
import { isNewerVersion } from '#desktop/hub/shared/version.ts'
import { releaseOrigin } from '#desktop/origins.ts'
import { type HubContext, pollInstalledState, waitForExit } from './context.ts'
import { assertMakerAddress, downloadWithProgress } from './downloadWithProgress.ts'

type CreateSignal = () => AbortSignal

export async function installApp(
  hub: HubContext,
  appId: string,
  createSignal: CreateSignal,
): Promise<void> {
  const { os } = hub.platform
  if (os !== 'win32' && os !== 'darwin') {
    throw new Error('Installs are only supported on Windows and macOS')
  }
  const { apps } = await hub.fetchCatalog()
  const app = apps.find((candidate) => candidate.id === appId)
  if (!app) throw new Error(`Unknown app "${appId}"`)
  if (!isAvailable(app)) throw new Error(`${app.productName} is not available yet`)
  await (os === 'win32' ? installAppWindows : installAppMac)(hub, app, createSignal)
}

async function installAppWindows(
  hub: HubContext,
  app: HubCatalogApp,
  createSignal: CreateSignal,
): Promise<void> {
  const { id: appId, productName } = app
  const installer = selectWindowsInstaller(app, process.arch, defaultChannelOf(app))
  if (!installer) throw new Error(`No Windows installer published for ${productName}`)
  const file = await downloadInstaller(hub, appId, installer, createSignal)
  if (!file) return

  hub.emitProgress({ appId, phase: 'installing' })
  const flags =
    app.installerType === 'inno' ? ['/VERYSILENT', '/NORESTART', '/MERGETASKS=!runcode'] : ['/S']
  const exitCode = await waitForExit(
    spawn(file, flags, { stdio: 'ignore', windowsHide: true }),
  ).finally(() => rm(file, { force: true }))
  if (exitCode !== 0) throw new Error(`Installer exited with code ${exitCode}`)

  const isInstalled = await pollInstalledState(hub, (installed) => {
    const record = installed[appId]
    return record !== undefined && !isNewerVersion(publishedVersion(app), record.version)
  })
  if (!isInstalled) {
    throw new Error(`${productName} installer finished but the app was not detected`)
  }
  hub.emitProgress({ appId, phase: 'done' })
}

async function installAppMac(
  hub: HubContext,
  app: HubCatalogApp,
  createSignal: CreateSignal,
): Promise<void> {
  const { id: appId, productName } = app
  const installer = selectMacInstaller(app, process.arch)
  if (!installer) throw new Error(`No macOS download published for ${productName}`)
  const file = await downloadInstaller(hub, appId, installer, createSignal)
  if (!file) return

  hub.emitProgress({ appId, phase: 'installing' })
  const complaint = await hub.platform.openPath(file)
  if (complaint) throw new Error(complaint)
  const message = 'Drag the app into Applications to finish installing.'
  hub.emitProgress({ appId, phase: 'done', message })
}

/** The path of the checked installer, or nothing when the user cancelled the download. */
async function downloadInstaller(
  { request, emitProgress }: HubContext,
  appId: string,
  { url: address, sha512, size }: HubInstaller,
  createSignal: CreateSignal,
): Promise<string | undefined> {
  const url = new URL(address, releaseOrigin)
  assertMakerAddress(url.href)
  const destination = join(tmpdir(), 'orvane-hub', basename(url.pathname))
  const signal = createSignal()
  emitProgress({ appId, phase: 'downloading', percent: 0, transferred: 0, total: size })
  try {
    const source = { url: url.href, sha512, size }
    await downloadWithProgress({ appId, ...source, destination, signal, request, emitProgress })
    return destination
  } catch (error) {
    await rm(destination, { force: true })
    if (!signal.aborted) throw error
    emitProgress({ appId, phase: 'cancelled' })
    return undefined
  }
}
