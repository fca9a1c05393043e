import { z } from 'zod'
import { sameCell } from '#lib/databases/mergeCell.ts'
import { type JsonObject, readObject, readText } from '#lib/read.ts'
import { asService, type Client } from '../_shared/clients.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'
import { type Column, columnsOf, idOf } from './columns.ts'
import { openNotion } from './notion.ts'

export const body = z.object({ databaseId: z.guid(), force: z.boolean().default(false) })

/** Brings what a table's twin in Notion says into the table: what is new there, or all of it. */
export default async function handler(request: Request, host: FunctionHost) {
  try {
    const person = await caller(request, host)
    if (new URL(request.url).searchParams.get('action') !== 'sync-database') {
      throw new Refusal(400, 'invalid_request', 'This action is not known.')
    }
    const { databaseId, force } = await readBody(request, body)
    return reply(await sync(person, host, databaseId, force))
  } catch (error) {
    if (!(error instanceof Refusal)) console.error('Notion sync failed:', error)
    const [status, reason] =
      error instanceof Refusal
        ? [error.status, error.message]
        : [500, 'The table could not be synced from Notion.']
    // The page shows `error` as it stands.
    return reply({ error: reason }, { status })
  }
}

async function sync(person: Caller, host: FunctionHost, databaseId: string, force: boolean) {
  const { db } = person
  const link = must(
    await db
      .from('notion_database_links')
      .select('notion_database_id, last_synced_at, row_ids, databases (pages (workspace_id))')
      .eq('database_id', databaseId)
      .maybeSingle(),
  )
  if (!link) throw new Refusal(404, 'not_linked', 'This table is not linked to Notion.')
  const workspaceId = link.databases.pages.workspace_id
  await requireWorkspaceRole(person, workspaceId, 'editor')
  const connection = must(
    await asService(host)
      .from('notion_connections')
      .select('token')
      .eq('workspace_id', workspaceId)
      .maybeSingle(),
  )
  if (!connection) {
    throw new Refusal(422, 'provider_disabled', 'Notion is not set up. An admin can add a token.')
  }

  const began = new Date().toISOString()
  const notion = openNotion(host, connection.token)
  const isFull = force || !link.last_synced_at
  const columns = await takeColumns(
    db,
    databaseId,
    await notion.readColumns(link.notion_database_id),
  )
  if (!link.last_synced_at) await dropUnused(db, databaseId, columns)
  const pages = await notion.readPages(
    link.notion_database_id,
    isFull ? undefined : startOfMinute(link.last_synced_at!),
  )
  const wanted = new Map(
    pages
      .filter((page) => page.archived !== true && page.in_trash !== true)
      .map((page) => [
        idOf(databaseId, readText(page.id, '')),
        Object.fromEntries(columns.map((column) => [column.id, column.read(page)])),
      ]),
  )
  // Noted before they are written: if the sync breaks off, the next one knows where they came from.
  const known = [...new Set([...link.row_ids, ...wanted.keys()])]
  await saveLink(db, databaseId, { row_ids: known })
  const changedRows = await takeRows(db, databaseId, wanted)
  const gone = isFull ? link.row_ids.filter((id) => !wanted.has(id)) : []
  const { count, kept } = await removeRows(db, databaseId, gone)
  const row_ids = isFull ? [...wanted.keys(), ...kept] : known
  await saveLink(db, databaseId, { last_synced_at: began, row_ids })
  const changes = changedRows + count
  return {
    upToDate: !force && changes === 0,
    changedRows: changes,
    rowCount: row_ids.length,
  }
}

async function saveLink(
  db: Client,
  databaseId: string,
  values: { last_synced_at?: string; row_ids: string[] },
): Promise<void> {
  must(
    await db
      .from('notion_database_links')
      .update(values)
      .eq('database_id', databaseId)
      .select('database_id')
      .single(),
  )
}

function must<T>({ data, error }: { data: T; error: unknown }): T {
  if (error) throw error
  return data
}

/** Notion tells the minute of a change, which may lie before the second of the last sync. */
const startOfMinute = (moment: string) => `${new Date(moment).toISOString().slice(0, 16)}:00.000Z`

