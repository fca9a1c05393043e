import { supabase } from '#core/data/client.ts'
import { type BackendError, dataOf, toBackendError } from '#core/data/errors.ts'
import type { Cells } from '#lib/databases/model.ts'
import { packChange, type SheetChange } from '#lib/databases/sheetChange.ts'

/** New rows of one call: few enough that nobody else waits long for it. */
const atOnce = 2500
/** The same for changed cells and their rows. */
const cellsAtOnce = 100_000
const changedAtOnce = 10_000

/** Whether a later try may succeed. An answer without a code isn't the database's. */
export const isPassing = ({ kind, code }: BackendError) =>
  ['network', 'server', 'throttled', 'unauthorized'].includes(kind) || (kind === 'unknown' && !code)

interface StoredChange {
  /** The same for each attempt, so that a lost answer stores nothing twice. */
  id: string
  databaseId: string
  change: SheetChange
  inverse: SheetChange
  writer: string
  onProgress: (rows: number) => void
}

type ChangedCells = ReadonlyMap<string, Cells>

/** Cells in parts that one call can take. */
export function partsOf(cells: ChangedCells): ChangedCells[] {
  const parts: Map<string, Cells>[] = []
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

/**
 * Stores a change whole or not at all. Many new rows go in parts, and all appear with the last call. So do
 * many changed cells: when a later part is refused, the earlier ones are taken back.
 */
export async function storeChange({ change, inverse, ...call }: StoredChange) {
  const parts = partsOf(change.cells ?? new Map())
  const cells = parts.pop()
  const stored: ChangedCells[] = []
  try {
    for (const part of parts) {
      await changeTable(call, { cells: part })
      stored.push(part)
    }
    await storeRest(call, cells ? { ...change, cells } : change)
  } catch (error) {
    if (!isPassing(toBackendError(error))) {
      for (const part of stored) {
        const before = [...part.keys()].map((id) => [id, inverse.cells?.get(id) ?? {}] as const)
        await changeTable(call, { cells: new Map(before) })
      }
    }
    throw error
  }
}

type Call = Pick<StoredChange, 'id' | 'databaseId' | 'writer' | 'onProgress'>

async function changeTable({ databaseId, writer }: Call, change: SheetChange) {
  const call = { p_database_id: databaseId, p_change: packChange(change), p_writer: writer }
  dataOf(await supabase.rpc('change_table', call))
}

async function storeRest(call: Call, change: SheetChange) {
  const { added = [], ...rest } = change
  if (added.length <= atOnce) return changeTable(call, change)
  const table = { p_database_id: call.databaseId, p_change_id: call.id }
  let p_count = 0
  for (let start = 0; start < added.length; start += atOnce) {
    call.onProgress(start)
    const { added: p_rows = [] } = packChange({ added: added.slice(start, start + atOnce) }) as {
      added?: []
    }
    p_count = dataOf(await supabase.rpc('stage_table_rows', { ...table, p_rows })) ?? 0
  }
  const last = { ...table, p_count, p_change: packChange(rest), p_writer: call.writer }
  dataOf(await supabase.rpc('publish_table_change', last))
  call.onProgress(0)
}
