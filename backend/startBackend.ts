import { mkdir, rm, writeFile } from 'node:fs/promises'
import { enableCompileCache } from 'node:module'
import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { BackendContext } from './context.ts'
import { defaultDataFolder, readWhereabouts } from './dataFolder.ts'
import { failure, isDiskFull } from './engine/engine.ts'
import { FolderInUse, holdFolder } from './engine/holdFolder.ts'
import { migrate } from './engine/migrate.ts'
import { findMigratedSnapshot } from './engine/migratedSnapshot.ts'
import { openEngine } from './engine/openEngine.ts'
import { noteOpen, refuseMoved } from './folderNotes.ts'
import type { Settings } from './settings.ts'

export interface BackendOptions {
  /** A folder that keeps everything, or "memory"; without one, the person's own data folder. */
  data?: string
  /** Without one, the port of the last time if it is free, else any. */
  port?: number
  /** The network address to listen on; this machine only unless told otherwise. */
  host?: string
  migrations?: string
  functions?: string
  /** The built page, to be served too. */
  page?: string
  /** Which product of the suite the page is. */
  target?: string
  /** Settings that come before those of the data folder. */
  env?: Settings
  log?: BackendContext['log']
  onMailKept?: BackendContext['onMailKept']
}

export interface RunningBackend {
  url: string
  anonKey: string
  /** Where links for people outside lead. */
  publicUrl: string
  /** Only known to whoever started it. */
  serviceKey?: string
  close: () => Promise<void>
}

/** Starts the backend; fails with `FolderInUse` when another process has the data folder. */
export async function startBackend(options: BackendOptions = {}): Promise<RunningBackend> {
  const folder = folderOf(options)
  // What has been opened, to be closed in the opposite order.
  const open: (() => unknown)[] = []
  const close = async () => {
    for (const end of open.splice(0).reverse()) await end()
  }
  try {
    if (folder) {
      await mkdir(folder, { recursive: true, mode: 0o700 })
      open.push(holdFolder(join(folder, 'database')))
      await refuseMoved(folder)
      open.push(await noteOpen(folder))
      keepCompiledCode(join(folder, 'compiled'))
    }
    // Opening the data takes longest and has a thread of its own, so the rest is loaded meanwhile.
    const [engine, { serveBackend }] = await Promise.all([
      openEngine({
        folder: folder && join(folder, 'database'),
        // The build has made the database already, but with the migrations of this project alone.
        snapshot: options.migrations ? undefined : await findMigratedSnapshot(),
      }).catch(async (error) => {
        throw (folder && (await whatKeepsFromWriting(folder))) || error
      }),
      import('./serveBackend.ts'),
    ])
    open.push(() => engine.close())
    await migrate(engine, options.migrations ?? join(import.meta.dirname, '../supabase/migrations'))
    return { ...(await serveBackend({ engine, folder, options, open })), close }
  } catch (error) {
    await close()
    if (!isDiskFull(error)) throw error
    throw failure('ENOSPC', 'The disk of this backend is full. Make room on it, and start again.')
  }
}

/** A later start, and each thread, finds the code compiled: half a second less until all is ready. */
function keepCompiledCode(folder: string): void {
  enableCompileCache(folder)
  process.env.NODE_COMPILE_CACHE ??= folder
}

/** The database only says that it can't start. A full disk or a folder without rights has its own error. */
async function whatKeepsFromWriting(folder: string): Promise<Error | undefined> {
  const file = join(folder, 'trial')
  // As much as the database needs for its next log file.
  const reason = await writeFile(file, Buffer.alloc(2 ** 24)).catch((error: Error) => error)
  await rm(file, { force: true }).catch(() => {})
  return reason || undefined
}

/** Starts the backend, or joins the one that already runs on the same data folder. */
export async function startOrJoinBackend(options: BackendOptions = {}): Promise<RunningBackend> {
  for (const end = Date.now() + 20_000; ; await pause(200)) {
    try {
      return await startBackend(options)
    } catch (error) {
      if (!(error instanceof FolderInUse)) throw error
      const running = await findBackend(folderOf(options))
      if (running) return running
      if (Date.now() > end) throw error
    }
  }
}

async function findBackend(folder: string | undefined): Promise<RunningBackend | undefined> {
  const known = folder ? await readWhereabouts(folder) : undefined
  if (!known) return undefined
  // Only the backend of this folder takes this key; another program may have the port by now.
  const answer = await fetch(`${known.url}/auth/v1/settings`, {
    headers: { apikey: known.anonKey },
    signal: AbortSignal.timeout(5000),
  }).catch(() => undefined)
  const { url, anonKey, publicUrl } = known
  return answer?.ok ? { url, anonKey, publicUrl, close: async () => {} } : undefined
}

const folderOf = ({ data = defaultDataFolder() }: BackendOptions): string | undefined =>
  data === 'memory' ? undefined : resolve(data)
