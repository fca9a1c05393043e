import { expect, it } from 'vitest'
import type { Page } from './pageTree.ts'
import { treeLines } from './treeLines.ts'

it('lists what is unfolded below its page, and tells the place among the pages beside it', () => {
  const page = (id: string, parent_id: string | null = null) => ({ id, parent_id }) as Page
  const pages = [page('a'), page('b'), page('a1', 'a'), page('a2', 'a'), page('a2x', 'a2')]
  const children = Map.groupBy(pages, ({ parent_id }) => parent_id)
  const lines = (...unfolded: string[]) =>
    treeLines(children.get(null)!, children, new Set(unfolded)).map((line) =>
      [line.page.id, line.depth, line.isUnfolded, `${line.place}/${line.siblings}`].join(' '),
    )
  // What is unfolded below a folded page waits there.
  expect(lines('a2')).toEqual(['a 0 false 1/2', 'b 0  2/2'])
  expect(lines('a', 'a2')).toEqual([
    'a 0 true 1/2',
    'a1 1  1/2',
    'a2 1 true 2/2',
    'a2x 2  1/1',
    'b 0  2/2',
  ])
})
