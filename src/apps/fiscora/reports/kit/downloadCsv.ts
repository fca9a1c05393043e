import { saveTextFile } from '#core/files/saveTextFile.ts'
import { type CsvCell, writeCsv } from '#lib/csv.ts'

type Fields = Readonly<Record<string, CsvCell | readonly unknown[] | object>>

/**
 * Rows under the names of the first one's fields. The database hands fields over in an order of its
 * own, so those named come first, in theirs.
 */
export function reportCsv(rows: readonly Fields[], first: readonly string[] = []): string {
  const keys = [...new Set([...first, ...Object.keys(rows[0] ?? {})])]
  const cellOf = (value: unknown): CsvCell =>
    typeof value === 'object' && value !== null ? JSON.stringify(value) : (value as CsvCell)
  return writeCsv([keys, ...rows.map((row) => keys.map((key) => cellOf(row[key])))], {
    byteOrderMark: true,
  })
}

/** Nothing is saved where there are no rows. */
export function downloadCsv(
  filename: string,
  rows: readonly object[],
  first?: readonly string[],
): void {
  if (rows.length > 0) saveTextFile(filename, reportCsv(rows as readonly Fields[], first))
}
