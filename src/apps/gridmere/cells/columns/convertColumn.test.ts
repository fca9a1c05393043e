import { expect, it } from 'vitest'
import { selectOptions } from '#lib/databases/model.ts'
import { convertColumn } from './convertColumn.ts'

const options = {
  options: [
    { id: 'o1', name: 'Small', color: 'gray' },
    { id: 'o2', name: 'Big', color: 'blue' },
  ],
}
const money = { format: 'currency', decimalPlaces: 0 }

it.each([
  ['text', {}, ['12', 'many', '', null], 'number', [12], 1],
  ['number', money, [1234.56], 'text', ['1234.56'], 0],
  ['text', {}, ['2025-02-11', '11 Feb 2025'], 'date', ['2025-02-11'], 0],
  ['select', options, ['o2', null, 'o1'], 'multiselect', [['o2'], ['o1']], 0],
  ['multiselect', options, [['o2', 'o1']], 'select', ['o2'], 0],
  ['select', options, ['o2', 'gone'], 'text', ['Big', ''], 0],
  ['number', {}, [3], 'formula', [], 0],
])('turns %s %j %j into %s', (from, settings, cells, type, expected, unread) => {
  const property = { id: 'p', name: 'P', type: from, options: settings }
  const rows = cells.map((p, index) => ({ id: `${index}`, data: { p } }))
  const result = convertColumn(property, type, settings, rows, new Map())
  expect([...result.cells.values()].map(({ p }) => p)).toEqual(expected)
  expect(result.unread).toBe(unread)
})

it('makes options of the texts that become choices', () => {
  const property = { id: 'p', name: 'P', type: 'text', options: {} }
  const rows = ['Red', 'blue', 'red'].map((p, index) => ({ id: `${index}`, data: { p } }))
  const { options: settings, cells } = convertColumn(property, 'select', {}, rows, new Map())
  const made = selectOptions({ ...property, options: settings })
  expect(made.map(({ name, color }) => [name, color])).toEqual([
    ['Red', 'gray'],
    ['blue', 'brown'],
  ])
  const [red, blue] = made.map(({ id }) => id)
  expect([...cells.values()].map(({ p }) => p)).toEqual([red, blue, red])
})
