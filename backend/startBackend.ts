import type { Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { serve } from '@hono/node-server'
import type { Hono } from 'hono'
import { WebSocketServer } from 'ws'
import { projectKey } from './callers.ts'
import type { BackendContext } from './context.ts'
import {
  defaultDataFolder,
  FolderInUse,
  lockFolder,
  readWhereabouts,
  writeWhereabouts,
} from './dataFolder.ts'
import { startDueWork } from './due/startDueWork.ts'
import { migrate } from './engine/migrate.ts'
import { findMigratedSnapshot } from './engine/migratedSnapshot.ts'
import { openEngine } from './engine/openEngine.ts'
import { functionEnv } from './functions/functionEnv.ts'
import { functionsFolder } from './functions/loadFunction.ts'
import { openFunctions } from './functions/openFunctions.ts'
import { deliverMail } from './mail/deliverMail.ts'
import { pageRoutes } from './pageRoutes.ts'
import { readSettings, type Settings } from './settings.ts'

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
  /** Settings that come before those of the data folder. */
  env?: Settings
  log?: BackendContext['log']
  onMailKept?: BackendContext['onMailKept']
}

export interface RunningBackend {
  url: string
  anonKey: string
  /** Only known to whoever started it. */
  serviceKey?: string
  close: () => Promise<void>
}

const usualPort = 47_820

/** Starts the backend; fails with `FolderInUse` when another process has the data folder. */
export async function startBackend(options: BackendOptions = {}): Promise<RunningBackend> {
  const folder = folderOf(options)
  // What has been opened, to be closed in the opposite order.
  const open: (() => unknown)[] = []
  const close = async () => {
    for (const end of open.splice(0).reverse()) await end()
  }

  try {
    if (folder) open.push(await lockFolder(folder))
    const settings = await readSettings(folder, options.env ?? process.env)
    const before = folder ? await readWhereabouts(folder) : undefined

    // Requests that come early wait until everything is there.
    const app = Promise.withResolvers<Hono>()
    app.promise.catch(() => {})
    const { port, stop } = await listen(
      async (request, bindings) => (await app.promise).fetch(request, bindings),
      options,
      before?.port ?? usualPort,
    )
    open.push(stop)
    const local = `http://127.0.0.1:${port}`

    // The build has made the database already, but with the migrations of this project alone.
    const snapshot = options.migrations ? undefined : await findMigratedSnapshot()
    const [engine, { createBackend }] = await Promise.all([
      openEngine({ folder: folder && join(folder, 'database'), snapshot }),
      // Read while the database opens, since both take their time.
      import('./backend.ts'),
    ])
    open.push(() => engine.close())
    await migrate(engine, options.migrations ?? join(import.meta.dirname, '../supabase/migrations'))

    const context: BackendContext = {
      engine,
      url: (settings.BACKEND_URL || local).replace(/\/$/, ''),
      secret: settings.SECRET,
      anonKey: await projectKey('anon', settings.SECRET),
      serviceKey: await projectKey('service_role', settings.SECRET),
      folder,
      env: (name) => settings[name],
      log: options.log ?? ((message, detail) => console.error(message, detail ?? '')),
      onMailKept: options.onMailKept,
    }
    const functions = openFunctions({
      folder: options.functions ?? functionsFolder,
      env: { ...settings, SECRET: undefined, ...functionEnv(context) },
      sendMail: (mail) => deliverMail(mail, context),
    })
    open.push(() => functions.close())
    context.runFunction = functions.run

    const backend = createBackend(context)
    const { url, anonKey, serviceKey } = context
    if (options.page) {
      const publicUrl = settings.PAGE_URL || url
      backend.route('/', pageRoutes(options.page, { url, anonKey, publicUrl }))
    }
    app.resolve(backend)
    open.push(await startDueWork(context, functions.run))
    if (folder) await writeWhereabouts(folder, { url: local, port, pid: process.pid, anonKey })
    return { url, anonKey, serviceKey, close }
  } catch (error) {
    await close()
    throw error
  }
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
  return answer?.ok ? { url: known.url, anonKey: known.anonKey, close: async () => {} } : undefined
}

const folderOf = ({ data = defaultDataFolder() }: BackendOptions): string | undefined =>
  data === 'memory' ? undefined : resolve(data)

type Handler = Parameters<typeof serve>[0]['fetch']

async function listen(handler: Handler, { port, host }: BackendOptions, usual: number) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: 3_000_000 })
  const attempt = (wanted: number) =>
    new Promise<Server>((done, fail) => {
      const server = serve(
        {
          fetch: handler,
          port: wanted,
          hostname: host ?? '127.0.0.1',
          websocket: { server: sockets },
        },
        () => done(server),
      ) as Server
      server.once('error', fail)
    })
  const isTaken = (error: NodeJS.ErrnoException) => error.code === 'EADDRINUSE'
  const server = await attempt(port ?? usual).catch((error) => {
    if (!isTaken(error)) throw error
    if (port === undefined) return attempt(0)
    throw new Error(`Port ${port} is taken. Choose another with --port.`, { cause: error })
  })
  return {
    port: (server.address() as AddressInfo).port,
    stop: () =>
      new Promise((closed) => {
        server.close(closed)
        server.closeAllConnections()
        // The server no longer counts these among its own, but would wait for them.
        for (const socket of sockets.clients) socket.terminate()
      }),
  }
}
