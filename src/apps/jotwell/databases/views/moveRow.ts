import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { byPosition, type RowRecord, tableRows } from '../tableRecords.ts'

type Placed = Pick<RowRecord, 'id' | 'position'>

/**
 * The places that rows get when one moves to an index among others, which stand in their order. Only those
 * that it passes change, with the places they have among them, so that rows of other columns stay put.
 */
export function placesAfterMove(
  others: readonly Placed[],
  moved: Placed,
  index: number,
): Map<string, number> {
  const before = [...others, moved].sort((a, b) => a.position - b.position)
  const after = others.toSpliced(index, 0, moved)
  const changed = after.flatMap((row, at) => (row.id === before[at]!.id ? [] : at))
  const [first, last] = [changed[0], changed.at(-1)]
  const places = new Map<string, number>()
  if (first === undefined || last === undefined) return places
  // Rows that share a place, as after two moves at once, are drawn apart.
  let least = after[first - 1]?.position ?? Number.NEGATIVE_INFINITY
  for (let at = first; at < after.length; at += 1) {
    const { id, position } = after[at]!
    const place = Math.max(before[at]!.position, least + 1)
    if (at > last && place === position) break
    if (place !== position) places.set(id, place)
    least = place
  }
  return places
}

/** Stores new places of rows and shows them at once. */
export function placeRows(databaseId: string, places: ReadonlyMap<string, number>): void {
  if (places.size === 0) return
  void write({
    run: () =>
      callDatabase('place_rows', {
        p_database_id: databaseId,
        p_places: Object.fromEntries(places),
      }),
    changes: [],
    failure: 'Failed to reorder rows',
    expect: {
      key: tableRows(databaseId).queryKey,
      update: (rows) =>
        (rows as RowRecord[] | undefined)
          ?.map((row) => {
            const position = places.get(row.id)
            return position === undefined ? row : { ...row, position }
          })
          .sort(byPosition),
    },
  })
}
