import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { ColumnLook } from '#core/ui/columnLook.ts'
import type { Sort } from '#core/ui/DataTable.tsx'
import { isObject, readList, readNumber, readOneOf, readText } from '#lib/read.ts'

interface TableLook {
  columns: ColumnLook
  sort: Sort
}

const readIds = (stored: unknown) => readList(stored).map((id) => readText(id, ''))

/** The columns and order in which a table was left on this device. */
export function useTableLook(key: string, usual: Sort) {
  const [look, setLook] = useStoredValue(key, (stored): TableLook => {
    const { columns, sort } = isObject(stored) ? stored : {}
    const { hidden, order, widths } = isObject(columns) ? columns : {}
    return {
      columns: {
        hidden: Array.isArray(hidden) ? readIds(hidden) : undefined,
        order: readIds(order),
        widths: Object.fromEntries(
          Object.entries(isObject(widths) ? widths : {})
            .map(([id, width]) => [id, readNumber(width, 0)] as const)
            .filter(([, width]) => width > 0),
        ),
      },
      sort: isObject(sort)
        ? {
            column: readText(sort.column, usual.column),
            direction: readOneOf(sort.direction, ['asc', 'desc'] as const, usual.direction),
          }
        : usual,
    }
  })
  return {
    defaultSort: look.sort,
    onSort: (sort: Sort) => setLook({ ...look, sort }),
    look: look.columns,
    onLook: (columns: ColumnLook) => setLook({ ...look, columns }),
  }
}
