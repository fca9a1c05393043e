import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { packChange, type SheetChange } from '#lib/databases/sheetChange.ts'

/** New rows of one call: few enough that nobody else waits long for it. */
const atOnce = 2500

interface StoredChange {
  /** The same for each attempt, so that a lost answer stores nothing twice. */
  id: string
  databaseId: string
  change: SheetChange
  writer: string
  onProgress: (rows: number) => void
}

/** Stores a change whole or not at all. Many new rows go in parts, and all appear with the last call. */
export async function storeChange({ id, databaseId, change, writer, onProgress }: StoredChange) {
  const { added = [], ...rest } = change
  const table = { p_database_id: databaseId }
  const p_writer = writer
  if (added.length <= atOnce) {
    const p_change = packChange(change)
    dataOf(await supabase.rpc('change_table', { ...table, p_change, p_writer }))
    return
  }
  const p_change_id = id
  let p_count = 0
  for (let start = 0; start < added.length; start += atOnce) {
    onProgress(start)
    const { added: p_rows = [] } = packChange({ added: added.slice(start, start + atOnce) }) as {
      added?: []
    }
    p_count = dataOf(await supabase.rpc('stage_table_rows', { ...table, p_change_id, p_rows })) ?? 0
  }
  const call = { ...table, p_change_id, p_count, p_change: packChange(rest), p_writer }
  dataOf(await supabase.rpc('publish_table_change', call))
  onProgress(0)
}
