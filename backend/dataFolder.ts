import { readFile, rename, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { readNumber, readObject, readText } from '#lib/read.ts'

/** Where a person's data lives when nothing else is said; all desktop apps of the suite share it. */
export function defaultDataFolder(
  platform: NodeJS.Platform = process.platform,
  env: NodeJS.ProcessEnv = process.env,
): string {
  if (platform === 'win32') {
    return join(env.APPDATA ?? join(homedir(), 'AppData/Roaming'), 'Sharewick/backend')
  }
  if (platform === 'darwin') return join(homedir(), 'Library/Application Support/Sharewick/backend')
  return join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'sharewick/backend')
}

/** How the backend of a folder is reached: what other apps of the same person need to join it. */
export interface Whereabouts {
  url: string
  port: number
  pid: number
  anonKey: string
  publicUrl: string
}

const whereaboutsFile = (folder: string) => join(folder, 'backend.json')

export async function readWhereabouts(folder: string): Promise<Whereabouts | undefined> {
  const text = await readFile(whereaboutsFile(folder), 'utf8').catch(() => undefined)
  if (!text) return undefined
  const { url, port, pid, anonKey, publicUrl } = readObject(JSON.parse(text))
  return {
    url: readText(url, ''),
    port: readNumber(port, 0),
    pid: readNumber(pid, 0),
    anonKey: readText(anonKey, ''),
    publicUrl: readText(publicUrl, ''),
  }
}

export const writeWhereabouts = (folder: string, whereabouts: Whereabouts): Promise<void> =>
  writePrivately(whereaboutsFile(folder), `${JSON.stringify(whereabouts, null, 2)}\n`)

/** Writes a file for the owner's eyes only, whole or not at all. */
export async function writePrivately(file: string, text: string): Promise<void> {
  await writeFile(`${file}.new`, text, { mode: 0o600, flush: true })
  await rename(`${file}.new`, file)
}
