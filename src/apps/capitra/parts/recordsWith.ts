/*
 * Wraps records so that the list is narrowed to fixed values and additions carry them, while
 * everything else passes through as it was.
 */
import type { Entry, RegisterRecords } from '#core/registers/register.ts'
import { rememberLast } from '#lib/rememberLast.ts'

/** Of a list only the entries with these values, which a new one gets too. */
export function recordsWith<Row extends Entry>(
  records: RegisterRecords<Row>,
  values: Partial<Row>,
): RegisterRecords<Row> {
  const wanted = Object.entries(values) as [keyof Row, unknown][]
  const fitting = rememberLast((rows: Row[]) =>
    rows.filter((row) => wanted.every(([key, value]) => row[key] === value)),
  )
  return {
    ...records,
    // Data that is still undefined stays so, and doesn't become an empty list.
    useList(scopeId) {
      const list = records.useList(scopeId)
      const rows = fitting(list.rows)
      return { ...list, rows, query: { ...list.query, data: list.query.data && rows } }
    },
    // `values` come last, so that a row can't replace them and miss this list.
    add: (row: object) => records.add({ ...row, ...values } as never),
  }
}
