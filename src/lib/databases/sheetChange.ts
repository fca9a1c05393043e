import type { Database, Json } from '#lib/database.generated.ts'
import { readObject } from '#lib/read.ts'
import { storableText } from '#lib/text.ts'
import type { Cells } from './model.ts'

type Tables = Database['public']['Tables']
export type RowRecord = Tables['database_rows']['Row']
export type PropertyRecord = Tables['database_properties']['Row']

export interface NewSheetRow {
  id: string
  data: Cells
  position: number
}

export interface NewProperty {
  id: string
  name: string
  type: string
  options?: Cells
  position: number
  is_title?: boolean
}

export interface PropertyPatch {
  name?: string
  type?: string
  position?: number
  /** Settings that change; one that is null goes. */
  options?: Cells
}

/** One change of a table, from a single cell to an import. It is stored whole or not at all. */
export interface SheetChange {
  columns?: readonly NewProperty[]
  properties?: Readonly<Record<string, PropertyPatch>>
  /** Columns that go. Their cells stay with the rows, so that a column can be brought back. */
  dropped?: readonly string[]
  added?: readonly NewSheetRow[]
  removed?: readonly string[]
  /** Cells by row and column; a row's others stay as they are. */
  cells?: ReadonlyMap<string, Cells>
  positions?: ReadonlyMap<string, number>
}

const idOrder = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

export const byPosition = (
  a: { id: string; position: number },
  b: { id: string; position: number },
) => a.position - b.position || idOrder(a.id, b.id)

function patchOptions(options: unknown, patch: Cells): Json {
  const all = Object.entries({ ...readObject(options), ...patch })
  return Object.fromEntries(all.filter(([key, value]) => !(key in patch && value === null))) as Json
}

/** The columns after a change. */
export function changeColumns(
  columns: readonly PropertyRecord[],
  { columns: added = [], properties = {}, dropped = [] }: SheetChange,
  databaseId: string,
): readonly PropertyRecord[] {
  const patches = Object.keys(properties).length
  if (!added.length && !patches && !dropped.length) return columns
  const now = new Date().toISOString()
  const known = new Set(columns.map(({ id }) => id))
  const records = added
    .filter(({ id }) => !known.has(id))
    .map(
      (column): PropertyRecord => ({
        is_title: false,
        ...column,
        options: (column.options ?? {}) as Json,
        database_id: databaseId,
        created_at: now,
        updated_at: now,
      }),
    )
  return [...columns, ...records]
    .filter(({ id }) => !dropped.includes(id))
    .map((column) => {
      const patch = properties[column.id]
      if (!patch) return column
      const options = patch.options ? patchOptions(column.options, patch.options) : column.options
      return { ...column, ...patch, options }
    })
    .sort(byPosition)
}

/** What takes a change of columns back, told by what stands there before it. */
export function columnsBefore(
  { columns: added, dropped, properties }: SheetChange,
  columns: readonly PropertyRecord[],
): Pick<SheetChange, 'columns' | 'dropped' | 'properties'> {
  const patches = columns.flatMap((column) => {
    const patch = properties?.[column.id]
    if (!patch) return []
    const before: PropertyPatch = {}
    if (patch.name !== undefined) before.name = column.name
    if (patch.type !== undefined) before.type = column.type
    if (patch.position !== undefined) before.position = column.position
    if (patch.options) {
      const held = readObject(column.options)
      const keys = Object.keys(patch.options)
      before.options = Object.fromEntries(keys.map((key) => [key, held[key] ?? null]))
    }
    return [[column.id, before] as const]
  })
  const gone = columns.filter(({ id }) => dropped?.includes(id))
  return {
    ...(added?.length && { dropped: added.map(({ id }) => id) }),
    ...(gone.length && {
      columns: gone.map(({ id, name, type, options, position, is_title }) => ({
        id,
        name,
        type,
        options: readObject(options),
        position,
        is_title,
      })),
    }),
    ...(properties && { properties: Object.fromEntries(patches) }),
  }
}

interface Pack {
  columns: string[]
  rows: unknown[][]
}

const storable = (cell: unknown): unknown =>
  typeof cell === 'string' ? storableText(cell) : (cell ?? null)

/** Rows as they travel: each column is named once for all that have the same ones. */
function packRows(
  rows: Iterable<{ id: string; position?: number; data: Cells }>,
  columnsOf: (data: Cells) => string[],
): Pack[] {
  const packs = new Map<string, Pack>()
  for (const { id, position = null, data } of rows) {
    const columns = columnsOf(data)
    const key = columns.join()
    let pack = packs.get(key)
    if (!pack) {
      pack = { columns, rows: [] }
      packs.set(key, pack)
    }
    pack.rows.push([id, position, ...columns.map((column) => storable(data[column]))])
  }
  return [...packs.values()]
}

/** The change as the database function `change_table` takes it. */
export function packChange(change: SheetChange): Json {
  const { columns, properties, dropped, added = [], removed = [], cells, positions } = change
  const all = [...new Set(added.flatMap(({ data }) => Object.keys(data)))]
  const changed = new Map<string, { id: string; position?: number; data: Cells }>()
  for (const [id, data] of cells ?? []) changed.set(id, { id, data })
  for (const [id, position] of positions ?? []) {
    changed.set(id, { id, position, data: changed.get(id)?.data ?? {} })
  }
  return {
    ...(columns?.length && { columns }),
    ...(properties && { properties }),
    ...(dropped?.length && { dropped }),
    ...(removed.length && { removed }),
    // What a new row has no value for isn't stored.
    ...(added.length && { added: packRows(added, () => all) }),
    ...(changed.size && { changed: packRows(changed.values(), Object.keys) }),
  } as unknown as Json
}

/**
 * Where new rows stand that come before the row at an index: between their neighbours, who stay where
 * they are. When these are too close together, all rows take new places.
 */
export function placesAt(
  rows: readonly { id: string; position: number }[],
  index: number,
  count: number,
): { places: number[]; positions?: Map<string, number> } {
  const before = rows[index - 1]?.position
  const after = rows[index]?.position
  if (after === undefined) {
    const last = before ?? -1
    return { places: Array.from({ length: count }, (_, n) => Math.floor(last) + 1 + n) }
  }
  const start = before ?? after - count - 1
  const step = (after - start) / (count + 1)
  const places = Array.from({ length: count }, (_, n) => start + step * (n + 1))
  const isClear = places.every((place, n) => place > (places[n - 1] ?? start) && place < after)
  if (isClear && step > 1e-6) return { places }
  return {
    places: places.map((_, n) => index + n),
    positions: new Map(rows.map(({ id }, n) => [id, n < index ? n : n + count])),
  }
}
