/*
 * Moves unsaved table edits from two older localStorage layouts into the device queue, then has
 * them sent. One layout holds a single set of cells for a table, the other a list of separate
 * changes; both become waiting changes with the old values beside them. Moving comes first,
 * because sending goes by the lists that already have something waiting.
 */
import { readStored } from '#core/frame/useStoredValue.ts'
import type { Cells } from '#lib/databases/model.ts'
import type { RowRecord } from '#lib/databases/sheetChange.ts'
import { readList, readObject } from '#lib/read.ts'
import { cellRows, newRow } from './cellRows.ts'
import { keepOnDevice } from './deviceQueue.ts'
import type { Fields, KeptChange } from './keptChange.ts'
import { sendKept } from './openLists.ts'

const cellsOf = (stored: unknown) =>
  new Map(Object.entries(readObject(stored)) as [string, Fields][])

/** What version 1.0 kept in its own two ways, for notes and for sheets, and could not store before it was updated. */
function takeEarlier(userId: string): void {
  // Object.keys gives a fixed copy, so entries can come and go while the loop runs.
  for (const key of Object.keys(localStorage)) {
    const [kind, owner, databaseId] = key.split('/')
    if (owner !== userId || !databaseId || !/^unsaved-(cells|sheet)$/.test(kind!)) continue
    const add = (change: KeptChange<RowRecord>, before: ReadonlyMap<string, Fields>, id?: string) =>
      keepOnDevice(`${userId}/database_rows/${databaseId}`, {
        id: id ?? crypto.randomUUID(),
        change,
        before,
      })
    const stored = readStored(key)
    if (kind === 'unsaved-cells') {
      const { added, cells, before } = readObject(stored)
      add({ added: readList(added) as RowRecord[], changed: cellsOf(cells) }, cellsOf(before))
    }
    for (const each of kind === 'unsaved-sheet' ? readList(stored) : []) {
      const { id, change, inverse } = readObject(each)
      const { added, removed, cells, positions, ...along } = readObject(change)
      const changed = cellsOf(cells)
      for (const [row, position] of Object.entries(readObject(positions))) {
        // Cells { y: 1 } and position 7 of row r become { y: 1, position: 7 }; a row that only
        // moved gets an entry of its own.
        changed.set(row, { ...changed.get(row), position })
      }
      const rows = readList(added) as { id: string; data: Cells; position: number }[]
      add(
        {
          added: rows.map((row) => newRow(databaseId, row.id, row.data, row.position)),
          removed: readList(removed) as string[],
          changed,
          ...(Object.keys(along).length && { along }),
        },
        cellsOf(readObject(inverse).cells),
        String(id),
      )
    }
    // Comes last, so that an error while reading or queueing leaves the old entry in place.
    localStorage.removeItem(key)
  }
}

/** Sends what somebody typed into tables on their last visit, and the window could not store. */
export function sendKeptCells(userId: string): void {
  takeEarlier(userId)
  sendKept(cellRows, userId)
}
