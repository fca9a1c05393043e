import { readStored } from '#core/frame/useStoredValue.ts'
import { sameCell } from '#lib/databases/mergeCell.ts'
import { type Cells, cellOf, rowPlaces } from '#lib/databases/model.ts'
import type { RowRecord, SheetChange } from '#lib/databases/sheetChange.ts'
import { readList, readObject } from '#lib/read.ts'

/** A change that waits to be stored, with what stood there before it. */
export interface KeptChange {
  change: SheetChange
  inverse: SheetChange
}

/** Each window keeps its own, so that two on one table don't write over each other. */
const windowId = crypto.randomUUID()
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

/** Keeps on this device what can't be stored at the moment; an empty list removes it. */
export function keepChanges(
  userId: string,
  databaseId: string,
  waiting: readonly KeptChange[],
): void {
  const key = startOf(userId, databaseId) + windowId
  // An older copy would bring back what was changed since.
  localStorage.removeItem(key)
  if (waiting.length === 0) return
  const kept = waiting.map(({ change, inverse }) => ({
    change: write(change),
    inverse: write({ cells: inverse.cells }),
  }))
  try {
    localStorage.setItem(key, JSON.stringify(kept))
  } catch (error) {
    console.error('The device has no room for unsaved changes:', error)
  }
}

/** Takes over what earlier windows left. */
export function takeChanges(userId: string, databaseId: string): KeptChange[] {
  const start = startOf(userId, databaseId)
  const keys = Object.keys(localStorage).filter(
    (key) => key.startsWith(start) && !key.endsWith(windowId),
  )
  return keys.flatMap((key) => {
    const kept = readList(readStored(key)).map((each) => {
      const { change, inverse } = readObject(each)
      return { change: read(change), inverse: read(inverse) }
    })
    localStorage.removeItem(key)
    return kept
  })
}

/** The change without cells that somebody else changed while it waited: theirs are the later ones. */
export function withoutDisputed(
  { change, inverse }: KeptChange,
  rows: readonly RowRecord[],
): { change: SheetChange; disputed: number } {
  if (!change.cells) return { change, disputed: 0 }
  let disputed = 0
  const cells = new Map<string, Cells>()
  for (const [id, typed] of change.cells) {
    const row = rows[rowPlaces(rows).get(id) ?? -1]
    const agreed = Object.entries(typed).filter(
      ([key]) => row && sameCell(cellOf(row, key) ?? null, inverse.cells?.get(id)?.[key] ?? null),
    )
    disputed += Object.keys(typed).length - agreed.length
    if (agreed.length) cells.set(id, Object.fromEntries(agreed))
  }
  return { change: { ...change, cells }, disputed }
}
