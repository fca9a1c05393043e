/** Reading what Windows keeps about installed programs. */
import type { InstalledApp } from '../../bridge.ts'
import type { HubCatalogApp } from './catalog.ts'

export interface RegistryUninstallEntry {
  keyPath: string
  displayName?: string
  displayVersion?: string
  uninstallString?: string
  quietUninstallString?: string
  installLocation?: string
  displayIcon?: string
  publisher?: string
}

const valueFields: Record<string, Exclude<keyof RegistryUninstallEntry, 'keyPath'>> = {
  displayname: 'displayName',
  displayversion: 'displayVersion',
  uninstallstring: 'uninstallString',
  quietuninstallstring: 'quietUninstallString',
  installlocation: 'installLocation',
  displayicon: 'displayIcon',
  publisher: 'publisher',
}

const VALUE_LINE = /^\s{2,}(\S+)\s{2,}REG_[A-Z_]+\s{2,}(.*)$/

/** The programs in the text that a recursive query of the uninstall list prints. */
export function parseRegUninstallOutput(output: string): RegistryUninstallEntry[] {
  const entries: RegistryUninstallEntry[] = []
  for (const line of output.split(/\r?\n/)) {
    if (line.startsWith('HKEY_')) {
      entries.push({ keyPath: line.trim() })
      continue
    }
    const [, name = '', value = ''] = VALUE_LINE.exec(line) ?? []
    const field = valueFields[name.toLowerCase()]
    const entry = entries.at(-1)
    if (field && entry) entry[field] = value.trim()
  }
  return entries.filter((entry) => entry.displayName)
}

/** The first app that a registry entry belongs to; entries often carry the version in their name. */
export function matchEntryToApp<App extends Pick<HubCatalogApp, 'productName' | 'registryNames'>>(
  entry: RegistryUninstallEntry,
  apps: readonly App[],
): App | undefined {
  const displayName = entry.displayName?.replace(/\s+\((?:user|system)\)$/i, '')
  if (!displayName) return undefined
  return apps.find((app) =>
    [app.productName, ...(app.registryNames ?? [])].some(
      (name) =>
        displayName === name ||
        (displayName.startsWith(`${name} `) && /^v?\d/.test(displayName.slice(name.length + 1))),
    ),
  )
}

export interface Command {
  executable: string
  args: string[]
}

/** Splits a registered command, so that it can be run without a command shell. */
export function parseCommandLine(command: string): Command | undefined {
  const text = command.trim()
  const [, quoted, bare = ''] = /^(?:"([^"]*)"|([^" ][^ ]*))/.exec(text) ?? []
  const executable = quoted ?? bare
  if (!executable) return undefined
  const rest = text.slice(quoted === undefined ? bare.length : quoted.length + 2)
  const args = [...rest.matchAll(/"([^"]*)"|(\S+)/g)].map(([, inner, word]) => inner ?? word ?? '')
  return { executable, args }
}

const withoutIconIndex = (reference: string) => reference.replace(/,-?\d+$/, '')

const withoutQuotes = (text: string) => text.trim().replace(/^"/, '').replace(/"$/, '')

/** The program that an icon reference such as `"C:\App\App.exe",0` names. */
export function exePathFromDisplayIcon(displayIcon: string): string | undefined {
  const path = withoutQuotes(withoutIconIndex(displayIcon))
  return /\.exe$/i.test(path) ? path : undefined
}

export function parentDir(filePath: string): string | undefined {
  const path = withoutQuotes(filePath)
  const separator = Math.max(path.lastIndexOf('\\'), path.lastIndexOf('/'))
  return separator > 0 ? path.slice(0, separator) : undefined
}

/** Where the app may be installed, the most reliable hint first. */
export function installDirsFromRecord(record: InstalledApp): string[] {
  const folderOfCommand = (command?: string) =>
    parentDir(parseCommandLine(command ?? '')?.executable ?? '')
  const candidates = [
    record.installLocation,
    parentDir(withoutIconIndex(record.displayIcon ?? '')),
    folderOfCommand(record.quietUninstallString),
    folderOfCommand(record.uninstallString),
  ]
  const folders = candidates.map((folder) => (folder ?? '').trim().replace(/[\\/]+$/, ''))
  return [...new Set(folders.filter((folder) => folder !== ''))]
}
