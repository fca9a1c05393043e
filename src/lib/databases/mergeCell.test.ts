/*
 * Pins down how a cell that two people changed becomes one, with the arguments in the order
 * before, own, theirs. The table covers merges that have an answer, and the later tests cover
 * those left undecided and lists merged by position.
 */
import { expect, it } from 'vitest'
import { mergeCell, mergePlaces } from './mergeCell.ts'

it.each([
  ['only typed here', 'a', 'b', 'a', 'b'],
  ['changed by others, and here back to what it was', 'a', 'a', 'c', 'c'],
  ['the same on both sides', null, 'b', 'b', 'b'],
  [
    'a moment that the database writes in its own way',
    '2027-01-02T10:00:00.120Z',
    null,
    '2027-01-02T10:00:00.12+00:00',
    null,
  ],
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
  // Undefined is the answer for a conflict. With no earlier value and null from the others, their
  // side counts as unchanged, so 5 stands.
  expect(mergeCell('a', 'b', 'c')).toBeUndefined()
  expect(mergeCell(undefined, 5, null)).toEqual({ cell: 5 })
})

it('merges lists whose places mean something place by place', () => {
  const line = [
    [0, 0],
    [5, 5],
  ]
  // Place 0 is merged number by number: 0 to 1 here and 0 to 2 there give [1, 2].
  expect(
    mergePlaces(
      line,
      [
        [1, 0],
        [5, 5],
      ],
      [
        [0, 2],
        [5, 9],
      ],
    ),
  ).toEqual({
    cell: [
      [1, 2],
      [5, 9],
    ],
  })
  // The first number became 1 here and 2 there, and one unsettled place leaves the whole list
  // undecided.
  expect(
    mergePlaces(
      line,
      [
        [1, 0],
        [5, 5],
      ],
      [
        [2, 0],
        [5, 5],
      ],
    ),
  ).toBeUndefined()
  // Three points against two can't be paired by position.
  expect(
    mergePlaces(
      line,
      [
        [1, 0],
        [5, 5],
      ],
      [...line, [9, 9]],
    ),
  ).toBeUndefined()
})
