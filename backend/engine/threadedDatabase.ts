import { Worker } from 'node:worker_threads'
import type { Database, DatabaseOptions } from './database.ts'
import type { Reply, Request } from './databaseThread.ts'
import { failure } from './engine.ts'

export interface ThreadedDatabase extends Database {
  /** True once the thread has ended, for whatever reason. */
  readonly ended: boolean
  /** Stops whatever runs, at once. Confirmed writes are on disk. */
  kill(): Promise<void>
  /**
   * Waits for a statement until it takes too long, then ends the thread. Of its time, in milliseconds, the processor
   * worked on it for as long as `work` says: the rest went to other programs.
   */
  unless<T>(isTooLong: (time: number, work: number) => boolean, statement: Promise<T>): Promise<T>
}

/** The database in a thread of its own, where a long statement holds up nobody else. */
export function openThreadedDatabase(
  options: DatabaseOptions,
  onMessage: (channel: string, payload: string) => void,
): ThreadedDatabase {
  const worker = new Worker(new URL('./databaseThread.ts', import.meta.url), {
    workerData: options,
  })
  const asked = new Map<number, PromiseWithResolvers<unknown>>()
  let lastId = 0
  let ended = false

  const end = (error: Error) => {
    ended = true
    for (const { reject } of asked.values()) reject(error)
    asked.clear()
  }
  worker.on('error', end)
  worker.on('exit', () => end(new Error('The database has stopped.')))
  worker.on('message', (reply: Reply) => {
    if ('channel' in reply) return onMessage(reply.channel, reply.payload)
    const waiting = asked.get(reply.id)
    asked.delete(reply.id)
    if (!('error' in reply)) return waiting?.resolve(reply.result)
    const { error, isBroken } = reply
    if (isBroken) {
      ended = true
      void worker.terminate()
    }
    waiting?.reject(Object.assign(new Error(), error, { isBroken }))
  })

  const forward =
    <Name extends keyof Database>(ask: Name) =>
    (...args: Parameters<Database[Name]>): ReturnType<Database[Name]> => {
      const waiting = Promise.withResolvers<unknown>()
      lastId += 1
      if (ended) waiting.reject(new Error('The database has stopped.'))
      else {
        asked.set(lastId, waiting)
        worker.postMessage({ id: lastId, ask, args } satisfies Request)
      }
      return waiting.promise as ReturnType<Database[Name]>
    }
  const close = forward('close')
  const kill = async () => {
    await worker.terminate()
  }

  return {
    begin: forward('begin'),
    query: forward('query'),
    exec: forward('exec'),
    commit: forward('commit'),
    rollback: forward('rollback'),
    statement: forward('statement'),
    listen: forward('listen'),
    unlisten: forward('unlisten'),
    untidy: forward('untidy'),
    position: forward('position'),
    beginCopy: forward('beginCopy'),
    endCopy: forward('endCopy'),
    dump: forward('dump'),
    async close() {
      await close()
      await worker.terminate()
    },
    get ended() {
      return ended
    },
    kill,
    async unless(isTooLong, statement) {
      const began = performance.now()
      let isLate = false
      let isOver = false
      let before: number | undefined
      const look = async () => {
        const { user, system } = await worker.cpuUsage()
        const worked = (user + system) / 1000
        before ??= worked
        if (isOver || isLate || !isTooLong(performance.now() - began, worked - before)) return
        isLate = true
        await kill()
      }
      // It may have ended meanwhile.
      const timer = setInterval(() => void look().catch(() => {}), 50)
      try {
        return await statement
      } catch (error) {
        throw isLate ? failure('57014', 'canceling statement due to statement timeout') : error
      } finally {
        isOver = true
        clearInterval(timer)
      }
    },
  }
}
