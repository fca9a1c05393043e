/*
 * Works out the tables embedded in a shared page as plain cell texts. Table ids are taken from the
 * document, but a table is read only if the database says it belongs to that page. Rows are
 * fetched in steps and then filtered, sorted and cut as the saved view asks, with columns left out
 * that are hidden or lead to tables not loaded here. Requests for the same page and ids share one
 * promise, and slow results stay in memory for a while. The service client is used, so these
 * checks decide what gets out.
 */
import type { Json } from '#lib/database.generated.ts'
import { calculateShown } from '#lib/databases/calculation.ts'
import { filledConditions } from '#lib/databases/filledConditions.ts'
import type { FilterGroup } from '#lib/databases/filters.ts'
import { cellOf, type LinkedTables, optionOf } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { ViewSort } from '#lib/databases/sorts.ts'
import { viewRows } from '#lib/databases/viewRows.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import type { SharedTable } from '#lib/richText/sharedPage.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import { asService, type Client } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'

/** More tables, or longer ones, than anyone reads in a page would keep others waiting. */
const mostTables = 20
const mostRead = 100_000
const mostShown = 500
const step = 5000

function tablesIn(document: RichDocument | null): string[] {
  const ids = new Set<string>()
  if (document) {
    walkDoc(document, ({ type, attrs }) => {
      if (type === 'inlineDatabase') ids.add(readText(attrs?.databaseId, ''))
    })
  }
  // Malformed ids go before the cut, so they do not use up any of the 20 places, and the set has
  // already merged a table embedded twice.
  return [...ids].filter((id) => /^[\da-f-]{36}$/i.test(id)).slice(0, mostTables)
}

/** As `read_table_rows` gives them; long rows end an answer before its time. */
type ReadRow = [id: string, position: number, data: Json, stamps: unknown, isCut: boolean]

/**
 * Reads on from the id and position of the last row, not from an offset. Full steps of 5,000 reach
 * the limit of 100,000 after 20 rounds.
 */
async function readRows(db: Client, id: string) {
  const rows: { id: string; data: Json }[] = []
  let last: ReadRow | undefined
  while (rows.length < mostRead) {
    const part = dataOf(
      await db.rpc('read_table_rows', {
        p_database_id: id,
        p_count: step,
        ...(last && { p_after_id: last[0], p_after_position: last[1] }),
      }),
    ) as unknown as ReadRow[]
    for (const [rowId, , cells] of part) rows.push({ id: rowId, data: cells })
    last = part.at(-1)
    // An empty part ends the reading. A short part ends it too, unless its last row is marked as
    // cut: then the answer stopped early and more rows may follow.
    if (!last || (part.length < step && !last[4])) break
  }
  return rows
}

async function readTable(db: Client, id: string) {
  const [rows, properties, view] = await Promise.all([
    readRows(db, id),
    db.from('database_properties').select().eq('database_id', id).order('position').order('id'),
    db.from('database_views').select().eq('id', id).maybeSingle(),
  ])
  // These two queries hand their errors back instead of throwing. A missing view is no error and
  // comes back as null.
  const error = properties.error ?? view.error
  if (error) throw error
  return { rows, properties: properties.data ?? [], view: view.data }
}

type Tables = Record<string, SharedTable>

/** What takes long is worked out once for all who ask at the same time, or shortly after. */
const recent = new Map<string, { tables: Promise<Tables>; endsAt: number }>()
/**
 * In milliseconds: a reading that took longer than this is kept for the time below, counted from
 * when it finished.
 */
const long = 1000
const keptFor = 30_000

export function readSharedTables(
  host: FunctionHost,
  page: { id: string; document: RichDocument | null },
): Promise<Tables> {
  const ids = tablesIn(page.document)
  // The ids are part of the key, so embedding another table starts a new reading. Changed rows do
  // not alter the key and may show up to 30 seconds late.
  const key = [page.id, ...ids].join(' ')
  const now = performance.now()
  for (const [each, { endsAt }] of recent) if (endsAt < now) recent.delete(each)
  const known = recent.get(key)
  if (known) return known.tables
  // Infinity keeps the entry through the sweep above while it is still being read, so later
  // callers join it.
  const entry = { tables: readTables(host, page.id, ids), endsAt: Number.POSITIVE_INFINITY }
  recent.set(key, entry)
  entry.tables.then(
    () => {
      const end = performance.now()
      // A reading of 4 seconds stays for another 30. A quick one gets 0, so the next call sweeps
      // it out and reads afresh.
      entry.endsAt = end - now > long ? end + keptFor : 0
    },
    () => recent.delete(key),
  )
  return entry.tables
}

