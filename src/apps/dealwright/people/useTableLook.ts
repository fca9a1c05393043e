import { useMemo } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { Sort } from '#core/ui/DataTable.tsx'
import { isObject, readList, readOneOf, readText } from '#lib/read.ts'

interface TableLook {
  /** Undefined until somebody chose: then the columns follow the room. */
  hidden?: string[]
  sort: Sort
}

/** The columns and order in which a table was left on this device. */
export function useTableLook(key: string, usual: Sort) {
  const [look, setLook] = useStoredValue(key, (stored): TableLook => {
    const { hidden, sort } = isObject(stored) ? stored : {}
    return {
      hidden: Array.isArray(hidden) ? readList(hidden).map((id) => readText(id, '')) : undefined,
      sort: isObject(sort)
        ? {
            column: readText(sort.column, usual.column),
            direction: readOneOf(sort.direction, ['asc', 'desc'] as const, usual.direction),
          }
        : usual,
    }
  })
  const hidden = useMemo(() => look.hidden && new Set(look.hidden), [look.hidden])
  return {
    defaultSort: look.sort,
    onSort: (sort: Sort) => setLook({ ...look, sort }),
    hiding: {
      hidden,
      onHide: (next: ReadonlySet<string>) => setLook({ ...look, hidden: [...next] }),
    },
  }
}
