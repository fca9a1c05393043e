import { Worker } from 'node:worker_threads'
import type { Database, DatabaseOptions, StepResult } from './database.ts'
import type { Reply, Request } from './databaseThread.ts'

type Asked = { done: (result: never) => void; failed: (error: Error) => void }
type WithoutId<T> = T extends unknown ? Omit<T, 'id'> : never

export interface ThreadedDatabase extends Database {
  /** Stops whatever runs, at once. Confirmed writes are on disk. */
  kill(): Promise<void>
}

/** The database in a thread of its own, where a long statement holds up nobody else. */
export function openThreadedDatabase(options: DatabaseOptions): ThreadedDatabase {
  const worker = new Worker(new URL('./databaseThread.ts', import.meta.url), {
    workerData: options,
  })
  const asked = new Map<number, Asked>()
  const listeners = new Map<string, (payload: string) => void>()
  let lastId = 0

  const failAll = (error: Error) => {
    for (const { failed } of asked.values()) failed(error)
    asked.clear()
  }
  worker.on('error', failAll)
  worker.on('exit', () => failAll(new Error('The database has stopped.')))
  worker.on('message', (reply: Reply) => {
    if ('channel' in reply) {
      listeners.get(reply.channel)?.(reply.payload)
      return
    }
    const waiting = asked.get(reply.id)
    asked.delete(reply.id)
    if ('error' in reply) waiting?.failed(Object.assign(new Error(), reply.error))
    else waiting?.done(reply.result as never)
  })

  const ask = <T>(request: WithoutId<Request>): Promise<T> =>
    new Promise((done, failed) => {
      lastId += 1
      asked.set(lastId, { done, failed })
      worker.postMessage({ ...request, id: lastId })
    })

  return {
    run: (steps) => ask<StepResult>({ do: 'run', steps }),
    exec: (sql) => ask({ do: 'exec', sql }),
    async listen(channel, onMessage) {
      listeners.set(channel, onMessage)
      await ask({ do: 'listen', channel })
      return async () => {
        listeners.delete(channel)
        await ask({ do: 'unlisten', channel })
      }
    },
    dump: () => ask({ do: 'dump' }),
    async close() {
      await ask({ do: 'close' })
      await worker.terminate()
    },
    async kill() {
      await worker.terminate()
    },
  }
}
