import { toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Cells } from '#lib/databases/model.ts'
import {
  changeColumns,
  type PropertyRecord,
  packChange,
  type RowRecord,
  type SheetChange,
} from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'
import { windowId } from './deviceQueue.ts'
import { isPassing } from './isPassing.ts'
import type { Fields, Outcome, Waiting } from './keptChange.ts'
import { readOutcome } from './readOutcome.ts'

/** New rows of one call: few enough that nobody else waits long for it. */
const atOnce = 2500
/** The same for changed cells and their rows. */
const cellsAtOnce = 100_000
const changedAtOnce = 10_000
/** More rows than these go without a look at what others wrote in each of them. */
const removedWithCare = 5000

type ByRow = ReadonlyMap<string, Fields>

/** Cells in parts that one call can take. */
export function partsOf(cells: ByRow): ByRow[] {
  const parts: Map<string, Fields>[] = []
  let room = 0
  for (const [id, row] of cells) {
    const size = Object.keys(row).length
    let part = parts.at(-1)
    if (!part || size > room || part.size === changedAtOnce) {
      part = new Map()
      parts.push(part)
      room = cellsAtOnce
    }
    part.set(id, row)
    room -= size
  }
  return parts
}

/** The query that holds a table's columns, for changes of rows that take columns along. */
export const columnsKey = (databaseId: string | undefined) => ['cell-columns', databaseId ?? null]

async function takeColumns(databaseId: string, change: SheetChange) {
  const queryKey = columnsKey(databaseId)
  // An answer on its way may be older.
  await queryClient.cancelQueries({ queryKey })
  queryClient.setQueryData<readonly PropertyRecord[]>(
    queryKey,
    (held) => held && changeColumns(held, change, databaseId),
  )
}

/** Each part counts once by an id of its own, which is the same for each attempt. */
const partId = (id: string, part: number) =>
  id.slice(0, 28) +
  ((Number.parseInt(id.slice(28), 16) + part) % 2 ** 32).toString(16).padStart(8, '0')

/** Places travel beside the cells. */
function packRows(fields: ByRow): Pick<SheetChange, 'cells' | 'positions'> {
  const cells = new Map<string, Cells>()
  const positions = new Map<string, number>()
  for (const [id, { position, ...row }] of fields) {
    cells.set(id, row)
    if (position !== undefined) positions.set(id, position as number)
  }
  return { cells, positions }
}

/** What its author saw, in the form of the change. */
function packBefore(before: ByRow, changed: ByRow, removed: readonly string[]): Json {
  const seen = new Map([...before].filter(([id]) => changed.has(id)))
  const rows = removed.length > removedWithCare ? [] : removed
  const added = rows.flatMap((id) => {
    const data = before.get(id)
    return data ? { id, data: data as Cells, position: 0 } : []
  })
  const packed = readObject(packChange({ ...packRows(seen), added }))
  return { changed: packed.changed as Json, removed: packed.added as Json }
}

/**
 * Stores a change whole or not at all. Many new rows go in parts, and all appear with the last call. So do
 * many changed cells: when a later part is refused, the earlier ones are taken back.
 */
export async function storeCells(
  databaseId: string,
  { id, change, before }: Waiting<RowRecord>,
  userId: string,
  onProgress: (rows: number) => void,
): Promise<Outcome> {
  const { added = [], removed = [], changed = new Map<string, Fields>(), along } = change
  const caller = { p_database_id: databaseId, p_writer: windowId, p_author: userId }
  const call = async (p_change_id: string, packed: SheetChange, p_before: Json) =>
    readOutcome(
      await callDatabase('change_table', {
        ...caller,
        p_change_id,
        p_change: packChange(packed),
        p_before,
      }),
    )

  const outcomes: Outcome[] = []
  const parts = partsOf(changed)
  const last = parts.pop() ?? new Map<string, Fields>()
  try {
    for (const part of parts) {
      const seen = packBefore(before, part, [])
      outcomes.push(await call(partId(id, outcomes.length + 1), packRows(part), seen))
    }
    const rest: SheetChange = { ...along, removed, ...packRows(last) }
    const seen = packBefore(before, last, removed)
    if (added.length <= atOnce) {
      const rows = added.map((row) => ({ ...row, data: readObject(row.data) }))
      outcomes.push(await call(id, { ...rest, added: rows }, seen))
    } else {
      const p_count = await stage(databaseId, id, added, onProgress)
      const staged = { ...caller, p_change_id: id, p_count, p_change: packChange(rest) }
      outcomes.push(
        readOutcome(await callDatabase('publish_table_change', { ...staged, p_before: seen })),
      )
    }
  } catch (error) {
    if (!isPassing(toBackendError(error))) {
      for (const [index, part] of parts.slice(0, outcomes.length).entries()) {
        const back = new Map([...part.keys()].map((row) => [row, before.get(row) ?? {}]))
        await call(partId(id, -1 - index), packRows(back), packBefore(part, back, []))
      }
    }
    throw error
  }
  if (along) await takeColumns(databaseId, along)
  return {
    disputed: new Map(outcomes.flatMap(({ disputed }) => [...disputed])),
    gone: outcomes.flatMap(({ gone }) => gone),
    stayed: outcomes.flatMap(({ stayed }) => stayed),
  }
}

async function stage(
  p_database_id: string,
  p_change_id: string,
  added: readonly RowRecord[],
  onProgress: (rows: number) => void,
) {
  let count = 0
  for (let start = 0; start < added.length; start += atOnce) {
    onProgress(start)
    const part = added.slice(start, start + atOnce)
    const rows = part.map((row) => ({ ...row, data: readObject(row.data) }))
    const { added: p_rows = [] } = readObject(packChange({ added: rows }))
    count = await callDatabase('stage_table_rows', {
      p_database_id,
      p_change_id,
      p_rows: p_rows as Json,
    })
  }
  onProgress(0)
  return count
}
