import { expect, it } from 'vitest'
import { placeEvents, timeOfDay } from '#core/views/placeEvents.ts'
import { moveToMoment } from '#core/views/rowDates.ts'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { groupRowsIntoColumns } from './groupRowsIntoColumns.ts'
import { rowLine } from './rowText.ts'

const options = [
  { id: 'a', name: 'To do', color: 'gray' },
  { id: 'b', name: '', color: 'blue' },
  { id: 'c', name: 'Done', color: 'green' },
]
const status: DatabaseProperty = { id: 's', name: 'Status', type: 'select', options: { options } }
const rows = (cells: unknown[]) => cells.map((s, n) => ({ id: String(n), data: { s } }))

it.each([
  ['all placed', ['a', 'c', 'a'], [], ['To do:0,2', 'b:', 'Done:1']],
  [
    'some without an option',
    ['a', null, '', 'gone', ['a'], 'c'],
    [],
    ['No Status:1,2,3,4', 'To do:0', 'b:', 'Done:5'],
  ],
  ['in an order of their own', ['a', null], ['c', 'x'], ['Done:', 'No Status:1', 'To do:0', 'b:']],
])('groups rows into columns: %s', (_, cells, order, columns) => {
  const found = groupRowsIntoColumns(rows(cells), status, order)
  expect(found.map(({ label, rowIds }) => `${label}:${rowIds}`)).toEqual(columns)
})

it('copies a row as the table shows it, on one line', () => {
  const properties: DatabaseProperty[] = [
    { id: 'n', name: 'Note', type: 'text' },
    { id: 'h', name: 'Secret', type: 'text', options: { hidden: true } },
    { id: 'e', name: 'Empty', type: 'number' },
    { id: 't', name: 'Tags', type: 'multiselect', options: { options } },
  ]
  const data = { n: 'one\n\ttwo', h: 'hidden', t: ['a', 'c'] }
  expect(rowLine({ id: '1', data }, properties)).toBe('one two\t\tTo do, Done')
})

it('reads when in its day a row stands', () => {
  const at = (hour: number, minute: number) => new Date(2025, 2, 4, hour, minute).toISOString()
  expect(timeOfDay('2025-03-04')).toEqual({ day: '2025-03-04', minute: 0 })
  expect(timeOfDay(at(15, 30))).toEqual({ day: '2025-03-04', minute: 930 })
  expect(['soon', null, 7].map(timeOfDay)).toEqual([undefined, undefined, undefined])
})

it('takes the last day along when a row is dropped on an hour', () => {
  const columns = {
    start: { id: 's', name: 'Start', type: 'date' },
    end: { id: 'e', name: 'End', type: 'date' },
  }
  const moment = new Date(2024, 1, 28, 15)
  const moved = (data: object) => moveToMoment({ id: '1', data }, columns, moment)
  const start = { s: moment.toISOString() }
  expect(moved({ s: '2024-02-20', e: '2024-02-22' })).toEqual({ ...start, e: '2024-03-01' })
  expect(moved({ s: '2024-02-28', e: '2024-02-28' })).toEqual({ ...start, e: '2024-02-28' })
  expect(moved({ s: '2024-02-20' })).toEqual(start)
})

it('lets no event cover another', () => {
  const events = [600, 0, 10, 0, 40].map((minute, n) => ({ id: String(n), minute }))
  const { placed, laneCount } = placeEvents(events, 30)
  expect(placed.map(({ id, lane }) => `${id}:${lane}`)).toEqual(['1:0', '3:1', '2:2', '4:0', '0:0'])
  expect(laneCount).toBe(3)
})
