import { clamp } from '#lib/number.ts'

export interface CellPlace {
  row: number
  column: number
}

export interface Block {
  top: number
  bottom: number
  left: number
  right: number
}

export const blockOf = (a: CellPlace, b: CellPlace): Block => ({
  top: Math.min(a.row, b.row),
  bottom: Math.max(a.row, b.row),
  left: Math.min(a.column, b.column),
  right: Math.max(a.column, b.column),
})

interface Field {
  rows: number
  columns: number
  /** How many rows a page has. */
  page: number
  isFilled: (place: CellPlace) => boolean
}

/** The end of the run of filled cells, or the next filled one, or the table's edge. */
function edgeFrom(from: CellPlace, down: number, right: number, field: Field): CellPlace {
  const isInside = ({ row, column }: CellPlace) =>
    row >= 0 && row < field.rows && column >= 0 && column < field.columns
  const next = ({ row, column }: CellPlace) => ({ row: row + down, column: column + right })
  let at = next(from)
  if (!isInside(at)) return from
  const isRun = field.isFilled(from) && field.isFilled(at)
  while (isInside(next(at)) && (isRun ? field.isFilled(next(at)) : !field.isFilled(at)))
    at = next(at)
  return at
}

const steps: Record<string, readonly [down: number, right: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}

/** Where a key leads from a cell; nothing for keys that don't move. */
export function destinationOf(
  { key, ctrlKey, metaKey }: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>,
  from: CellPlace,
  field: Field,
): CellPlace | undefined {
  const isFar = ctrlKey || metaKey
  const last = Math.max(field.rows - 1, 0)
  const step = steps[key]
  if (step) {
    if (isFar) return edgeFrom(from, ...step, field)
    return { row: from.row + step[0], column: from.column + step[1] }
  }
  // With Ctrl they lead from tab to tab.
  if (isFar && key.startsWith('Page')) return undefined
  switch (key) {
    case 'Home':
      return { row: isFar ? 0 : from.row, column: 0 }
    case 'End':
      return { row: isFar ? last : from.row, column: field.columns - 1 }
    case 'PageUp':
      return { row: clamp(from.row - field.page, 0, last), column: from.column }
    case 'PageDown':
      return { row: clamp(from.row + field.page, 0, last), column: from.column }
  }
}
