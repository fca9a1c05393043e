/*
 * Gives tables one working form and changes them without touching the table passed in: each
 * operation returns a new one. Stored content comes in through the normalizing function, and the
 * result goes from one operation to the next. A merged cell keeps its spans in its top left place,
 * while the places it covers stay in the grid as hidden cells, so that indexes remain places.
 * Widths and heights are shares of a whole; adding and removing lines rescales them, while evening
 * out and moving an edge only shift them between lines.
 */
import { isObject, readList, readText } from '#lib/read.ts'

export interface TableCell {
  text: string
  /**
   * Left out when the cell takes one row; the same holds for columns.
   */
  rowSpan?: number
  colSpan?: number
  /** Covered by the merged cell above or before it. */
  hidden?: boolean
}

export interface TableContent {
  cells: TableCell[][]
  /** Each column's share of the width, and each row's of the height. */
  colWeights: number[]
  rowWeights: number[]
}

/** Cells from one corner to the other, whichever were taken first. */
export interface Block {
  fromRow: number
  toRow: number
  fromCol: number
  toCol: number
}

/**
 * Equal shares with a sum of 1: a count of 4 gives 0.25 four times.
 */
const even = (count: number) => Array.from({ length: count }, () => 1 / count)

export function tableFromRows(rows: readonly (readonly unknown[])[]): TableContent {
  const cells = rows.map((row) => row.map((text) => ({ text: readText(text, '') })))
  // The first row decides how many columns there are. Without one, or with an empty one, a single
  // column is assumed, so the weights are not empty.
  return { cells, colWeights: even(cells[0]?.length || 1), rowWeights: even(cells.length) }
}

const readCell = (stored: unknown): TableCell => {
  // A cell may be stored as a bare value instead of an object.
  if (!isObject(stored)) return { text: readText(stored, '') }
  const { text, rowSpan, colSpan, hidden } = stored
  // Spans are kept only above 1. A missing or unreadable one becomes NaN, fails the comparison and
  // is left out like a 1.
  return {
    text: readText(text, ''),
    ...(Number(rowSpan) > 1 && { rowSpan: Number(rowSpan) }),
    ...(Number(colSpan) > 1 && { colSpan: Number(colSpan) }),
    ...(hidden === true && { hidden: true }),
  }
}

/**
 * Weights count only as a full set: with one too few, or one that is no number, all of them are
 * replaced by equal shares. The copy keeps the stored list apart from the working one.
 */
const readWeights = (stored: unknown, count: number) =>
  Array.isArray(stored) &&
  stored.length === count &&
  stored.every((weight) => typeof weight === 'number')
    ? [...stored]
    : even(count)

/** A table as it is worked with: a copy, whatever form it was stored in. */
export function normalizeTableContent(content: Record<string, unknown>): TableContent {
  // Two forms are understood: `cells` with spans and weights, and `rows` of plain values.
  if (Array.isArray(content.cells)) {
    const cells = content.cells.map((row) => readList(row).map(readCell))
    return {
      cells,
      colWeights: readWeights(content.colWeights, cells[0]?.length || 1),
      rowWeights: readWeights(content.rowWeights, cells.length),
    }
  }
  const rows = readList(content.rows).map(readList)
  // Content without rows becomes an empty table of three by three.
  return tableFromRows(rows.length ? rows : Array.from({ length: 3 }, () => ['', '', '']))
}

export const inOrder = ({ fromRow, toRow, fromCol, toCol }: Block): Block => ({
  fromRow: Math.min(fromRow, toRow),
  toRow: Math.max(fromRow, toRow),
  fromCol: Math.min(fromCol, toCol),
  toCol: Math.max(fromCol, toCol),
})

const isIn = ({ fromRow, toRow, fromCol, toCol }: Block, row: number, col: number) =>
  row >= fromRow && row <= toRow && col >= fromCol && col <= toCol

/** One cell in place of many, with all that they say. */
export function mergeCells(table: TableContent, chosen: Block): TableContent {
  const block = inOrder(chosen)
  // Texts are gathered in reading order and empty ones skipped, so "A", "" and "B" become two
  // lines with no gap between them.
  const texts = table.cells.flatMap((row, r) =>
    row.flatMap(({ text }, c) => (isIn(block, r, c) && text ? text : [])),
  )
  // Both ends belong to the block, hence the 1: rows 1 to 3 span 3.
  const rowSpan = block.toRow - block.fromRow + 1
  const colSpan = block.toCol - block.fromCol + 1
  const cells = table.cells.map((row, r) =>
    row.map((cell, c): TableCell => {
      if (!isIn(block, r, c)) return cell
      if (r === block.fromRow && c === block.fromCol)
        return { text: texts.join('\n'), rowSpan, colSpan }
      // Its text already stands in the first cell, so keeping it here would bring it back a second
      // time after a split.
      return { text: '', hidden: true }
    }),
  )
  return { ...table, cells }
}

/** A merged cell as those that it covered. */
export function splitCell(table: TableContent, row: number, col: number): TableContent {
  const { rowSpan = 1, colSpan = 1 } = table.cells[row]?.[col] ?? {}
  const block = { fromRow: row, toRow: row + rowSpan - 1, fromCol: col, toCol: col + colSpan - 1 }
  // The new cells take over nothing but the text, which drops spans and the hidden mark. What was
  // merged stays in the first cell.
  const cells = table.cells.map((line, r) =>
    line.map((cell, c) => (isIn(block, r, c) ? { text: cell.text } : cell)),
  )
  return { ...table, cells }
}

