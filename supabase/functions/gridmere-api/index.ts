import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import type { Cells, DatabaseProperty } from '#lib/databases/model.ts'
import { packChange, type SheetChange } from '#lib/databases/sheetChange.ts'
import { mostRecords, type SheetPermission } from '#lib/databases/sheetPermissions.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { asService, type Client } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireSheetKey, type SheetKey } from '../_shared/sheets/requireSheetKey.ts'
import { readValues } from './readValues.ts'

const permissions: Record<string, SheetPermission | undefined> = {
  GET: 'read',
  POST: 'create',
  PATCH: 'update',
  DELETE: 'delete',
}

const values = z.record(z.string(), z.unknown())
const list = <T extends z.ZodType>(item: T) => z.array(item).min(1).max(mostRecords)
const newRows = z.object({ rows: list(z.object({ values })) })
const changedRows = z.object({ rows: list(z.object({ id: z.uuid(), values })) })
const goneRows = z.object({ ids: list(z.uuid()) })

const query = z.object({
  limit: z.coerce.number().int().min(1).max(mostRecords).default(100),
  after: z
    .string()
    .regex(/^-?[\d.e+-]+:[\da-f-]{36}$/)
    .optional(),
  changed_after: z.iso.datetime({ offset: true }).optional(),
  ids: z
    .string()
    .transform((text) => text.split(','))
    .pipe(list(z.uuid()))
    .optional(),
})

const notFound = () =>
  new Refusal(404, 'not_found', 'There is no such address. The dialog "API keys" describes them.')

/**
 * The tables of a workspace's spreadsheets, for programs with a key:
 *   GET /tables, GET /tables/:id, and GET, POST, PATCH, DELETE /tables/:id/rows
 */
export default openToOutsiders(async (request, host) => {
  const permission = permissions[request.method]
  if (!permission) throw new Refusal(405, 'not_allowed', 'Use GET, POST, PATCH or DELETE.')
  const key = await requireSheetKey(request, host, permission)
  const url = new URL(request.url)
  const [place, tableId, part, ...more] = url.pathname
    .split('/gridmere-api')[1]!
    .split('/')
    .slice(1)
  if (place !== 'tables' || more.length) throw notFound()
  const db = asService(host)

  if (!tableId) {
    if (permission !== 'read') throw notFound()
    return reply({ tables: await readTables(db, key) })
  }
  const [table] = z.uuid().safeParse(tableId).success ? await readTables(db, key, tableId) : []
  if (!table) throw new Refusal(404, 'not_found', 'This key opens no such table.')
  if (!part && permission === 'read') return reply(table)
  if (part !== 'rows') throw notFound()

  const columns = async () => {
    const found = dataOf(await db.from('database_properties').select().eq('database_id', tableId))
    return found.sort((a, b) => a.position - b.position || (a.id < b.id ? -1 : 1))
  }
  const change = async (changed: SheetChange) => {
    const call = { p_database_id: tableId, p_change: packChange(changed) }
    const { error } = await db.rpc('change_table', call)
    if (error?.code === '23503') throw new Refusal(409, 'conflict', error.message)
    if (error) throw error
  }
  const read = async (ids: string[]) => {
    const found = dataOf(
      await db.rpc('read_records', {
        p_database_id: tableId,
        p_ids: ids,
        p_count: ids.length,
      }),
    )
    return readList(found).map(rowOf)
  }

  if (permission === 'read') return readRows(db, tableId, url)
  if (permission === 'create') {
    const { rows } = await readBody(request, newRows)
    const properties = await columns()
    const cells = rows.map((row) => readValues(row.values, properties))
    const last = await lastPosition(db, tableId)
    const added = cells.map((data, n) => ({ id: randomUUID(), data, position: last + 1 + n }))
    await change({ added })
    return reply({ rows: await read(added.map(({ id }) => id)) }, { status: 201 })
  }
  if (permission === 'update') {
    const { rows } = await readBody(request, changedRows)
    const properties: DatabaseProperty[] = await columns()
    const cells = new Map<string, Cells>()
    for (const { id, values: given } of rows) {
      cells.set(id, { ...cells.get(id), ...readValues(given, properties) })
    }
    const ids = [...cells.keys()]
    if ((await read(ids)).length < ids.length) {
      throw new Refusal(404, 'not_found', 'One of these rows is not there, so nothing was changed.')
    }
    await change({ cells })
    return reply({ rows: await read(ids) })
  }
  const { ids } = await readBody(request, goneRows)
  const removed = (await read(ids)).map(({ id }) => id)
  if (removed.length) await change({ removed })
  return reply({ deleted: removed.length })
})

