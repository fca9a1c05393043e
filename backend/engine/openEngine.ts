import { type Database, type DatabaseOptions, openDatabase, type Step } from './database.ts'
import type { Caller, Db, Engine } from './engine.ts'
import { openThreadedDatabase, type ThreadedDatabase } from './threadedDatabase.ts'

export interface EngineOptions extends DatabaseOptions {
  /** How long one statement of a caller may take, in milliseconds. */
  statementLimit?: number
}

/** The error that PostgreSQL gives a statement that took too long. */
const cancelled = () =>
  Object.assign(new Error('canceling statement due to statement timeout'), { code: '57014' })

/**
 * One transaction after the other. With a folder the database has a thread of its own: a statement
 * that passes its limit ends that thread, the data is opened again, and the work that waits goes on.
 * In memory there is nothing to open again, so there is no limit either.
 */
export async function openEngine(options: EngineOptions = {}): Promise<Engine> {
  const { folder, statementLimit = 8000 } = options
  const listeners = new Map<string, (payload: string) => void>()
  let database: Database = folder ? await openThread(options) : await openDatabase(options)
  let last: Promise<unknown> = Promise.resolve()

  async function reopen() {
    await (database as ThreadedDatabase).kill()
    database = await openThread(options)
    for (const [channel, onMessage] of listeners) await database.listen(channel, onMessage)
  }

  async function limited<T>(work: Promise<T>, limit: number | undefined): Promise<T> {
    if (!folder || !limit) return work
    let timer: NodeJS.Timeout | undefined
    const late = new Promise<never>((_, fail) => {
      timer = setTimeout(() => fail(cancelled()), limit)
    })
    work.catch(() => {})
    return Promise.race([work, late]).finally(() => clearTimeout(timer))
  }

  async function transaction<T>(
    caller: Caller | undefined,
    work: (db: Db) => Promise<T>,
  ): Promise<T> {
    const limit = caller && statementLimit
    // Sent along with the first statement, which saves a message.
    let opening: Step[] = [{ sql: 'begin' }, ...(caller ? [becoming(caller)] : [])]
    const send = async (step: Step) => {
      const steps = [...opening, step]
      opening = []
      return limited(database.run(steps), limit)
    }
    const db: Db = {
      async query<Row>(sql: string, params?: unknown[]) {
        const { rows, affectedRows } = await send({ sql, params })
        return { rows: rows as Row[], affectedRows }
      },
      async exec(sql) {
        if (opening.length > 0) await send({ sql: 'select' })
        await limited(database.exec(sql), limit)
      },
    }
    try {
      const result = await work(db)
      if (opening.length === 0) await limited(database.run([{ sql: 'commit' }]), limit)
      return result
    } catch (error) {
      if ((error as { code?: string }).code === '57014') await reopen()
      else if (opening.length === 0) await database.run([{ sql: 'rollback' }])
      throw error
    }
  }

  const inTurn = <T>(caller: Caller | undefined, work: (db: Db) => Promise<T>): Promise<T> => {
    const result = last.then(() => transaction(caller, work))
    last = result.catch(() => {})
    return result
  }

  return {
    as: inTurn,
    asOwner: (work) => inTurn(undefined, work),
    async listen(channel, onMessage) {
      listeners.set(channel, onMessage)
      const stop = await database.listen(channel, onMessage)
      return async () => {
        listeners.delete(channel)
        await stop()
      }
    },
    dump: () => database.dump(),
    async close() {
      await last
      await database.close()
    },
  }
}

/** Resolves when the data is open, so that opening it is no statement's delay. */
async function openThread(options: DatabaseOptions): Promise<ThreadedDatabase> {
  const database = openThreadedDatabase(options)
  await database.exec('select')
  return database
}

function becoming({ role, claims }: Caller): Step {
  return {
    sql: "select set_config('request.jwt.claims', $1, true), set_config('role', $2, true)",
    params: [JSON.stringify({ ...claims, role }), role],
  }
}
