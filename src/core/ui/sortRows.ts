export type SortValue = string | number | boolean | null | undefined
export type SortDirection = 'asc' | 'desc'

const words = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

function compare(a: NonNullable<SortValue>, b: NonNullable<SortValue>): number {
  return typeof a === 'string' && typeof b === 'string'
    ? words.compare(a, b)
    : Number(a) - Number(b)
}

/** Rows by a value of each; equal ones keep their order, and those without a value come last. */
export function sortRows<Row>(
  rows: readonly Row[],
  sortValue: (row: Row) => SortValue,
  direction: SortDirection,
): Row[] {
  const sign = direction === 'asc' ? 1 : -1
  return rows
    .map((row) => ({ row, value: sortValue(row) }))
    .sort((a, b) => {
      const blankA = a.value == null || a.value === ''
      const blankB = b.value == null || b.value === ''
      if (blankA || blankB) return Number(blankA) - Number(blankB)
      return sign * compare(a.value!, b.value!)
    })
    .map(({ row }) => row)
}
