import type { Database, DatabaseOptions } from './database.ts'
import type { Caller, Db, Engine } from './engine.ts'
import { openThreadedDatabase, type ThreadedDatabase } from './threadedDatabase.ts'

export interface EngineOptions extends DatabaseOptions {
  /** How long one statement of a caller may take, in milliseconds. */
  statementLimit?: number
  /** The same for the backend's own work, migrations included. */
  ownerLimit?: number
  /** How long a transaction may do nothing while others wait. */
  idleLimit?: number
}

const failure = (code: string, message: string) => Object.assign(new Error(message), { code })

/**
 * One transaction after the other. With a folder the database has a thread of its own: a statement
 * that passes its limit ends that thread, the data is opened again, and the work that waits goes on.
 * In memory there is nothing to open again, so statements have no limit either.
 */
export async function openEngine(options: EngineOptions = {}): Promise<Engine> {
  const { folder, snapshot } = options
  const { statementLimit = 8000, ownerLimit = 120_000, idleLimit = 10_000 } = options
  const listeners = new Map<string, Set<(payload: string) => void>>()
  const onMessage = (channel: string, payload: string) => {
    for (const listener of listeners.get(channel) ?? []) listener(payload)
  }

  let thread: ThreadedDatabase | undefined
  async function openThread(): Promise<Database> {
    const own = openThreadedDatabase({ folder, snapshot }, onMessage)
    thread = own
    try {
      // Answers when the data is open, so that opening it is no statement's delay.
      await own.exec('select')
      for (const channel of listeners.keys()) await own.listen(channel)
      return own
    } catch (error) {
      // The next one who asks tries again.
      await own.kill()
      throw error
    }
  }
  async function openHere(): Promise<Database> {
    // Loaded only here: with a folder, PostgreSQL has no business in this thread.
    const { openDatabase } = await import('./database.ts')
    return openDatabase({ snapshot }, onMessage)
  }
  let database = await (folder ? openThread() : openHere())

  let waiting = 0
  let last: Promise<unknown> = Promise.resolve()
  const inTurn = <T>(work: () => Promise<T>): Promise<T> => {
    waiting += 1
    const result = last.then(async () => {
      if (thread?.ended) database = await openThread()
      return work()
    })
    last = result.catch(() => {}).finally(() => (waiting -= 1))
    return result
  }

  /** Waits for a statement as long as it may take, then ends its thread. */
  async function limited<T>(statement: Promise<T>, limit: number): Promise<T> {
    if (!thread) return statement
    const { kill } = thread
    let isLate = false
    const timer = setTimeout(() => {
      isLate = true
      kill()
    }, limit)
    try {
      return await statement
    } catch (error) {
      throw isLate ? failure('57014', 'canceling statement due to statement timeout') : error
    } finally {
      clearTimeout(timer)
    }
  }

  async function transaction<T>(
    caller: Caller | undefined,
    work: (db: Db) => Promise<T>,
  ): Promise<T> {
    const limit = caller ? statementLimit : ownerLimit
    let begun: Promise<void> | undefined
    let over = false
    let running = 0
    let idle: NodeJS.Timeout | undefined
    const abandoned = Promise.withResolvers<never>()
    abandoned.promise.catch(() => {})

    const watch = () => {
      clearTimeout(idle)
      if (over || running > 0) return
      idle = setTimeout(() => {
        const reason = 'terminating transaction due to idle-in-transaction timeout'
        abandoned.reject(failure('25P03', reason))
      }, idleLimit)
    }
    const send = async <R>(ask: () => Promise<R>): Promise<R> => {
      if (over) throw failure('25P01', 'This transaction has ended.')
      running += 1
      watch()
      try {
        // Sent along with the first statement, which saves waiting for an answer.
        begun ??= database.begin(caller)
        const [, result] = await limited(Promise.all([begun, ask()]), limit)
        return result
      } finally {
        running -= 1
        watch()
      }
    }

    watch()
    try {
      const result = await Promise.race([
        work({
          query: <Row>(sql: string, params?: unknown[]) =>
            send(() => database.query(sql, params)) as Promise<{
              rows: Row[]
              affectedRows: number
            }>,
          exec: (sql) => send(() => database.exec(sql)),
        }),
        abandoned.promise,
      ])
      over = true
      if (begun) await limited(database.commit(), limit)
      return result
    } catch (error) {
      over = true
      if (begun && !thread?.ended) await database.rollback()
      throw error
    } finally {
      clearTimeout(idle)
    }
  }

  const tidying = folder ? setInterval(tidy, 30_000).unref() : undefined
  async function tidy() {
    while (waiting === 0 && (await inTurn(() => database.tidy()).catch(() => false)));
  }

  return {
    as: (caller, work) => inTurn(() => transaction(caller, work)),
    asOwner: (work) => inTurn(() => transaction(undefined, work)),
    statement: (caller, sql, params = [], mode = {}) =>
      inTurn(() => limited(database.statement(caller, sql, params, mode), statementLimit)),
    async listen(channel, listener) {
      const own = listeners.get(channel) ?? new Set()
      own.add(listener)
      if (own.size === 1) {
        listeners.set(channel, own)
        await inTurn(() => database.listen(channel))
      }
      return async () => {
        if (!own.delete(listener) || own.size > 0) return
        listeners.delete(channel)
        await inTurn(() => database.unlisten(channel))
      }
    },
    dump: () => inTurn(() => database.dump()),
    async close() {
      clearInterval(tidying)
      await inTurn(() => database.close())
    },
  }
}
