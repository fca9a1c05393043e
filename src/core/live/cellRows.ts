import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import type { Json } from '#lib/database.generated.ts'
import { type Cells, cellOf } from '#lib/databases/model.ts'
import { byPosition, type RowRecord } from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'
import type { KeptListKind } from './listKind.ts'
import { storeCells } from './storeCells.ts'

/** Rows of one answer: enough to need few, and few enough that nobody else waits long. */
const page = 10_000
/** Answers that are asked for at the same time: while one is worked out, another one is read. */
const sideBySide = 3
const screenful = 60

type StoredRow = [
  id: string,
  position: number,
  cells: Cells,
  /** Nothing where they are those of the row before. */
  stamps: [created_by: string | null, created_at: string, updated_at: string] | null,
  /** An answer of long rows ends before all of them are told. */
  isCut: boolean,
  page_id: string | null,
]

interface Part {
  p_count: number
  p_ids?: string[]
  p_after_position?: number
  p_after_id?: string
  p_until_position?: number
  p_until_id?: string
}

/** Names of columns are shortened one by one, which takes longer than it saves where there are many. */
const shortened = 30

async function columnIds(databaseId: string): Promise<string[]> {
  const columns = supabase.from('database_properties').select('id').eq('database_id', databaseId)
  const ids = dataOf(await columns)!.map(({ id }) => id)
  return ids.length > shortened ? [] : ids
}

async function ask(databaseId: string, part: Part, p_columns: string[] = []): Promise<RowRecord[]> {
  const found: StoredRow[] = []
  do {
    const last = found.at(-1)
    const call = supabase.rpc('read_table_rows', {
      p_database_id: databaseId,
      ...part,
      p_columns,
      p_count: part.p_count - found.length,
      ...(last && { p_after_position: last[1], p_after_id: last[0] }),
    })
    const answer = dataOf(await call)
    for (const row of answer as unknown as StoredRow[]) found.push(row)
  } while (found.at(-1)?.[4])
  let stamps: StoredRow[3] = null
  return found.map(([id, position, cells, own, _, page_id]) => {
    stamps = own ?? stamps
    const [created_by, created_at, updated_at] = stamps!
    const data: Cells = {}
    for (const key in cells) data[p_columns[Number(key)] ?? key] = cells[key]
    return {
      ...newRow(databaseId, id, data, position),
      created_by,
      created_at,
      updated_at,
      page_id,
    }
  })
}

async function readWhole(databaseId: string): Promise<RowRecord[]> {
  const places = supabase.rpc('read_table_places', { p_database_id: databaseId, p_step: page })
  const [found, columns] = await Promise.all([places, columnIds(databaseId)])
  const ends = dataOf(found) as [position: number, id: string][]
  const parts: RowRecord[][] = []
  let next = 0
  const readParts = async () => {
    while (next <= ends.length) {
      const part = next
      next += 1
      const [after, until] = [ends[part - 1], ends[part]]
      const range = {
        // A few may have come in between.
        p_count: 2 * page,
        ...(after && { p_after_position: after[0], p_after_id: after[1] }),
        ...(until && { p_until_position: until[0], p_until_id: until[1] }),
      }
      parts[part] = await ask(databaseId, range, columns)
    }
  }
  await Promise.all(Array.from({ length: sideBySide }, readParts))
  return parts.flat()
}

/** A row that isn't stored yet. */
export function newRow(databaseId: string, id: string, cells: Cells, position: number): RowRecord {
  const now = new Date().toISOString()
  return {
    id,
    database_id: databaseId,
    data: cells as Json,
    position,
    created_by: null,
    created_at: now,
    updated_at: now,
    page_id: null,
    parent_row_id: null,
  }
}

/** The rows of a notes or sheets table. Their fields are cells, by the ids of their columns, and `position`. */
export const cellRows: KeptListKind<RowRecord> = {
  table: 'database_rows',
  latestWins: ['position'],
  isCompletedByServer: false,
  mostByIds: 5000,
  order: byPosition,
  // Which cell names a row, its table knows.
  nameOf: () => undefined,
  fieldOf: (row, field) => (field === 'position' ? row.position : cellOf(row, field)),
  fieldsOf: (row) => readObject(row.data),
  patch: (row, { position = row.position, ...cells }) => ({
    ...row,
    data: { ...readObject(row.data), ...cells } as Json,
    position: position as number,
    updated_at: new Date().toISOString(),
  }),
  read: (databaseId, ids) =>
    ids ? ask(databaseId, { p_ids: [...ids], p_count: ids.length }) : readWhole(databaseId),
  async readFirst(databaseId) {
    const rows = await ask(databaseId, { p_count: screenful })
    return { rows, isAll: rows.length < screenful }
  },
  takesAlongOnce: true,
  send: storeCells,
}
