import { readStored } from '#core/frame/useStoredValue.ts'
import type { Cells } from '#lib/databases/model.ts'
import { isObject, readList, readObject } from '#lib/read.ts'
import type { RowRecord } from './tableRecords.ts'
import type { CellsByRow } from './unsavedCells.ts'

/** What waits on this device until it is stored, with what stood in the cells before. */
interface Kept {
  added: readonly RowRecord[]
  cells: CellsByRow
  before: CellsByRow
}

/** Each window keeps its own, so that two on one table don't write over each other. */
const windowId = crypto.randomUUID()
const startOf = (userId: string) => `unsaved-cells/${userId}/`
const keyOf = (userId: string, databaseId: string) => `${startOf(userId)}${databaseId}/${windowId}`

/** False where the device has no room for it. */
export function keepOnDevice(userId: string, databaseId: string, kept: Kept): boolean {
  const { added, cells, before } = kept
  const stored = { added, cells: Object.fromEntries(cells), before: Object.fromEntries(before) }
  try {
    localStorage.setItem(keyOf(userId, databaseId), JSON.stringify(stored))
    return true
  } catch {
    // An older copy would bring back what was changed since.
    dropKept(userId, databaseId)
    return false
  }
}

export function dropKept(userId: string, databaseId: string): boolean {
  localStorage.removeItem(keyOf(userId, databaseId))
  return true
}

const keptKeys = (start: string) => Object.keys(localStorage).filter((key) => key.startsWith(start))

const readCells = (stored: unknown): [string, Cells][] =>
  Object.entries(readObject(stored)).map(([id, cells]) => [id, readObject(cells)])

/** Takes over what earlier windows left. */
export function takeKept(userId: string, databaseId: string): Kept | undefined {
  const keys = keptKeys(`${startOf(userId)}${databaseId}/`)
  if (keys.length === 0) return undefined
  const all = keys.map((key) => readObject(readStored(key)))
  const merged = (name: 'cells' | 'before') => {
    const cells = new Map<string, Cells>()
    for (const [id, more] of all.flatMap((one) => readCells(one[name]))) {
      cells.set(id, { ...cells.get(id), ...more })
    }
    return cells
  }
  const added = all.flatMap((one) => readList(one.added).filter(isObject)) as unknown as RowRecord[]
  const kept = { added, cells: merged('cells'), before: merged('before') }
  if (keepOnDevice(userId, databaseId, kept)) {
    for (const key of keys) if (key !== keyOf(userId, databaseId)) localStorage.removeItem(key)
  }
  return kept
}

/** The tables for which something waits. */
export const keptTables = (userId: string): Set<string> =>
  new Set(keptKeys(startOf(userId)).map((key) => key.slice(startOf(userId).length).split('/')[0]!))
