/*
 * Keeps a list of row ids under a storage key and hands back a sort that puts those rows first,
 * along with a toggle that adds or drops one id.
 */
import { useMemo } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { sortRows } from '#core/ui/sortRows.ts'
import { isObject, readList, readText } from '#lib/read.ts'

const readIds = (stored: unknown) => readList(stored).map((id) => readText(id, ''))

/** Rows that stay on top of their table on this device, whatever it is sorted by. */
export function usePins(key: string) {
  const [ids, setIds] = useStoredValue(key, readIds)
  return useMemo(() => {
    const pinned = new Set(ids)
    const arrange: typeof sortRows = (rows, value, direction) => {
      const sorted = sortRows(rows, value, direction)
      const isPinned = (row: unknown) => isObject(row) && pinned.has(readText(row.id, ''))
      // Both halves are filtered out of the sorted list, so pinned rows keep the chosen order
      // among themselves.
      return pinned.size === 0
        ? sorted
        : [...sorted.filter(isPinned), ...sorted.filter((row) => !isPinned(row))]
    }
    const toggle = (id: string) =>
      setIds(pinned.has(id) ? ids.filter((each) => each !== id) : [...ids, id])
    return { pinned, arrange, toggle }
  }, [ids, setIds])
}
