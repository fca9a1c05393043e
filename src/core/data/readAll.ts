import { dataOf } from './errors.ts'

/** The most rows that one answer of the backend holds. */
export const rowLimit = 1000

interface Page<T> {
  data: T[] | null
  error: unknown
}

/**
 * Reads a list past the row limit. The query must end its order with a unique column ("id"),
 * or rows are lost and doubled between pages.
 */
export async function readAll<T>(
  page: (from: number, to: number) => PromiseLike<Page<T>>,
): Promise<T[]> {
  const rows: T[] = []
  for (;;) {
    const next = dataOf(await page(rows.length, rows.length + rowLimit - 1)) ?? []
    rows.push(...next)
    if (next.length < rowLimit) return rows
  }
}
