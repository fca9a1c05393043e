import { useMemo } from 'react'
import type { Column } from '#core/ui/DataTable.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'

/**
 * A phone shows two columns before it has to be scrolled: there they are who or what a row is about, and its
 * amount, the last one that isn't hidden.
 */
export function usePhoneColumns<Row>(columns: Column<Row>[], about: string): Column<Row>[] {
  const isPhone = useMediaQuery('(max-width: 640px)')
  return useMemo(() => {
    const amount = columns.findLast(({ align, hidden }) => align === 'right' && !hidden)
    if (!isPhone || !amount) return columns
    const place = (column: Column<Row>) => (column.id === about ? 0 : column === amount ? 1 : 2)
    return columns.toSorted((a, b) => place(a) - place(b))
  }, [columns, about, isPhone])
}
