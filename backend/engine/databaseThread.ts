import { parentPort, workerData } from 'node:worker_threads'
import { type Database, openDatabase } from './database.ts'

/** What the engine asks of the thread that holds its database. */
export interface Request {
  id: number
  ask: keyof Database
  args: unknown[]
}

export type Reply =
  | { id: number; result: unknown }
  | { id: number; error: Record<string, unknown>; isBroken: boolean }
  | { channel: string; payload: string }

if (parentPort) {
  const port = parentPort
  const reply = (message: Reply) => port.postMessage(message)
  let opening: Promise<Database> | undefined

  port.on('message', async ({ id, ask, args }: Request) => {
    try {
      // Only now: the data may have been on their way here while this thread was starting.
      opening ??= openDatabase(workerData, (channel, payload) => reply({ channel, payload }))
      const database = await opening
      const answer = database[ask] as (...args: unknown[]) => Promise<unknown>
      reply({ id, result: await answer(...args) })
    } catch (error) {
      // An error crosses the threads as a plain object, or its code and detail would be lost.
      const { message, code, detail, hint, constraint } = error as Record<string, unknown>
      reply({ id, error: { message, code, detail, hint, constraint }, isBroken: isBroken(error) })
    }
  })
}

/** After such an error PostgreSQL's memory can't be trusted, as when a function calls itself for ever. */
const isBroken = (error: unknown) =>
  error instanceof WebAssembly.RuntimeError ||
  error instanceof RangeError ||
  ['PANIC', 'FATAL'].includes((error as { severity: string }).severity)
