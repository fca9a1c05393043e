import { useMemo, useRef } from 'react'
import { rowPlaces } from '#lib/databases/model.ts'
import type { KeptRow } from './keptChange.ts'

/**
 * Rows on screen, with the one in which somebody writes at its place: it may have been deleted, or left the filter, and
 * the next letter mustn't reach the row below. `id` names it until they leave it.
 */
export function useHeldRow<Row extends KeptRow>(
  rows: readonly Row[],
  id: string | undefined,
): readonly Row[] {
  const held = useRef<{ row: Row; place: number }>(undefined)
  return useMemo(() => {
    const place = id === undefined ? undefined : rowPlaces(rows).get(id)
    if (place !== undefined) held.current = { row: rows[place]!, place }
    const before = held.current
    if (place !== undefined || !before || before.row.id !== id) return rows
    return rows.toSpliced(before.place, 0, before.row)
  }, [rows, id])
}
