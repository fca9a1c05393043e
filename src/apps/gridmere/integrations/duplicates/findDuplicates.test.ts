import { expect, it } from 'vitest'
import {
  compareRowsForDuplicates,
  type DuplicateMatchConfig,
  editDistance,
  findDuplicateGroups,
  mergeDuplicateRows,
} from './findDuplicates.ts'

const config: DuplicateMatchConfig = {
  propertyIds: ['name'],
  matchType: 'fuzzy',
  caseSensitive: false,
  ignoreWhitespace: true,
  fuzzyThreshold: 0.8,
}
const rowsOf = (...names: string[]) => names.map((name, n) => ({ id: String(n), data: { name } }))
const idsOf = (groups: ReturnType<typeof findDuplicateGroups>) =>
  groups.map(({ rows }) => rows.map(({ id }) => id).join())

it('compares each row with the first of a group alone', () => {
  const distances = [
    ['flaw', 'lawn', 2],
    ['', 'abc', 3],
    ['same', 'same', 0],
    ['kitten', 'sitting', 3],
  ] as const
  for (const [a, b, distance] of distances) expect(editDistance(a, b)).toBe(distance)

  const exact = { ...config, matchType: 'exact' as const }
  const mails = rowsOf('Ann@x.example', 'ben@x.example', 'ann@X.example ')
  expect(findDuplicateGroups(mails, exact)).toMatchObject([
    { rows: [{ id: '0' }, { id: '2' }], matchScore: 1 },
  ])
  // The third resembles the second, but not the first.
  expect(
    idsOf(findDuplicateGroups(rowsOf('abcdefghij', 'abcdefghXY', 'abcdefZZXY'), config)),
  ).toEqual(['0,1'])
})

it('misses no pair by looking at a part of them only', () => {
  let seed = 7
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647
    return seed % below
  }
  const letter = () => 'abcde'[random(5)]!
  const names: string[] = []
  for (let n = 0; n < 300; n += 1) {
    const text = Array.from({ length: 3 + random(14) }, letter)
    names.push(text.join(''))
    text.splice(random(text.length), random(2), letter())
    names.push(text.join(''))
  }
  const rows = rowsOf(...names)
  for (const fuzzyThreshold of [0.7, 0.85]) {
    const own = { ...config, fuzzyThreshold }
    const left = [...rows]
    const expected: string[] = []
    while (left.length) {
      const anchor = left.shift()!
      const same = left.filter((row) => compareRowsForDuplicates(anchor, row, own).matches)
      for (const row of same) left.splice(left.indexOf(row), 1)
      if (same.length) expected.push([anchor, ...same].map(({ id }) => id).join())
    }
    expect(idsOf(findDuplicateGroups(rows, own))).toEqual(expected)
  }
})

it('merges rows by strategy; zero and no are values', () => {
  const columns = ['a', 'b', 'c'].map((id) => ({ id, name: id, type: 'text' }))
  const rows = [
    { id: '1', data: { a: 'first', b: '' } },
    { id: '2', data: { a: 'last', b: 0, c: false } },
  ]
  expect(mergeDuplicateRows(rows, columns)).toEqual({ a: 'first', b: 0, c: false })
  expect(mergeDuplicateRows(rows, columns, 'last').a).toBe('last')
  expect(mergeDuplicateRows(rows, columns, 'mostComplete').a).toBe('last')
})