/**
 * The tables that a page shows and owns, as their views show them. Hidden columns and rows stay behind,
 * and so do columns that draw on tables of other pages, which nobody shared.
 */
async function readTables(
  host: FunctionHost,
  pageId: string,
  ids: readonly string[],
): Promise<Tables> {
  if (ids.length === 0) return {}
  const db = asService(host)
  // The condition on the page keeps out tables that the document merely names but that belong
  // elsewhere.
  const databases = dataOf(
    await db.from('databases').select('id, name').eq('page_id', pageId).in('id', ids),
  )
  const tables = new Map(
    await Promise.all(databases.map(async ({ id }) => [id, await readTable(db, id)] as const)),
  )
  // Holds just the tables loaded for this page, so a relation to a table that is not in it counts
  // as not shared.
  const linked: LinkedTables = tables
  const shown: Tables = {}
  for (const { id, name } of databases) {
    shown[id] = { name, ...(await showTable(tables.get(id)!, linked)) }
  }
  return shown
}

/** Others who wait for this process have their turn. */
const rest = () => new Promise<void>((resolve) => setTimeout(resolve))

const isFigures = (cells: readonly unknown[]) => {
  // Zero and false count as filled. A column with nothing filled in is not one of figures, though
  // the check on an empty list alone would say so.
  const filled = cells.filter((cell) => cell !== null && cell !== undefined && cell !== '')
  return filled.length > 0 && filled.every((cell) => typeof cell === 'number')
}

type StoredTable = Awaited<ReturnType<typeof readTable>>

async function showTable(
  { rows, properties, view }: StoredTable,
  linked: LinkedTables,
): Promise<Omit<SharedTable, 'name'>> {
  const filter = filledConditions({
    id: 'root',
    operator: 'and',
    filters: [],
    ...readObject(view?.filter),
  } as FilterGroup)
  const sorts = readList(view?.sorts) as ViewSort[]
  const chosenBy = JSON.stringify([filter, sorts])
  // Finds the properties that the filter or the sorts mention by looking for their ids in the JSON
  // text, wherever they are nested.
  const reads = new Set(properties.flatMap(({ id }) => (chosenBy.includes(id) ? id : [])))
  let rowCount = 0
  const shown = await calculateShown<StoredTable['rows'][number]>(
    { properties, rows, vocabulary: 'notes', linked },
    {
      reads,
      choose: (all) => {
        const passed = viewRows(all, { filter, sorts }, properties, linked)
        // Counted before the cut: of 6,003 matching rows 500 are shown, but the count stays 6,003.
        rowCount = passed.length
        return passed.slice(0, mostShown)
      },
    },
    rest,
  )

  const isShared = (relationId: unknown) => {
    const relation = properties.find(({ id }) => id === relationId)
    return relation && linked.has(readText(optionOf(relation, 'relatedDatabaseId'), ''))
  }
  const hidden = new Set(view?.hidden_property_ids)
  const columns = properties.filter((property) => {
    // The title column stays even when the view hides it.
    if (hidden.has(property.id) && !property.is_title) return false
    if (property.type === 'relation') return isShared(property.id)
    // A rollup takes its values through a relation of the same table, so it is judged by where
    // that relation leads.
    return property.type !== 'rollup' || isShared(optionOf(property, 'relationPropertyId'))
  })
  return {
    columns: columns.map(({ id, name }) => ({
      name,
      // Computed figures as well.
      isNumber: isFigures(shown.map((row) => cellOf(row, id))),
    })),
    rows: shown.map((row) =>
      columns.map((column) => cellText(column, cellOf(row, column.id), linked)),
    ),
    rowCount,
  }
}
