import { saveTextFile } from '#core/files/saveTextFile.ts'
import { type CsvCell, writeCsv } from '#lib/csv.ts'

type Fields = Readonly<Record<string, CsvCell | readonly unknown[] | object>>

/** Rows as they came, under the names of the first one's fields. Nothing is saved where there are none. */
export function reportCsv(rows: readonly Fields[]): string {
  const keys = Object.keys(rows[0] ?? {})
  const cellOf = (value: unknown): CsvCell =>
    typeof value === 'object' && value !== null ? JSON.stringify(value) : (value as CsvCell)
  return writeCsv([keys, ...rows.map((row) => keys.map((key) => cellOf(row[key])))])
}

export function downloadCsv(filename: string, rows: readonly object[]): void {
  if (rows.length > 0) saveTextFile(filename, reportCsv(rows as readonly Fields[]))
}
