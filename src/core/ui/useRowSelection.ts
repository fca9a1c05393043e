import { useCallback, useMemo, useRef, useState } from 'react'

export interface RowSelection {
  selected: ReadonlySet<string>
  /** Flips one row, or with `range` gives all rows since the last flip its state. `ids` is the order shown. */
  toggle: (id: string, ids: readonly string[], range?: boolean) => void
  select: (ids: Iterable<string>) => void
  clear: () => void
}

/** The selected rows, by their ids, so that the choice survives a refresh and a new order. `first` are those it begins with. */
export function useRowSelection(first?: () => Iterable<string>): RowSelection {
  const [selected, setSelected] = useState<ReadonlySet<string>>(() => new Set(first?.()))
  const anchor = useRef<string>(undefined)

  const toggle = useCallback((id: string, ids: readonly string[], range = false) => {
    const from = range && anchor.current !== undefined ? ids.indexOf(anchor.current) : -1
    const to = ids.indexOf(id)
    setSelected((current) => {
      const next = new Set(current)
      const choose = from < 0 ? !current.has(id) : current.has(ids[from]!)
      const changed = from < 0 ? [id] : ids.slice(Math.min(from, to), Math.max(from, to) + 1)
      for (const each of changed) {
        if (choose) next.add(each)
        else next.delete(each)
      }
      return next
    })
    if (from < 0) anchor.current = id
  }, [])

  const select = useCallback((ids: Iterable<string>) => {
    setSelected(new Set(ids))
    anchor.current = undefined
  }, [])
  const clear = useCallback(() => select([]), [select])

  return useMemo(() => ({ selected, toggle, select, clear }), [selected, toggle, select, clear])
}
