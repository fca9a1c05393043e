import { useCallback, useMemo, useRef, useState } from 'react'

/**
 * The selected rows of a sheet or cards of a board, by their ids. The caller says in which order they stand
 * and which clicks select.
 */
export function useRowSelection() {
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(new Set())
  /** The id last toggled or reached, from which a range begins. */
  const anchor = useRef<string>(undefined)

  const toggleSelection = useCallback((id: string) => {
    anchor.current = id
    setSelectedIds((held) => {
      const next = new Set(held)
      if (!next.delete(id)) next.add(id)
      return next
    })
  }, [])

  const handleSelect = useCallback(
    (id: string, orderedIds: readonly string[], event?: { shiftKey: boolean }) => {
      const from = event?.shiftKey && anchor.current ? orderedIds.indexOf(anchor.current) : -1
      const to = orderedIds.indexOf(id)
      if (from < 0 || to < 0) return toggleSelection(id)
      anchor.current = id
      const range = orderedIds.slice(Math.min(from, to), Math.max(from, to) + 1)
      setSelectedIds((held) => new Set([...held, ...range]))
    },
    [toggleSelection],
  )

  const selectAll = useCallback((ids: readonly string[]) => {
    anchor.current = undefined
    setSelectedIds(new Set(ids))
  }, [])
  const clearSelection = useCallback(() => selectAll([]), [selectAll])

  return useMemo(
    () => ({
      selectedIds,
      selectedCount: selectedIds.size,
      isSelected: (id: string) => selectedIds.has(id),
      toggleSelection,
      handleSelect,
      selectAll,
      clearSelection,
    }),
    [selectedIds, toggleSelection, handleSelect, selectAll, clearSelection],
  )
}

export type RowSelection = ReturnType<typeof useRowSelection>