interface ApiTable {
  id: string
  name: string
  workbook: { id: string; name: string }
  columns: { id: string; name: string; type: string; options?: string[]; is_computed?: true }[]
}

/** The tables that a key opens, with their columns. */
async function readTables(db: Client, key: SheetKey, tableId?: string): Promise<ApiTable[]> {
  let sheets = db.from('sheets').select('id, name').eq('workspace_id', key.workspaceId)
  if (key.sheetIds.length) sheets = sheets.in('id', key.sheetIds)
  const books = dataOf(await sheets)
  const names = new Map(books.map(({ id, name }) => [id, name]))
  if (names.size === 0) return []
  let tabs = db
    .from('sheet_databases')
    .select('sheet_id, database_id, tab_name, position, databases!inner (pages!inner ())')
    .in('sheet_id', [...names.keys()])
    // A table of the notes goes with its page when that becomes private.
    .is('databases.pages.private_to', null)
    .order('position')
  if (tableId) tabs = tabs.eq('database_id', tableId)
  const found = dataOf(await tabs)
  const ids = found.map(({ database_id }) => database_id)
  const columns = dataOf(
    await db
      .from('database_properties')
      .select('id, database_id, name, type, options, position')
      .in('database_id', ids)
      .order('position')
      .order('id'),
  )
  return found.map(({ database_id, tab_name, sheet_id }) => ({
    id: database_id,
    name: tab_name,
    workbook: { id: sheet_id, name: names.get(sheet_id) ?? '' },
    columns: columns
      .filter((column) => column.database_id === database_id)
      .map(({ id, name, type, options }) => ({
        id,
        name,
        type,
        ...(/select$/.test(type) && {
          options: readList(readObject(options).options).map((option) =>
            readText(readObject(option).name, ''),
          ),
        }),
        ...((type === 'formula' || type === 'rollup') && { is_computed: true as const }),
      })),
  }))
}

const rowOf = (row: unknown) => {
  const { id, values: cells, created_at, updated_at } = readObject(row)
  return { id: readText(id, ''), values: cells, created_at, updated_at }
}

async function readRows(db: Client, tableId: string, url: URL): Promise<Response> {
  const asked = query.safeParse(Object.fromEntries(url.searchParams))
  if (!asked.success) {
    const [issue] = asked.error.issues
    throw new Refusal(400, 'invalid_request', `${issue?.path.join('.')}: ${issue?.message}`)
  }
  const { limit, after, changed_after, ids } = asked.data
  const [position, id] = after?.split(':') ?? []
  const data = dataOf(
    await db.rpc('read_records', {
      p_database_id: tableId,
      p_count: limit,
      ...(ids && { p_ids: ids }),
      ...(changed_after && { p_changed_after: changed_after }),
      ...(id && { p_after_position: Number(position), p_after_id: id }),
    }),
  )
  const rows = readList(data)
  const last = readObject(rows.at(-1))
  return reply({
    rows: rows.map(rowOf),
    /** Given as "after", it leads to the next rows; null at the end. */
    next: rows.length === limit ? `${last.position}:${last.id}` : null,
  })
}

async function lastPosition(db: Client, tableId: string): Promise<number> {
  const data = dataOf(
    await db
      .from('database_rows')
      .select('position')
      .eq('database_id', tableId)
      .order('position', { ascending: false })
      .limit(1),
  )
  return Math.floor(data[0]?.position ?? -1)
}
