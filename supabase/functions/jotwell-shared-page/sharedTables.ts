import { openCalculation } from '#lib/databases/calculation.ts'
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
const mostRead = 5000
const mostShown = 500
const step = 1000

function tablesIn(document: RichDocument | null): string[] {
  const ids = new Set<string>()
  if (document) {
    walkDoc(document, ({ type, attrs }) => {
      if (type === 'inlineDatabase') ids.add(readText(attrs?.databaseId, ''))
    })
  }
  return [...ids].filter((id) => /^[\da-f-]{36}$/i.test(id)).slice(0, mostTables)
}

async function readTable(db: Client, id: string) {
  const read = async () => {
    const rows = []
    for (let from = 0; from < mostRead; from += step) {
      const data = dataOf(
        await db
          .from('database_rows')
          .select('id, data')
          .eq('database_id', id)
          .order('position')
          .order('id')
          .range(from, from + step - 1),
      )
      rows.push(...data)
      if (data.length < step) break
    }
    return rows
  }
  const [rows, properties, view] = await Promise.all([
    read(),
    db.from('database_properties').select().eq('database_id', id).order('position').order('id'),
    db.from('database_views').select().eq('id', id).maybeSingle(),
  ])
  const error = properties.error ?? view.error
  if (error) throw error
  return { rows, properties: properties.data ?? [], view: view.data }
}

/**
 * The tables that a page shows and owns, as their views show them. Hidden columns and rows stay behind,
 * and so do columns that draw on tables of other pages, which nobody shared.
 */
export async function readSharedTables(
  host: FunctionHost,
  page: { id: string; document: RichDocument | null },
): Promise<Record<string, SharedTable>> {
  const ids = tablesIn(page.document)
  if (ids.length === 0) return {}
  const db = asService(host)
  const databases = dataOf(
    await db.from('databases').select('id, name').eq('page_id', page.id).in('id', ids),
  )
  const tables = new Map(
    await Promise.all(databases.map(async ({ id }) => [id, await readTable(db, id)] as const)),
  )
  const linked: LinkedTables = tables
  return Object.fromEntries(
    databases.map(({ id, name }) => [id, { name, ...showTable(tables.get(id)!, linked) }]),
  )
}

const isFigures = (cells: readonly unknown[]) => {
  const filled = cells.filter((cell) => cell !== null && cell !== undefined && cell !== '')
  return filled.length > 0 && filled.every((cell) => typeof cell === 'number')
}

type StoredTable = Awaited<ReturnType<typeof readTable>>

function showTable(
  { rows: stored, properties, view }: StoredTable,
  linked: LinkedTables,
): Omit<SharedTable, 'name'> {
  const rows = openCalculation<StoredTable['rows'][number]>()({
    properties,
    rows: stored,
    vocabulary: 'notes',
    linked,
  })
  const filter = filledConditions({
    id: 'root',
    operator: 'and',
    filters: [],
    ...readObject(view?.filter),
  } as FilterGroup)
  const sorts = readList(view?.sorts) as ViewSort[]
  const shown = viewRows(rows, { filter, sorts }, properties, linked)

  const isShared = (relationId: unknown) => {
    const relation = properties.find(({ id }) => id === relationId)
    return relation && linked.has(readText(optionOf(relation, 'relatedDatabaseId'), ''))
  }
  const hidden = new Set(view?.hidden_property_ids)
  const columns = properties.filter((property) => {
    if (hidden.has(property.id) && !property.is_title) return false
    if (property.type === 'relation') return isShared(property.id)
    return property.type !== 'rollup' || isShared(optionOf(property, 'relationPropertyId'))
  })
  return {
    columns: columns.map(({ id, name }) => ({
      name,
      // Computed figures as well.
      isNumber: isFigures(shown.map((row) => cellOf(row, id))),
    })),
    rows: shown
      .slice(0, mostShown)
      .map((row) => columns.map((column) => cellText(column, cellOf(row, column.id), linked))),
    rowCount: shown.length,
  }
}
