/*
 * Checks order, labels and paths of `folderTree`.
 */
import { expect, it } from 'vitest'
import { folderTree } from './folderTree.ts'

it('names folders by what they lie in, also where two lie in each other', () => {
  const folder = (id: string, name: string, parent_id: string | null = null) => ({
    id,
    name,
    parent_id,
  })
  // The child comes before its parent, and `x` lies in itself, which must end after one step.
  const tree = folderTree([folder('b', 'Calls', 'a'), folder('a', 'Sales'), folder('x', 'X', 'x')])
  expect(tree.map(({ label }) => label)).toEqual(['Sales', 'Sales / Calls', 'X'])
  expect(tree[1]!.path).toEqual(['a', 'b'])
})
