import { isObject, readList } from '#lib/read.ts'

export interface TableCell {
  text: string
  fill?: string
  color?: string
  bold?: boolean
  rowSpan?: number
  colSpan?: number
}

/** A cell is a text, or knows more about itself. */
export function readCell(cell: unknown): TableCell {
  if (!isObject(cell)) return { text: cell === null || cell === undefined ? '' : String(cell) }
  const { text, value, fill, color, bold, rowSpan, colSpan } = cell
  return {
    text: String(text ?? value ?? ''),
    ...(typeof fill === 'string' && { fill }),
    ...(typeof color === 'string' && { color }),
    ...(bold === true && { bold }),
    ...(typeof rowSpan === 'number' && rowSpan > 1 && { rowSpan }),
    ...(typeof colSpan === 'number' && colSpan > 1 && { colSpan }),
  }
}

export const readRows = (rows: unknown): TableCell[][] =>
  readList(rows).map((row) =>
    (Array.isArray(row) ? row : isObject(row) ? Object.values(row) : [row]).map(readCell),
  )

/** The stored rows with one text in place of another; all else about the cell stays. */
export const withCellText = (rows: unknown, at: number, column: number, text: string): unknown[] =>
  readList(rows).map((row, i) =>
    i === at
      ? readList(row).map((cell, j) =>
          j === column ? (isObject(cell) ? { ...cell, text } : text) : cell,
        )
      : row,
  )
