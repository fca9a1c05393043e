import { PGlite, type Transaction } from '@electric-sql/pglite'
import type { Caller, Db, Engine } from './engine.ts'
import { hostedBase } from './hostedBase.ts'

export interface EngineOptions {
  /** A folder that keeps the data; without one it lives in memory. */
  folder?: string
}

export async function openEngine({ folder }: EngineOptions = {}): Promise<Engine> {
  const pglite = await PGlite.create(folder)
  const { rows } = await pglite.query("select from pg_roles where rolname = 'authenticated'")
  if (rows.length === 0) await pglite.exec(await hostedBase())

  const run = <T>(caller: Caller | undefined, work: (db: Db) => Promise<T>): Promise<T> =>
    pglite.transaction(async (tx) => {
      if (caller) {
        const claims = JSON.stringify({ ...caller.claims, role: caller.role })
        await tx.query(
          "select set_config('request.jwt.claims', $1, true), set_config('role', $2, true)",
          [claims, caller.role],
        )
      }
      return work(dbOf(tx))
    }) as Promise<T>

  return {
    as: run,
    asOwner: (work) => run(undefined, work),
    listen: (channel, onMessage) => pglite.listen(channel, onMessage),
    close: () => pglite.close(),
  }
}

function dbOf(tx: Transaction): Db {
  return {
    async query<Row>(sql: string, params?: unknown[]) {
      const result = await tx.query<Row>(sql, params)
      return { rows: result.rows, affectedRows: result.affectedRows ?? 0 }
    },
    async exec(sql) {
      await tx.exec(sql)
    },
  }
}
