import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { parseCommandLine } from '#desktop/hub/shared/registry.ts'
import { type HubContext, pollInstalledState, waitForExit } from './context.ts'

export function assertNotHubItself(hub: HubContext, appId: string): void {
  if (appId === hub.hubId) throw new Error('Orvane Hub cannot uninstall itself')
}

export async function uninstallApp(hub: HubContext, appId: string): Promise<void> {
  assertNotHubItself(hub, appId)
  if (hub.platform.os !== 'win32') throw new Error('Uninstall is only supported on Windows')
  const record = (await hub.installedApps.scanInstalled(true))[appId]
  if (!record) throw new Error(`"${appId}" is not installed`)

  const quiet = record.quietUninstallString
  const command = parseCommandLine(quiet || record.uninstallString || '')
  if (!command || !existsSync(command.executable)) {
    throw new Error('Could not locate the uninstaller executable')
  }
  const args = quiet ? command.args : [...command.args, ...silentFlags(command.executable)]

  hub.emitProgress({ appId, phase: 'uninstalling' })
  const exitCode = await waitForExit(
    spawn(command.executable, args, { stdio: 'ignore', windowsHide: true }),
  )
  if (exitCode !== 0) throw new Error(`Uninstaller exited with code ${exitCode}`)
  if (!(await pollInstalledState(hub, (installed) => !installed[appId]))) {
    throw new Error('Uninstaller finished but the app is still registered')
  }
  hub.emitProgress({ appId, phase: 'uninstalled' })
}

/** Inno Setup names its uninstallers "unins000.exe" and has flags of its own. */
const silentFlags = (executable: string) =>
  /(?:^|[\\/])unins\d+\.exe$/i.test(executable) ? ['/VERYSILENT', '/NORESTART'] : ['/S']
