import type { Page } from './pageTree.ts'

/** One row of the tree, with what its indent and its place in the list tell those who see them. */
export interface TreeLine {
  page: Page
  depth: number
  /** Nothing where no pages lie below it. */
  isUnfolded?: boolean
  /** Its place among the pages beside it, from 1. */
  place: number
  siblings: number
}

/** The rows of some pages and of all that is unfolded below them, from top to bottom. */
export function treeLines(
  top: readonly Page[],
  children: ReadonlyMap<string | null, readonly Page[]> = new Map(),
  unfolded: ReadonlySet<string> = new Set(),
): TreeLine[] {
  const lines: TreeLine[] = []
  const add = (pages: readonly Page[], depth: number) =>
    pages.forEach((page, index) => {
      const below = children.get(page.id)
      const isUnfolded = below && unfolded.has(page.id)
      lines.push({ page, depth, isUnfolded, place: index + 1, siblings: pages.length })
      if (isUnfolded) add(below, depth + 1)
    })
  add(top, 0)
  return lines
}
