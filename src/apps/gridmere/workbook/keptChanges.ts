import { readStored } from '#core/frame/useStoredValue.ts'
import { sameCell } from '#lib/databases/mergeCell.ts'
import { type Cells, cellOf, rowPlaces } from '#lib/databases/model.ts'
import type { RowRecord, SheetChange } from '#lib/databases/sheetChange.ts'
import { readList, readObject, readText } from '#lib/read.ts'

/** A change that waits to be stored, with what stood there before it. */
export interface KeptChange {
  /** The same for each attempt: a part of it may have arrived. */
  id: string
  change: SheetChange
  inverse: SheetChange
}

const startOf = (userId: string, databaseId: string) => `unsaved-sheet/${userId}/${databaseId}/`

const write = ({ cells, positions, ...change }: SheetChange) => ({
  ...change,
  ...(cells && { cells: Object.fromEntries(cells) }),
  ...(positions && { positions: Object.fromEntries(positions) }),
})
function read(stored: unknown): SheetChange {
  const { cells, positions, ...change } = readObject(stored)
  return {
    ...change,
    ...(cells !== undefined && { cells: new Map(Object.entries(cells as Record<string, Cells>)) }),
    ...(positions !== undefined && {
      positions: new Map(Object.entries(positions as Record<string, number>)),
    }),
  }
}

/**
 * Keeps on this device what can't be stored at the moment; an empty list removes it. Each keeper has a list of
 * its own, so that two windows on one table don't write over each other.
 */
export function keepChanges(
  userId: string,
  databaseId: string,
  keeper: string,
  waiting: readonly KeptChange[],
): void {
  const key = startOf(userId, databaseId) + keeper
  // An older copy would bring back what was changed since.
  localStorage.removeItem(key)
  if (waiting.length === 0) return
  const kept = waiting.map(({ id, change, inverse }) => ({
    id,
    change: write(change),
    inverse: write({ cells: inverse.cells }),
  }))
  try {
    localStorage.setItem(key, JSON.stringify(kept))
  } catch (error) {
    console.error('The device has no room for unsaved changes:', error)
  }
}

/** Takes over what others left: earlier windows, and this one before its user signed out. */
export function takeChanges(userId: string, databaseId: string, keeper: string): KeptChange[] {
  const start = startOf(userId, databaseId)
  const keys = Object.keys(localStorage).filter(
    (key) => key.startsWith(start) && !key.endsWith(keeper),
  )
  return keys.flatMap((key) => {
    const kept = readList(readStored(key)).map((each) => {
      const { id, change, inverse } = readObject(each)
      return {
        id: readText(id, crypto.randomUUID()),
        change: read(change),
        inverse: read(inverse),
      }
    })
    localStorage.removeItem(key)
    return kept
  })
}

/** The change without cells that somebody else changed while it waited: theirs are the later ones. */
export function withoutDisputed(
  { change, inverse }: Omit<KeptChange, 'id'>,
  rows: readonly RowRecord[],
): { change: SheetChange; disputed: number } {
  if (!change.cells) return { change, disputed: 0 }
  let disputed = 0
  const cells = new Map<string, Cells>()
  for (const [id, typed] of change.cells) {
    const row = rows[rowPlaces(rows).get(id) ?? -1]
    const now = (key: string) => (row && cellOf(row, key)) ?? null
    // It may have arrived although its answer didn't.
    const missing = Object.entries(typed).filter(([key, cell]) => !sameCell(now(key), cell ?? null))
    const agreed = missing.filter(
      ([key]) => row && sameCell(now(key), inverse.cells?.get(id)?.[key] ?? null),
    )
    disputed += missing.length - agreed.length
    if (agreed.length) cells.set(id, Object.fromEntries(agreed))
  }
  return { change: { ...change, cells }, disputed }
}
