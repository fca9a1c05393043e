import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { InstalledApp } from '#desktop/bridge.ts'
import { exePathFromDisplayIcon, installDirsFromRecord } from '#desktop/hub/shared/registry.ts'
import type { HubContext } from './context.ts'

export async function launchApp(hub: HubContext, appId: string): Promise<void> {
  const record = (await hub.installedApps.scanInstalled())[appId]
  if (!record) throw new Error(`"${appId}" is not installed`)

  if (hub.platform.os === 'darwin') {
    if (!record.installLocation || !existsSync(record.installLocation)) {
      throw new Error('Could not locate the installed app bundle')
    }
    const complaint = await hub.platform.openPath(record.installLocation)
    if (complaint) throw new Error(complaint)
    return
  }

  const { apps } = await hub.fetchCatalog().catch(() => ({ apps: [] }))
  const program = await findProgram(record, apps.find((app) => app.id === appId)?.productName)
  if (!program) throw new Error('Could not locate the app executable')
  await startProgram(program)
}

async function findProgram(
  record: InstalledApp,
  productName: string | undefined,
): Promise<string | undefined> {
  const folders = installDirsFromRecord(record)
  const named = productName ? folders.map((folder) => join(folder, `${productName}.exe`)) : []
  const shown = exePathFromDisplayIcon(record.displayIcon ?? '')
  const program = [...named, ...(shown ? [shown] : [])].find((path) => existsSync(path))
  if (program) return program

  for (const folder of folders) {
    const names = await readdir(folder).catch(() => [])
    const name = names.find((file) => /\.exe$/i.test(file) && !/^unins|uninstall/i.test(file))
    if (name) return join(folder, name)
  }
  return undefined
}

/** Starts a program that outlives the hub. */
function startProgram(path: string): Promise<void> {
  // The hub's own choice of product must not turn the started app into a second hub.
  const env = { ...process.env, ORVANE_DESKTOP_TARGET: undefined }
  const child = spawn(path, { detached: true, stdio: 'ignore', env })
  return new Promise((done, fail) => {
    child.once('error', fail).once('spawn', () => {
      child.unref()
      done()
    })
  })
}
