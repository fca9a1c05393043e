import type postgres from 'postgres'
import type { Engine } from '../../backend/engine/engine.ts'
import { quoted } from '../../backend/engine/engine.ts'
import { counted } from '../../src/lib/text.ts'

type Target = postgres.Sql
/** Rows are written the same way on both sides, so that their digests can be compared. */
const sameWriting = `set local timezone = 'UTC'; set local datestyle = 'ISO'; set local extra_float_digits = 1`
/** A project ends statements after two minutes, which is little for a table of millions. */
const noLimit = 'set local statement_timeout = 0'

interface Table {
  name: string
  columns: string[]
}

/**
 * The tables of all apps. A column that the database works out itself is left to it. What is due comes last: the
 * project's timer may run already, and would do it with half of the records.
 */
const tables = `
  select format('%I.%I', n.nspname, c.relname) as name,
    (select json_agg(attname order by attnum) from pg_attribute
      where attrelid = c.oid and attnum > 0 and not attisdropped and attgenerated = '') as columns
  from pg_class c join pg_namespace n on n.oid = c.relnamespace
  where c.relkind = 'r' and n.nspname in ('app', 'public') order by c.relname = 'due_work', 1`

const digest = ({ name, columns }: Table) => `
  select count(*)::int as count, coalesce(md5(string_agg(line, '' order by line)), '') as digest
  from (select md5(row(${columns.map(quoted).join(', ')})::text) as line from ${name}) rows`
interface Digest {
  count: number
  digest: string
}

const someRows = (table: string) => `
  select json_agg(line)::text as rows, max(place)::text as last from (
    select t.ctid as place, to_json(t) as line from ${table} t where ctid > $1::tid order by ctid limit $2) page`
/** In characters. Some rows hold a whole document or the backup of a company. */
const goodPage = 4_000_000

/**
 * Copies the rows of all tables, each table whole or not at all. One that holds the same already is passed over,
 * so that a move which was broken off goes on where it stopped.
 */
export async function moveRows(
  source: Engine,
  target: Target,
  tell: (line: string) => void,
): Promise<void> {
  await moveSequences(source, target)
  const all = await source.asOwner(async (db) => (await db.query<Table>(tables)).rows)
  for (const table of all) {
    const count = await moveTable(source, target, table)
    if (count > 0) tell(`${table.name}: ${counted(count, 'row')}`)
  }
}

/** Numbers that the database gives by itself go on where they were, or new rows would get those of old ones. */
async function moveSequences(source: Engine, target: Target): Promise<void> {
  const { rows } = await source.asOwner((db) =>
    db.query<{ name: string; last: string }>(`
      select format('%I.%I', schemaname, sequencename) as name, last_value::text as last from pg_sequences
      where schemaname in ('app', 'public') and last_value is not null`),
  )
  for (const { name, last } of rows) await target.unsafe('select setval($1, $2)', [name, last])
}

/** How many rows had to be written. */
async function moveTable(source: Engine, target: Target, table: Table): Promise<number> {
  const own = await source.asOwner(async (db) => {
    await db.exec(sameWriting)
    return (await db.query<Digest>(digest(table))).rows[0]!
  })
  let isNew = false
  await target.begin(async (sql) => {
    // What triggers do was done when the rows were first written.
    await sql.unsafe(`${sameWriting}; ${noLimit}; set local session_replication_role = replica`)
    const isSame = async () => {
      const [there] = await sql.unsafe<Digest[]>(digest(table))
      return there!.count === own.count && there!.digest === own.digest
    }
    if (await isSame()) return
    isNew = true
    await sql.unsafe(`delete from ${table.name}`)
    const columns = table.columns.map(quoted).join(', ')
    let limit = 10
    for (let last: string | null = '(0,0)'; last; ) {
      const { rows } = await source.asOwner((db) =>
        db.query<{ rows: string | null; last: string | null }>(someRows(table.name), [last, limit]),
      )
      const some = rows[0]!
      last = some.last
      if (!some.rows) break
      limit = Math.ceil(Math.min(limit * 10, 1000, (limit * goodPage) / some.rows.length))
      await sql.unsafe(
        `insert into ${table.name} (${columns}) overriding system value
         select ${columns} from json_populate_recordset(null::${table.name}, $1::text::json)`,
        [some.rows],
      )
    }
    if (!(await isSame())) throw new Error(`${table.name} is not the same on both sides.`)
  })
  return isNew ? own.count : 0
}
