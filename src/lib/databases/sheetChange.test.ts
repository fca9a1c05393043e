/*
 * Checks the plain functions behind changes of a table, without a database: undoing a change of
 * columns, packing cells for travel, finding places for new rows and filling cells on from a
 * pattern. The small fixtures are shared, so the functions must leave them as they are.
 */
import { expect, it } from 'vitest'
import { fillCells } from './fillCells.ts'
import {
  changeColumns,
  columnsBefore,
  type PropertyRecord,
  packChange,
  placesAt,
  type RowRecord,
  type SheetChange,
} from './sheetChange.ts'

const rowOf = (id: string, position: number, data: object) =>
  ({ id, position, data, database_id: 'd', created_by: null }) as RowRecord
const rows = [rowOf('a', 0, { x: 1 }), rowOf('b', 1, { x: 2, y: 'two' }), rowOf('c', 2, {})]
const columns = [
  { id: 'x', name: 'X', type: 'number', position: 0, options: { width: 200, frozen: true } },
  { id: 'y', name: 'Y', type: 'text', position: 1, options: {} },
] as unknown as PropertyRecord[]

/**
 * A column that is brought back gets new timestamps, so only the fields that an undo restores are
 * compared.
 */
const plain = (list: readonly PropertyRecord[]) =>
  list.map(({ id, name, type, position, options }) => ({ id, name, type, position, options }))

it.each<[string, SheetChange]>([
  ['a column that goes', { dropped: ['x'] }],
  ['a column that comes', { columns: [{ id: 'z', name: 'Z', type: 'text', position: 2 }] }],
  [
    'settings and a name',
    { properties: { x: { name: 'Cost', options: { frozen: null, format: 'currency' } } } },
  ],
])('takes back %s', (_, change) => {
  const changed = changeColumns(columns, change, 'd')
  expect(plain(changed)).not.toEqual(plain(columns))
  // The undo is read from the columns before the change. For the settings case it holds frozen:
  // true and format: null, which brings one back and removes the other.
  const back = changeColumns(changed, columnsBefore(change, columns), 'd')
  expect(plain(back)).toEqual(plain(columns))
})

it('names each column once for all rows that travel, and keeps a cell that is cleared', () => {
  const cells = new Map([
    ['a', { x: 1 }],
    ['b', { x: null }],
    ['c', { y: 'z' }],
  ])
  // Row c has both a cell and a new place but travels once, with 7 beside its id; a and b don't
  // move, so theirs is null.
  expect(packChange({ cells, positions: new Map([['c', 7]]) })).toEqual({
    changed: [
      {
        columns: ['x'],
        rows: [
          ['a', null, 1],
          ['b', null, null],
        ],
      },
      { columns: ['y'], rows: [['c', 7, 'z']] },
    ],
  })
})

it('finds room between two rows, and makes it when there is none left', () => {
  expect(placesAt(rows, 1, 1)).toEqual({ places: [0.5] })
  expect(placesAt(rows, 3, 2)).toEqual({ places: [3, 4] })
  expect(placesAt(rows, 0, 1).places[0]).toBeLessThan(0)
  // Both rows stand at 1, so the step between them is 0 and everyone is renumbered around the new
  // place.
  const tight = [rowOf('a', 1, {}), rowOf('b', 1, {})]
  expect(placesAt(tight, 1, 1)).toEqual({
    places: [1],
    positions: new Map([
      ['a', 0],
      ['b', 2],
    ]),
  })
})

// Backwards fills list the cell nearest the source first. A sum of 0.1 and 0.2 must come out as
// exactly 0.3, month ends stay month ends, and numbers without an even step, such as 1, 2, 4,
// simply repeat.
it.each<[source: unknown[], count: number, isBackwards: boolean, filled: unknown[]]>([
  [[5], 2, false, [5, 5]],
  [[0.1, 0.2], 2, false, [0.3, 0.4]],
  [[1, 2, 4], 4, false, [1, 2, 4, 1]],
  [['2027-01-31'], 2, false, ['2027-02-01', '2027-02-02']],
  [['2027-03-01'], 1, true, ['2027-02-28']],
  [['2027-01-31', '2027-02-28'], 2, false, ['2027-03-31', '2027-04-30']],
  [['2027-03-01', '2027-02-01'], 2, true, ['2027-01-01', '2026-12-01']],
  [['2027-02-01', '2027-02-08'], 1, false, ['2027-02-15']],
  [['Nov'], 2, false, ['Dec', 'Jan']],
  [['monday', 'wednesday'], 2, false, ['friday', 'sunday']],
  [['Item 09'], 2, false, ['Item 10', 'Item 11']],
  [['Item 1'], 2, true, ['Item 1', 'Item 1']],
  [['a', 'b'], 3, false, ['a', 'b', 'a']],
  [[null], 1, false, [null]],
])('fills on from %j', (source, count, isBackwards, filled) => {
  expect(fillCells(source, count, isBackwards)).toEqual(filled)
})