/**
 * The average keeps the sum: 0.2, 0.4, 0.4 evened from 0 to 1 gives 0.3, 0.3, 0.4. A single line
 * is left as it is.
 */
const evened = (weights: readonly number[], from: number, to: number) => {
  const some = weights.slice(from, to + 1)
  const average = some.reduce((sum, weight) => sum + weight, 0) / some.length
  return weights.map((weight, i) => (i >= from && i <= to && some.length > 1 ? average : weight))
}

/** The chosen columns and rows as large as each other. */
export function evenOut(table: TableContent, chosen: Block): TableContent {
  const { fromRow, toRow, fromCol, toCol } = inOrder(chosen)
  return {
    ...table,
    colWeights: evened(table.colWeights, fromCol, toCol),
    rowWeights: evened(table.rowWeights, fromRow, toRow),
  }
}

/**
 * The smallest share that pulling an edge leaves to a line, 4% of the whole.
 */
const least = 0.04

/** Weights after the edge behind one of them was moved by a share of the whole; the pair's sum stays. */
export function moveEdge(weights: readonly number[], at: number, by: number): number[] {
  // There has to be a line after `at`; the last one has no edge behind it.
  const [first, second] = [weights[at]!, weights[at + 1]!]
  const sum = first + second
  // The first line is held to the minimum here, the second one below. For 0.5 and 0.5 moved by
  // 0.6, the first would be 1.1 and the second -0.1, so they become 0.96 and 0.04.
  let one = Math.max(least, first + by)
  if (sum - one < least) one = sum - least
  return weights.map((weight, i) => (i === at ? one : i === at + 1 ? sum - one : weight))
}

/** With one more row or column before a place. Merged cells that it would cut grow by it. */
export function addLine(table: TableContent, axis: 'row' | 'col', at: number): TableContent {
  const { cells } = table
  // The new line gets an equal share and the others shrink to make room. From 0.5 and 0.5 the
  // share is 1/3, and each old one becomes 0.5 * 2/3, also 1/3.
  const weightsWith = (weights: readonly number[]) => {
    const share = 1 / (weights.length + 1)
    return weights.map((weight) => weight * (1 - share)).toSpliced(at, 0, share)
  }
  const grown = cells.map((row, r) =>
    row.map((cell, c) => {
      const [place, span] = axis === 'row' ? [r, cell.rowSpan ?? 1] : [c, cell.colSpan ?? 1]
      // Only a cell that starts before the place and ends after it is cut. For a place of 1, a
      // cell at 0 with a span of 2 reaches 2 and grows to 3.
      if (place >= at || place + span <= at) return cell
      return axis === 'row' ? { ...cell, rowSpan: span + 1 } : { ...cell, colSpan: span + 1 }
    }),
  )
  const isCovered = (r: number, c: number) =>
    grown.some((row, gr) =>
      row.some(({ rowSpan = 1, colSpan = 1 }, gc) => {
        const block = { fromRow: gr, toRow: gr + rowSpan - 1, fromCol: gc, toCol: gc + colSpan - 1 }
        return rowSpan * colSpan > 1 && isIn(block, r, c)
      }),
    )
  const fresh = (r: number, c: number): TableCell =>
    isCovered(r, c) ? { text: '', hidden: true } : { text: '' }
  if (axis === 'row') {
    const line = (cells[0] ?? []).map((_, c) => fresh(at, c))
    return {
      ...table,
      cells: grown.toSpliced(at, 0, line),
      rowWeights: weightsWith(table.rowWeights),
    }
  }
  return {
    ...table,
    cells: grown.map((row, r) => row.toSpliced(at, 0, fresh(r, at))),
    colWeights: weightsWith(table.colWeights),
  }
}

/** Without some rows or columns. Merged cells that lie in them are taken apart first. */
export function removeLines(
  table: TableContent,
  axis: 'row' | 'col',
  from: number,
  to: number,
): TableContent {
  // Splitting comes before removing. If the first cell of a merged one went alone, its hidden
  // cells would stay behind with nothing to cover them.
  let next = table
  for (const [r, row] of table.cells.entries()) {
    for (const [c, { rowSpan = 1, colSpan = 1 }] of row.entries()) {
      const [start, span] = axis === 'row' ? [r, rowSpan] : [c, colSpan]
      // True when the cell's lines and the removed ones overlap: a cell in row 1 with a span of 2
      // is split when row 2 goes, since 1 <= 2 and 3 > 2.
      if (rowSpan * colSpan > 1 && start <= to && start + span > from) next = splitCell(next, r, c)
    }
  }
  const left = <T>(items: readonly T[]) => items.filter((_, i) => i < from || i > to)
  // Scales the rest back to a sum of 1: 0.5, 0.25, 0.25 without the first becomes 0.5, 0.5.
  const weightsLeft = (weights: readonly number[]) => {
    const some = left(weights)
    const sum = some.reduce((whole, weight) => whole + weight, 0)
    return some.map((weight) => weight / sum)
  }
  return axis === 'row'
    ? { ...next, cells: left(next.cells), rowWeights: weightsLeft(next.rowWeights) }
    : { ...next, cells: next.cells.map(left), colWeights: weightsLeft(next.colWeights) }
}