/** Takes away the columns that the table began with, unless somebody has written in them. */
async function dropUnused(
  db: Client,
  databaseId: string,
  columns: readonly Column[],
): Promise<void> {
  const others = must(
    await db
      .from('database_properties')
      .select('id')
      .eq('database_id', databaseId)
      .eq('is_title', false)
      .not('id', 'in', `(${columns.map(({ id }) => id).join()})`),
  )
  for (const { id } of others ?? []) {
    const filled = await db
      .from('database_rows')
      .select('id')
      .eq('database_id', databaseId)
      .not(`data->>${id}`, 'is', null)
      .limit(1)
    if (must(filled)?.length) continue
    must(await db.from('database_properties').delete().eq('id', id).select('id'))
  }
}

/** Adds columns that are new in Notion. Those that are here keep the names and settings given here. */
async function takeColumns(
  db: Client,
  databaseId: string,
  schema: readonly JsonObject[],
): Promise<Column[]> {
  const held =
    must(
      await db
        .from('database_properties')
        .select('id, type, options, is_title, position')
        .eq('database_id', databaseId)
        .order('position'),
    ) ?? []
  const titleId = held.find(({ is_title }) => is_title)?.id ?? idOf(databaseId, 'title')
  const columns = columnsOf(databaseId, titleId, schema)
  const last = Math.max(-1, ...held.map(({ position }) => position))
  const added = columns.filter(({ id }) => !held.some((each) => each.id === id))
  if (added.length) {
    must(
      await db.from('database_properties').upsert(
        added.map(({ id, name, type, options }, index) => ({
          id,
          database_id: databaseId,
          name,
          type,
          options: options as never,
          is_title: type === 'title',
          position: last + 1 + index,
        })),
        { onConflict: 'id', ignoreDuplicates: true },
      ),
    )
  }
  for (const { id, options } of columns) {
    const before = held.find((each) => each.id === id)
    if (
      !before ||
      !options.options ||
      sameCell(readObject(before.options).options, options.options)
    ) {
      continue
    }
    must(
      await db.rpc('change_property_options', {
        p_property_id: id,
        p_patch: { options: options.options } as never,
      }),
    )
  }
  return columns
}

/** Rows in one request; their ids stand in its address. */
const batch = 100

/** Adds and changes rows, and says how many differ from before. */
async function takeRows(
  db: Client,
  databaseId: string,
  wanted: ReadonlyMap<string, JsonObject>,
): Promise<number> {
  const { data: last } = await db
    .from('database_rows')
    .select('position')
    .eq('database_id', databaseId)
    .order('position', { ascending: false })
    .limit(1)
    .maybeSingle()
  let position = (last?.position ?? -1) + 1
  let count = 0
  const all = [...wanted]
  for (let from = 0; from < all.length; from += batch) {
    const some = all.slice(from, from + batch)
    const held = must(
      await db
        .from('database_rows')
        .select('id, data')
        .in(
          'id',
          some.map(([id]) => id),
        ),
    )
    const before = new Map(held?.map(({ id, data }) => [id, readObject(data)]))
    const added = some.filter(([id]) => !before.has(id))
    const changed = some.flatMap(([id, cells]) => {
      const row = before.get(id)
      const different = Object.entries(cells).filter(([key, cell]) => !sameCell(row?.[key], cell))
      return row && different.length ? [[id, Object.fromEntries(different)] as const] : []
    })
    if (added.length) {
      const rows = added.map(([id, data]) => ({
        id,
        database_id: databaseId,
        data: data as never,
        position: position++,
      }))
      must(
        await db.from('database_rows').upsert(rows, { onConflict: 'id', ignoreDuplicates: true }),
      )
    }
    if (changed.length) {
      must(await db.rpc('write_cells', { p_cells: Object.fromEntries(changed) as never }))
    }
    count += added.length + changed.length
  }
  return count
}

/**
 * Removes rows that have gone in Notion, but none that somebody wrote a page for here. Any editor can write
 * the list of ids, and whoever syncs may delete more than they, so no row of another table goes.
 */
async function removeRows(
  db: Client,
  databaseId: string,
  ids: readonly string[],
): Promise<{ count: number; kept: string[] }> {
  let count = 0
  const kept: string[] = []
  for (let from = 0; from < ids.length; from += batch) {
    const some = ids.slice(from, from + batch)
    const rows = () => db.from('database_rows')
    const gone = must(
      await rows()
        .delete()
        .eq('database_id', databaseId)
        .in('id', some)
        .is('page_id', null)
        .select('id'),
    )
    const left = must(await rows().select('id').eq('database_id', databaseId).in('id', some))
    count += gone?.length ?? 0
    kept.push(...(left ?? []).map(({ id }) => id))
  }
  return { count, kept }
}
