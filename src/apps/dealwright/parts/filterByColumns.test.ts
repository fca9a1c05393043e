/*
 * Runs the filter over three small rows and compares the names that are left, in their order.
 */
import { expect, it } from 'vitest'
import { type FilteredColumn, filterByColumns } from './filterByColumns.ts'

/**
 * Two rows have a gap, one an empty day and one no value, so that a bound on that column has to
 * drop them.
 */
const rows = [
  { name: 'Roof', value: 900, day: '2027-01-05' },
  { name: 'Roof two', value: 1000, day: '' },
  { name: 'Barn', value: undefined, day: '2027-02-01' },
]
const columns: FilteredColumn<(typeof rows)[number]>[] = [
  { id: 'name', label: 'Name', kind: 'text', of: ({ name }) => name },
  { id: 'value', label: 'Value', kind: 'number', of: ({ value }) => value },
  { id: 'day', label: 'Day', kind: 'day', of: ({ day }) => day },
]

// Bounds include their own value: 900 fits up to '900'. Empty words narrow nothing.
it.each([
  [{}, ['Roof', 'Roof two', 'Barn']],
  [{ name: { words: ' roof ' } }, ['Roof', 'Roof two']],
  // As figures: as texts, 1000 would come before 900.
  [{ value: { from: '950' } }, ['Roof two']],
  [{ value: { to: '900' } }, ['Roof']],
  [{ day: { from: '2027-01-05', to: '2027-01-31' }, name: { words: '' } }, ['Roof']],
])('narrows by %j', (filters, names) => {
  expect(filterByColumns(rows, columns, filters).map(({ name }) => name)).toEqual(names)
})
