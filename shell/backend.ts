import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { extname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as pause } from 'node:timers/promises'
import type { BackendAddress } from '#desktop/bridge.ts'
import { reachHolder } from './folderClaim.ts'

interface BackendOptions {
  /** The data folder. All products of the suite share one, and so one backend. */
  data: string
  port: number
  /** The built page, for links that are opened in a browser on this machine. */
  page: string
}

/** Where the backend lies and answers unless settings say otherwise. */
export function backendOptions(
  appData: string,
  root: string,
  env: Record<string, string | undefined> = process.env,
): BackendOptions {
  const folder = env.ORVANE_DESKTOP_USER_DATA_NAME?.trim() || 'Orvane'
  return {
    data: join(appData, folder, 'backend'),
    port: Number(env.SHAREWICK_PORT) || 21_470,
    page: join(root, 'dist'),
  }
}

/**
 * Joins the backend that already runs on the data folder, or starts it. When the process that runs it
 * ends, a remaining product takes over at the same address, so that its page goes on working.
 */
export async function openBackend(options: BackendOptions) {
  let host: ChildProcess | undefined
  let isClosed = false

  async function reachBackend(): Promise<BackendAddress> {
    for (;;) {
      const holder = await reachHolder(options.data)
      const greeting = holder && (await firstLine(holder))
      if (greeting) {
        holder.unref().once('close', takeOver)
        return JSON.parse(greeting)
      }
      host = await startHost(options)
    }
  }

  async function takeOver(): Promise<void> {
    await pause(200)
    if (!isClosed) await reachBackend().catch((error) => console.error(error.message))
  }

  return {
    address: await reachBackend(),
    /** Resolves when all data is safely stored. */
    async close(): Promise<void> {
      isClosed = true
      if (!host?.connected) return
      host.disconnect()
      await once(host, 'exit')
    },
  }
}

export type OpenBackend = Awaited<ReturnType<typeof openBackend>>

async function firstLine(input: NodeJS.ReadableStream): Promise<string | undefined> {
  const lines = createInterface(input)
  const [line] = await Promise.race([once(lines, 'line'), once(lines, 'close')])
  return line
}

/** Resolves when the backend answers, or when another process was faster. */
async function startHost(options: BackendOptions): Promise<ChildProcess> {
  const { data, port, page } = options
  const script = join(import.meta.dirname, `backendHost${extname(import.meta.filename)}`)
  const host = fork(script, [data, String(port), page])
  const ended = once(host, 'exit').then(([code]) => (code === 0 ? { ready: true } : {}))
  const [answer] = await Promise.race([once(host, 'message'), ended.then((end) => [end])])
  if (!answer.ready) throw new Error(explainFailure(answer, options))
  return host
}

function explainFailure(
  { code, message }: { code?: string; message?: string },
  { data, port }: BackendOptions,
): string {
  switch (code) {
    case 'EADDRINUSE':
      return `Port ${port} is taken by another program. End that program, or set SHAREWICK_PORT to a free port.`
    case 'EACCES':
    case 'EPERM':
    case 'EROFS':
      return `The data folder ${data} can't be written. Give your user the right to write there.`
    case 'ENOSPC':
      return `The disk that holds the data folder ${data} is full. Make room and start again.`
    default:
      return `The backend could not start: ${message ?? 'its process ended.'}`
  }
}
