import { expect, it } from 'vitest'
import { mergeCell } from './mergeCell.ts'

it.each([
  ['only typed here', 'a', 'b', 'a', 'b'],
  ['changed by others, and here back to what it was', 'a', 'a', 'c', 'c'],
  ['the same on both sides', null, 'b', 'b', 'b'],
  [
    'links added on both sides and one taken out',
    ['x', 'y'],
    ['y', 'own'],
    ['x', 'y', 'theirs'],
    ['y', 'theirs', 'own'],
  ],
  ['a list that both emptied in part', ['x', 'y'], ['x'], ['y'], null],
  [
    'files whose keys stand in another order',
    [{ name: 'a', url: 'b' }],
    ['c'],
    [{ url: 'b', name: 'a' }],
    ['c'],
  ],
])('brings a cell together: %s', (_, before, own, theirs, cell) => {
  expect(mergeCell(before, own, theirs)).toEqual({ cell })
})

it('leaves the choice to people where both wrote something else', () => {
  expect(mergeCell('a', 'b', 'c')).toBeUndefined()
  expect(mergeCell(undefined, 5, null)).toEqual({ cell: 5 })
})
