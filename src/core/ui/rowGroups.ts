import type { ReactNode } from 'react'
import type { SortValue } from './sortRows.ts'

interface Groups<Row> {
  by: (row: Row) => SortValue
  head: (rows: readonly Row[]) => ReactNode
}

/** What stands above the first row of each group, by that row's index and in order. */
export type GroupHeads = ReadonlyMap<number, ReactNode>

const none: GroupHeads = new Map()

/** For rows that already lie together. */
export function groupHeads<Row>(rows: readonly Row[], groups: Groups<Row> | undefined): GroupHeads {
  if (!groups) return none
  const heads = new Map<number, ReactNode>()
  let first = 0
  for (let end = 1; end <= rows.length; end += 1) {
    if (end < rows.length && groups.by(rows[end]!) === groups.by(rows[first]!)) continue
    heads.set(first, groups.head(rows.slice(first, end)))
    first = end
  }
  return heads
}

/** How many heads stand above a row, its own included. */
export function countUpTo(heads: GroupHeads, index: number): number {
  let count = 0
  for (const first of heads.keys()) {
    if (first > index) break
    count += 1
  }
  return count
}
