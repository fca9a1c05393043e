import { readFile } from 'node:fs/promises'
import { PGlite } from '@electric-sql/pglite'
import { hostedBase } from './hostedBase.ts'

export interface DatabaseOptions {
  /** A folder that keeps the data; without one it lives in memory. */
  folder?: string
  /** A file with the contents that an empty database starts from. */
  snapshot?: string
}

export interface Step {
  sql: string
  params?: unknown[]
}

export interface StepResult {
  rows: unknown[]
  affectedRows: number
}

/** PostgreSQL in this thread, one statement after the other. */
export interface Database {
  /** Runs the steps in order and gives the result of the last. */
  run(steps: Step[]): Promise<StepResult>
  exec(sql: string): Promise<void>
  listen(channel: string, onMessage: (payload: string) => void): Promise<() => Promise<void>>
  /** The whole contents, for a snapshot. */
  dump(): Promise<Uint8Array>
  close(): Promise<void>
}

export async function openDatabase({ folder, snapshot }: DatabaseOptions): Promise<Database> {
  const loadDataDir = snapshot ? new Blob([await readFile(snapshot)]) : undefined
  const pglite = await PGlite.create({ dataDir: folder, loadDataDir })
  const { rows } = await pglite.query("select from pg_roles where rolname = 'authenticated'")
  if (rows.length === 0) await pglite.exec(await hostedBase())

  return {
    async run(steps) {
      let result: StepResult = { rows: [], affectedRows: 0 }
      for (const { sql, params } of steps) {
        const { rows, affectedRows = 0 } = await pglite.query(sql, params)
        result = { rows, affectedRows }
      }
      return result
    },
    async exec(sql) {
      await pglite.exec(sql)
    },
    listen: (channel, onMessage) => pglite.listen(channel, onMessage),
    dump: async () => new Uint8Array(await (await pglite.dumpDataDir('none')).arrayBuffer()),
    close: () => pglite.close(),
  }
}
