import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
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

export class FolderInUse extends Error {}

/**
 * Keeps a data folder for this process and gives how to let go of it. The lock is one of the
 * operating system's on a file, so it ends with the process, however that ends.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const lock = new DatabaseSync(join(folder, 'lock'))
  try {
    lock.exec('begin exclusive')
  } catch (cause) {
    lock.close()
    throw new FolderInUse(
      `Another backend is using ${folder}. Stop it first, or choose another folder with --data.`,
      { cause },
    )
  }
  return () => lock.close()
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
  const text = await readFile(whereaboutsFile(folder), 'utf8').catch(() => '{}')
  const { url, port, pid, anonKey, publicUrl } = readObject(JSON.parse(text || '{}'))
  if (!url) return undefined
  return {
    url: readText(url, ''),
    port: readNumber(port, 0),
    pid: readNumber(pid, 0),
    anonKey: readText(anonKey, ''),
    publicUrl: readText(publicUrl, readText(url, '')),
  }
}

export const writeWhereabouts = (folder: string, whereabouts: Whereabouts): Promise<void> =>
  writeFile(whereaboutsFile(folder), `${JSON.stringify(whereabouts, null, 2)}\n`, { mode: 0o600 })
