import { matchesSearch } from '#lib/text.ts'

/** A column that people can narrow: a text by its words, a figure or a day by its bounds. */
export interface FilteredColumn<Row> {
  id: string
  label: string
  kind: 'text' | 'number' | 'day'
  of: (row: Row) => string | number | undefined
}

export interface Bounds {
  words?: string
  from?: string
  to?: string
}
export type ColumnFilters = Readonly<Record<string, Bounds>>

export const isNarrowed = ({ words, from, to }: Bounds = {}): boolean =>
  Boolean(words?.trim() || from || to)

/** The rows that fit all columns. One without a figure or a day lies within no bounds. */
export function filterByColumns<Row>(
  rows: readonly Row[],
  columns: readonly FilteredColumn<Row>[],
  filters: ColumnFilters,
): readonly Row[] {
  const narrowed = columns.filter(({ id }) => isNarrowed(filters[id]))
  if (narrowed.length === 0) return rows
  return rows.filter((row) =>
    narrowed.every(({ id, kind, of }) => {
      const { words = '', from, to } = filters[id]!
      const value = of(row)
      if (kind === 'text') return matchesSearch(words, [String(value ?? '')])
      if (value === undefined || value === '') return false
      const bound = (typed: string) => (kind === 'number' ? Number(typed) : typed)
      return (!from || value >= bound(from)) && (!to || value <= bound(to))
    }),
  )
}
