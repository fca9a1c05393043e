import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { InstalledApp } from '#desktop/bridge.ts'
import type { HubCatalogApp } from '#desktop/hub/shared/catalog.ts'
import {
  matchEntryToApp,
  parseRegUninstallOutput,
  type RegistryUninstallEntry,
} from '#desktop/hub/shared/registry.ts'
import type { FetchCatalog } from './catalog.ts'

export const INSTALLED_CACHE_MS = 10_000

/** The installed apps of the catalog, by app id. */
export type InstalledMap = Record<string, InstalledApp>

export function createInstalledApps(os: NodeJS.Platform, fetchCatalog: FetchCatalog) {
  let cached: { installed: InstalledMap; time: number } | undefined
  let running: Promise<InstalledMap> | undefined
  /** The last catalog that could be read: without a connection, what is installed is still there. */
  let apps: readonly HubCatalogApp[] = []

  async function runInstalledScan(): Promise<InstalledMap> {
    apps = await fetchCatalog().then(
      (catalog) => catalog.apps,
      () => apps,
    )
    const installed =
      os === 'win32'
        ? await scanInstalledWindows(apps)
        : os === 'darwin'
          ? await scanInstalledMac(apps)
          : {}
    cached = { installed, time: Date.now() }
    return installed
  }

  return {
    /** Callers that come while a scan runs share its result. */
    async scanInstalled(forceRefresh = false): Promise<InstalledMap> {
      if (!forceRefresh && cached && Date.now() - cached.time < INSTALLED_CACHE_MS) {
        return cached.installed
      }
      running ??= runInstalledScan().finally(() => {
        running = undefined
      })
      return running
    },
  }
}

async function scanInstalledWindows(apps: readonly HubCatalogApp[]): Promise<InstalledMap> {
  const installed: InstalledMap = {}
  for (const entry of await scanRegistryEntries()) {
    const app = matchEntryToApp(entry, apps)
    // The user's own installation comes first in the list and wins over the machine's.
    if (!app || installed[app.id]) continue
    const { uninstallString, quietUninstallString, installLocation, displayIcon } = entry
    installed[app.id] = {
      version: entry.displayVersion ?? null,
      uninstallString,
      quietUninstallString,
      installLocation,
      displayIcon,
    }
  }
  return installed
}

async function scanRegistryEntries(): Promise<RegistryUninstallEntry[]> {
  const lists = await Promise.all([
    queryRegistryTree('HKCU'),
    queryRegistryTree('HKLM'),
    queryRegistryTree('HKLM', ['/reg:32']),
  ])
  return lists.flat()
}

async function queryRegistryTree(
  root: string,
  extraArgs: readonly string[] = [],
): Promise<RegistryUninstallEntry[]> {
  // By its full path: a "reg.exe" that lies in the current folder must not be run instead.
  const reg = join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', 'reg.exe')
  const key = `${root}\\Software\\Microsoft\\Windows\\CurrentVersion\\Uninstall`
  const child = spawn(reg, ['query', key, '/s', ...extraArgs], {
    stdio: ['ignore', 'pipe', 'ignore'],
    windowsHide: true,
  })
  const exitCode = new Promise((done) => child.once('close', done).once('error', done))
  const output = await text(child.stdout).catch(() => '')
  return (await exitCode) === 0 ? parseRegUninstallOutput(output) : []
}

async function scanInstalledMac(apps: readonly HubCatalogApp[]): Promise<InstalledMap> {
  const installed: InstalledMap = {}
  for (const app of apps) {
    const bundle = join('/Applications', `${app.productName}.app`)
    const plist = join(bundle, 'Contents', 'Info.plist')
    if (!existsSync(plist)) continue
    const content = await readFile(plist, 'utf8').catch(() => '')
    installed[app.id] = { version: versionInPlist(content), installLocation: bundle }
  }
  return installed
}

export function versionInPlist(plist: string): string | null {
  const version = /<key>CFBundleShortVersionString<\/key>\s*<string>([^<]*)<\/string>/.exec(plist)
  return version?.[1] ?? null
}
