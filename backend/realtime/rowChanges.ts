import type { BackendContext } from '../context.ts'
import type { Caller } from '../engine/engine.ts'
import { BadFilter, type RowFilter, readFilter } from './rowFilter.ts'

/** What a page wants to hear of, as the client library sends it. */
export interface Wish {
  event: string
  schema: string
  table?: string
  filter?: string
  select?: string[]
}

interface Watch {
  wish: Wish
  filter: RowFilter
  caller: () => Caller
  deliver: (change: object) => void
}

interface Table {
  oid: number
  /** Quoted, with its schema. */
  name: string
  key: string[]
  columns: { name: string; readers: string[] }[]
  watches: Set<Watch>
  listening?: Promise<() => Promise<void>>
}

interface Change {
  table: Table
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  at: string
  /** The key; of a removed row also its short values. */
  row: Record<string, unknown>
}

/** Changes that are looked up together. */
const batchSize = 500

/**
 * Tells those who watch a table of its changes, in the order in which they were confirmed. Each
 * changed row is read again as the person who watches, so row rules and column rights hold here
 * as everywhere. A removed row can't be read any more: everyone whose filter it fits gets its key.
 */
export function openRowChanges({ engine, log }: BackendContext) {
  const tables = new Map<string, Promise<Table>>()
  const waiting: Change[] = []
  let working = false

  const tableOf = (schema: string, name: string): Promise<Table> => {
    const id = JSON.stringify([schema, name])
    const known = tables.get(id) ?? findTable(schema, name)
    tables.set(id, known)
    known.catch(() => tables.delete(id))
    return known
  }

  async function findTable(schema: string, name: string): Promise<Table> {
    const { rows } = await engine.asOwner((db) =>
      db.query<Omit<Table, 'watches'>>(
        `select c.oid::int, format('%I.%I', p.schemaname, p.tablename) as name,
           (select json_agg(a.attname) from pg_index i
             join pg_attribute a on a.attrelid = c.oid and a.attnum = any (i.indkey)
             where i.indrelid = c.oid and i.indisprimary) as key,
           (select json_agg(json_build_object('name', a.attname, 'readers', array(
               select r from unnest(array['anon', 'authenticated', 'service_role']) r
               where has_column_privilege(r, c.oid, a.attnum, 'select'))) order by a.attnum)
             from pg_attribute a where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped) as columns
         from pg_publication_tables p
         join pg_class c on c.relname = p.tablename and c.relnamespace = to_regnamespace(quote_ident(p.schemaname))
         where p.pubname = 'supabase_realtime' and p.schemaname = $1 and p.tablename = $2`,
        [schema, name],
      ),
    )
    if (!rows[0]?.key) throw new BadFilter(`Changes of ${schema}.${name} are not announced`)
    return { ...rows[0], watches: new Set() }
  }

  const listen = async (table: Table) => {
    await engine.asOwner((db) => db.query('select realtime.follow($1::int::oid)', [table.oid]))
    return engine.listen(`changes_${table.oid}`, (message) => {
      waiting.push({ table, ...JSON.parse(message) })
      void work()
    })
  }

  async function work() {
    if (working) return
    working = true
    while (waiting.length > 0) {
      const batch = waiting.splice(0, batchSize)
      const found: { at: number; send: () => void }[] = []
      await Promise.all(
        [...Map.groupBy(batch.keys(), (at) => batch[at]!.table)].flatMap(([table, places]) =>
          [...table.watches].map(async (watch) => {
            const fitting = places.filter((at) => ['*', batch[at]!.type].includes(watch.wish.event))
            const [gone, there] = split(fitting, (at) => batch[at]!.type === 'DELETE')
            for (const [part, query] of [
              [gone, removedRows],
              [there, changedRows],
            ] as const) {
              const records = await look(
                query,
                table,
                watch,
                part.map((at) => batch[at]!.row),
              )
              for (const { n, record } of records) {
                const at = part[n]!
                const message = messageOf(batch[at]!, watch.wish, record)
                found.push({ at, send: () => watch.deliver(message) })
              }
            }
          }),
        ),
      )
      for (const { send } of found.sort((a, b) => a.at - b.at)) send()
    }
    working = false
  }

  async function look(
    query: typeof changedRows,
    table: Table,
    watch: Watch,
    rows: object[],
  ): Promise<{ n: number; record: Record<string, unknown> }[]> {
    const caller = watch.caller()
    const readable = table.columns
      .filter(({ readers }) => readers.includes(caller.role))
      .map(({ name }) => name)
    const columns = readable.filter((name) => watch.wish.select?.includes(name) ?? true)
    // A filter on a hidden column would tell what it holds.
    const allowed = [...table.key, ...watch.filter.columns].every((name) => readable.includes(name))
    if (rows.length === 0 || !allowed) return []
    try {
      const sql = query(table, watch.filter, columns)
      const params = [JSON.stringify(rows), ...watch.filter.params]
      return (
        await engine.as(caller, (db) =>
          db.query<{ n: number; record: Record<string, unknown> }>(sql, params),
        )
      ).rows
    } catch (error) {
      log(`Changes of ${table.name} could not be read`, error)
      return []
    }
  }

  return {
    /** Calls back for every change that fits; throws where the wish can't be granted. */
    async watch(
      wish: Wish,
      caller: Watch['caller'],
      deliver: Watch['deliver'],
    ): Promise<() => void> {
      if (!wish.table) throw new BadFilter('Name the table whose changes you want to hear of')
      const table = await tableOf(wish.schema, wish.table)
      const filter = readFilter(wish.filter ?? '', 2)
      // The database itself says whether the columns exist and the values fit them.
      await engine
        .asOwner((db) => db.query(removedRows(table, filter), ['[]', ...filter.params]))
        .catch((cause) => {
          throw new BadFilter(`The filter "${wish.filter}" does not fit ${table.name}`, { cause })
        })

      const watch: Watch = { wish, filter, caller, deliver }
      table.watches.add(watch)
      const stop = () => {
        table.watches.delete(watch)
        if (table.watches.size > 0) return
        table.listening
          ?.then((stop) => stop())
          .catch((error) => log('Could not stop listening', error))
        table.listening = undefined
      }
      table.listening ??= listen(table)
      await table.listening.catch((error) => {
        stop()
        throw error
      })
      return stop
    },
  }
}

