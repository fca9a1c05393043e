import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'

/** Keeps the rows above the given one in view, on every sheet of a written workbook that has such a row. */
export function freezeHeaderPanes(
  bytes: Uint8Array,
  freezeRows: readonly (number | undefined)[],
): Uint8Array {
  if (!freezeRows.some(Boolean)) return bytes
  const parts = unzipSync(bytes)
  freezeRows.forEach((row, i) => {
    const path = `xl/worksheets/sheet${i + 1}.xml`
    const part = parts[path]
    if (row && part) parts[path] = strToU8(withPane(strFromU8(part), row))
  })
  // By its own clock, a file would differ from one made of the same figures a moment later.
  return zipSync(parts, { mtime: new Date(2000, 0, 1) })
}

function withPane(sheet: string, row: number): string {
  const pane = `<pane ySplit="${row - 1}" topLeftCell="A${row}" activePane="bottomLeft" state="frozen"/>`
  return sheet.replace(/<sheetView(\s[^>]*?)?(\/?)>/, (_, attributes = '', end) =>
    end ? `<sheetView${attributes}>${pane}</sheetView>` : `<sheetView${attributes}>${pane}`,
  )
}
