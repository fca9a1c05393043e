import { readTabs } from '#lib/databases/clipboard.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { describeColumn, isUntouched, openImportReading, type ReadImport } from './planImport.ts'

/**
 * A table that is pasted into a tab in which nobody has written yet, read as a file is: with its headings and the kinds
 * of its columns. Nothing where the first line may be one of the others.
 */
export function readPastedTable(
  text: string,
  properties: readonly PropertyRecord[],
  rows: readonly RowRecord[],
): ReadImport | undefined {
  if (!isUntouched(properties, rows)) return undefined
  const lines = readTabs(text)
  const [headers = [], ...below] = lines
  const names = new Set(headers.map((header) => header.trim()))
  if (below.length === 0 || headers.length < 2 || names.size < headers.length || names.has('')) {
    return undefined
  }
  const conventions = ownWriting.conventionsOf(lines)
  const columns = headers.map((header, place) => {
    const cells = below.map((line) => line[place] ?? '')
    return { header, target: 'new', ...describeColumn(cells, header, conventions) }
  })
  // Headings name what stands below them, and are no number, day or address themselves.
  const isHeading = (header: string) => describeColumn([header], '', conventions).type === 'text'
  if (columns.every(({ type }) => type === 'text') || !headers.every(isHeading)) return undefined
  const read = openImportReading({ rows: lines, headerRow: 0, columns, properties, conventions })
  for (const [place, line] of below.entries()) read.readRow(line, place + 2)
  return read
}