export type RowChanges = ReturnType<typeof openRowChanges>

const quote = (name: string) => `"${name.replaceAll('"', '""')}"`

/** The rows as they are now, as far as the caller may read them. */
const changedRows = ({ name, key }: Table, filter: RowFilter, columns: string[] = key) => `
  select (k.ordinality - 1)::int as n, to_jsonb(r) as record
  from jsonb_populate_recordset(null::${name}, $1::jsonb) with ordinality k
  join lateral (
    select ${columns.map(quote)} from ${name} t
    where ${key.map((column) => `t.${quote(column)} = k.${quote(column)}`).join(' and ')} and ${filter.sql}
  ) r on true`

/** Values that were too long to come along are unknown, and an unknown value fits any filter. */
const removedRows = ({ name, key }: Table, filter: RowFilter) => `
  select (k.ordinality - 1)::int as n, jsonb_build_object(${key.map((column) => `'${column.replaceAll("'", "''")}', ${quote(column)}`)}) as record
  from jsonb_populate_recordset(null::${name}, $1::jsonb) with ordinality k
  where (${filter.sql}) is not false`

function messageOf({ type, at, row, table }: Change, wish: Wish, record: object) {
  const key = Object.fromEntries(table.key.map((column) => [column, row[column]]))
  return {
    schema: wish.schema,
    table: wish.table,
    commit_timestamp: at,
    type,
    // The library turns texts into values by these types. Ours are values already.
    columns: [],
    ...(type !== 'DELETE' && { record }),
    ...(type !== 'INSERT' && { old_record: key }),
    errors: null,
  }
}

function split<T>(items: T[], test: (item: T) => boolean): [T[], T[]] {
  return [items.filter(test), items.filter((item) => !test(item))]
}
