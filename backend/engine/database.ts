import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { MemoryFS, PGlite } from '@electric-sql/pglite'
import { DurableFs } from './durableFs.ts'
import {
  type Caller,
  type QueryResult,
  quoted,
  type StatementMode,
  type TextResult,
} from './engine.ts'
import { hostedBase } from './hostSchema.ts'
import { packFiles, SnapshotFs, unpackFiles } from './snapshot.ts'
import { StatementCache } from './statementCache.ts'

export interface DatabaseOptions {
  /** A folder that keeps the data; without one it lives in memory. */
  folder?: string
  /** A file with the contents that an empty database starts from. */
  snapshot?: string
}

/** PostgreSQL, one statement after the other in the order in which they were asked for. */
export interface Database {
  begin(caller?: Caller): Promise<void>
  query(sql: string, params?: unknown[]): Promise<QueryResult<unknown>>
  exec(sql: string): Promise<void>
  commit(): Promise<void>
  rollback(): Promise<void>
  /** A whole transaction of one statement. */
  statement(
    caller: Caller,
    sql: string,
    params: (string | null)[],
    mode?: StatementMode,
  ): Promise<TextResult>
  listen(channel: string): Promise<void>
  unlisten(channel: string): Promise<void>
  /** Clears away what changes left behind, one table at a time; true when there may be more. */
  tidy(): Promise<boolean>
  /** The whole contents, for a snapshot. */
  dump(): Promise<Uint8Array>
  close(): Promise<void>
}

const settings = [
  'random_page_cost=1.1',
  // Bounds what has to be read again after a crash.
  'max_wal_size=64MB',
  'wal_sync_method=fsync',
]
// Filling larger buffers takes most of the time of a start, and the system caches files anyway.
const onDisk = [...settings, 'shared_buffers=16MB']
const inMemory = [...settings, 'shared_buffers=8MB', 'wal_recycle=off', 'wal_init_zero=off']

function start(fs: MemoryFS | DurableFs): Promise<PGlite> {
  const isMemory = fs instanceof MemoryFS
  // "-F" would leave confirmed writes to the mercy of the next power cut.
  const params = PGlite.defaultStartParams.filter((param) => isMemory || param !== '-F')
  const own = (isMemory ? inMemory : onDisk).flatMap((setting) => ['-c', setting])
  return PGlite.create({ fs, startParams: [...params, ...own] })
}

async function create(): Promise<PGlite> {
  const pglite = await start(new MemoryFS())
  await pglite.exec(await hostedBase())
  return pglite
}

async function open({ folder, snapshot }: DatabaseOptions): Promise<PGlite> {
  const contents = snapshot ? await readFile(snapshot) : undefined
  if (!folder) return contents ? start(new SnapshotFs(contents)) : create()
  if (!existsSync(join(folder, 'PG_VERSION'))) {
    unpackFiles(contents ?? (await createdContents()), folder)
  }
  return start(new DurableFs(folder))
}

async function createdContents(): Promise<Uint8Array> {
  const pglite = await create()
  const contents = await packFiles(pglite)
  await pglite.close()
  return contents
}

export async function openDatabase(
  options: DatabaseOptions,
  onMessage: (channel: string, payload: string) => void,
): Promise<Database> {
  const pglite = await open(options)
  pglite.onNotification(onMessage)
  const statements = new StatementCache(pglite)

  let last: Promise<unknown> = Promise.resolve()
  const inOrder = <T>(work: () => Promise<T>): Promise<T> => {
    const result = last.then(work)
    last = result.catch(() => {})
    return result
  }
  const exec = (sql: string) =>
    inOrder(async () => {
      await pglite.exec(sql)
    })

  return {
    begin: (caller) =>
      inOrder(async () => {
        await statements.run(caller ? [begin, becoming(caller)] : [begin])
      }),
    query: (sql, params) =>
      inOrder(async () => {
        const { rows, affectedRows = 0 } = await pglite.query(sql, params)
        return { rows, affectedRows }
      }),
    exec,
    commit: () =>
      inOrder(async () => {
        const [result] = await pglite.exec('commit')
        // After an error that the work swallowed, nothing of it is kept, and that is no success.
        if (result?.command === 'ROLLBACK') {
          throw Object.assign(new Error('current transaction is aborted'), { code: '25P02' })
        }
      }),
    rollback: () => exec('rollback'),
    statement: (caller, sql, params, { readOnly, undo } = {}) =>
      inOrder(async () => {
        const steps = [becoming(caller, readOnly), { sql, params }]
        if (!undo) return statements.run(steps)
        try {
          return await statements.run([begin, ...steps])
        } finally {
          await pglite.exec('rollback')
        }
      }),
    listen: (channel) => exec(`listen ${quoted(channel)}`),
    unlisten: (channel) => exec(`unlisten ${quoted(channel)}`),
    tidy: () => inOrder(() => tidy(pglite)),
    dump: () => inOrder(() => packFiles(pglite)),
    close: () => inOrder(() => pglite.close()),
  }
}

const begin = { sql: 'begin', params: [] }

const becoming = ({ role, claims }: Caller, readOnly = false) => ({
  sql: `select set_config('request.jwt.claims', $1, true), set_config('role', $2, true),
    set_config('transaction_read_only', $3, true)`,
  params: [JSON.stringify({ ...claims, role }), role, readOnly ? 'on' : 'off'],
})

/** Does what a server's background processes do: without it, old row versions pile up for good. */
async function tidy(pglite: PGlite): Promise<boolean> {
  const { rows } = await pglite.query<{ task: string | null }>(`
    select coalesce(
      (select format('vacuum (analyze) %I.%I', schemaname, relname) from pg_stat_user_tables
        where n_dead_tup > 50 + n_live_tup / 5 or n_mod_since_analyze > 50 + n_live_tup / 10
        order by n_dead_tup desc limit 1),
      (select 'checkpoint' from pg_control_checkpoint() where pg_current_wal_insert_lsn() - redo_lsn > 1000000)
    ) as task`)
  const task = rows[0]?.task
  if (task) await pglite.exec(task)
  return Boolean(task)
}
