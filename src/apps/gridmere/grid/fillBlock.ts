import { fillCells } from '#lib/databases/fillCells.ts'
import { type Cells, cellOf } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import type { Block } from './cellMoves.ts'

export const isComputed = ({ type }: PropertyRecord) => type === 'formula' || type === 'rollup'

const { read, plainText } = ownWriting

const span = (from: number, to: number) =>
  Array.from({ length: Math.max(to - from + 1, 0) }, (_, n) => from + n)

/** The cells that a block gets when the part of it that is filled goes on into the rest. */
export function fillBlock(
  source: Block,
  target: Block,
  rows: readonly RowRecord[],
  columns: readonly PropertyRecord[],
): Map<string, Cells> {
  const cells = new Map<string, Cells>()
  const write = (row: RowRecord | undefined, into: PropertyRecord, value: unknown) => {
    if (!row || isComputed(into) || value === undefined) return
    cells.set(row.id, { ...cells.get(row.id), [into.id]: value })
  }
  const isUpwards = target.top < source.top
  for (const column of span(source.left, source.right)) {
    const property = columns[column]!
    const held = span(source.top, source.bottom).map(
      (row) => cellOf(rows[row]!, property.id) ?? null,
    )
    const places = isUpwards
      ? span(target.top, source.top - 1).reverse()
      : span(source.bottom + 1, target.bottom)
    const next = fillCells(isUpwards ? held.reverse() : held, places.length, isUpwards)
    for (const [n, place] of places.entries()) write(rows[place], property, next[n] ?? null)
  }
  // To the side each row goes on by itself: a neighbour takes the value as far as its column can.
  const isLeft = target.left < source.left
  const from = columns[isLeft ? source.left : source.right]!
  const sides = isLeft ? span(target.left, source.left - 1) : span(source.right + 1, target.right)
  for (const place of span(source.top, Math.min(source.bottom, rows.length - 1))) {
    const row = rows[place]!
    const value = cellOf(row, from.id) ?? null
    for (const side of sides) {
      const into = columns[side]!
      const isSame = into.type === from.type && typeof value !== 'object'
      const isChoice = ['select', 'multiselect', 'relation'].includes(into.type)
      write(row, into, isSame && !isChoice ? value : read(into, plainText(from, value)))
    }
  }
  return cells
}

/** Repeats the first row or column of a block in the others; one alone takes what stands before it. */
export function repeatEdge(
  block: Block,
  way: 'down' | 'right',
  rows: readonly RowRecord[],
  columns: readonly PropertyRecord[],
): Map<string, Cells> {
  const isDown = way === 'down'
  const isOne = isDown ? block.top === block.bottom : block.left === block.right
  const first = (isDown ? block.top : block.left) - (isOne ? 1 : 0)
  const cells = new Map<string, Cells>()
  if (first < 0) return cells
  for (const place of span(
    isDown ? first + 1 : block.top,
    Math.min(block.bottom, rows.length - 1),
  )) {
    for (const column of span(isDown ? block.left : first + 1, block.right)) {
      const into = columns[column]!
      const from = isDown ? into : columns[first]!
      if (isComputed(into)) continue
      const value = cellOf(rows[isDown ? first : place]!, from.id) ?? null
      const next = isDown ? value : read(into, plainText(from, value))
      const row = rows[place]!
      if (next !== undefined) cells.set(row.id, { ...cells.get(row.id), [into.id]: next })
    }
  }
  return cells
}
