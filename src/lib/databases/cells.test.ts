import { expect, it } from 'vitest'
import { aggregateColumn, aggregateValues, computeRollup } from './aggregates.ts'
import { formatNumberValue } from './formatNumber.ts'
import { cellText, readCell } from './propertyTypes.ts'
import { groupRows, sortRows } from './sorts.ts'
import { computeSummary, formatSummaryValue, type SummaryKind } from './summaries.ts'

it.each([
  [null, {}, ''],
  [-0.5, { format: 'currency' }, '-$0.50'],
  [1, { format: 'currency', currencySymbol: '' }, '$1.00'],
  [-12.5, { format: 'currency', currencySymbol: '€' }, '-€12.50'],
  [50, { format: 'percent' }, '50%'],
  [12.345, { format: 'percent', decimalPlaces: 1 }, '12.3%'],
  [2.5, {}, '3'],
  [-2.5, {}, '-3'],
  [1.005, { decimalPlaces: 2 }, '1.01'],
  [-0.2, {}, '0'],
  [1234567.891, { decimalPlaces: 2 }, '1,234,567.89'],
])('writes the number %j with %j as %j', (value, settings, expected) => {
  expect(formatNumberValue(value, settings)).toBe(expected)
})

const options = {
  options: [
    { id: 'o1', name: 'Small', color: 'gray' },
    { id: 'o2', name: 'Big', color: 'blue' },
  ],
}
const property = (type: string, more = {}) => ({ id: 'p', name: 'P', type, options: more })

it.each([
  ['number', {}, '1,234.5', 1234.5, '1,234.5'],
  ['number', { format: 'percent' }, '0.5%', 0.5, '0.5%'],
  ['number', {}, 'many', undefined, ''],
  ['select', options, 'big', 'o2', 'Big'],
  ['select', options, 'Huge', undefined, ''],
  ['multiselect', options, 'Big, small', ['o2', 'o1'], 'Big, Small'],
  ['multiselect', options, 'Big, Huge', undefined, ''],
  ['date', { dateFormat: 'EEEE, MMM d' }, '11 Feb 2025', '2025-02-11', 'Tuesday, Feb 11'],
  [
    'date',
    { includeTime: true },
    '2025-02-11 15:05',
    new Date(2025, 1, 11, 15, 5).toISOString(),
    '2025-02-11 3:05 PM',
  ],
  [
    'date',
    { includeTime: true },
    // As the cell itself shows it.
    '2025-02-11 11:45 PM',
    new Date(2025, 1, 11, 23, 45).toISOString(),
    '2025-02-11 11:45 PM',
  ],
  [
    'date',
    { includeTime: true, dateFormat: 'dd/MM/yyyy' },
    '25.02.2025 23:30',
    new Date(2025, 1, 25, 23, 30).toISOString(),
    '25/02/2025 11:30 PM',
  ],
  ['date', { includeTime: true }, '2025-02-11 26:10', undefined, ''],
  ['date', { includeTime: true }, '11 Feb 2025', '2025-02-11', '2025-02-11 12:00 AM'],
  ['date', {}, '2025-02-31', undefined, ''],
  ['checkbox', {}, 'yes', true, 'Yes'],
  ['rating', { maxRating: 3 }, '9', 3, '3'],
  ['progress', {}, '150', 100, '100%'],
  ['email', {}, '  ', null, ''],
  ['from the future', {}, ' as it is ', ' as it is ', ' as it is '],
])('reads into a %s column with %j what was typed: %j', (type, settings, typed, stored, shown) => {
  expect(readCell(property(type, settings), typed)).toEqual(stored)
  expect(cellText(property(type, settings), stored)).toBe(
    type === 'checkbox' && !stored ? 'No' : shown,
  )
})

it.each([
  ['average', [1, 2, 2], 1.67],
  ['average', [10, null], 5],
  ['average', [10, undefined], 10],
  ['median', [4, 1, 3, 2], 2.5],
  ['range', [7], 0],
  ['max', ['0x10', true, 'x'], 16],
  ['min', ['x'], null],
  ['sum', [0.1, 0.2, 'x'], 0.3],
  ['sum', [], 0],
  ['percentEmpty', ['', 1, false], 33],
  ['percentNotEmpty', [], 0],
  ['countEmpty', ['', null, [], undefined], 3],
  ['showUnique', ['a', null, 'a', 'b'], ['a', 'b']],
  ['mode', [1], null],
])('aggregates by %s: %j', (name, values, expected) => {
  expect(aggregateValues(values, name)).toEqual(expected)
})

it('rolls up what linked rows say', () => {
  const relation = { id: 'r', name: 'R', type: 'relation' }
  const related = [
    { id: '1', data: { n: 4 } },
    { id: '2', data: { n: null } },
    { id: '3', data: {} },
  ]
  const rollup = (links: unknown, settings: object, properties = [relation]) =>
    computeRollup(
      { id: 'x', data: { r: links } },
      property('rollup', { relationPropertyId: 'r', ...settings }),
      properties,
      related,
    )
  expect(rollup(null, { aggregation: 'count' })).toBe(0)
  expect(rollup(null, { aggregation: 'sum' })).toBeNull()
  expect(rollup(['3', '1', '3', 'gone'], { aggregation: 'sum' })).toBe(2)
  expect(rollup(['2', '1'], { aggregation: 'showOriginal', rollupPropertyId: 'n' })).toEqual([
    4,
    undefined,
  ])
  expect(rollup(['1'], { aggregation: 'count' }, [])).toBeNull()
  // A cleared cell is no zero in what a view sums up either.
  expect(aggregateColumn(related, 'n', 'average')).toBe(4)
})

it.each<[SummaryKind, string, unknown[], string]>([
  ['avg', 'number', [1, 2, 2, null], '1.67'],
  ['sum', 'number', ['x'], '—'],
  ['sum', 'text', [1], '—'],
  ['count_unique', 'text', [1, '1', '1', ''], '2'],
  ['percent_filled', 'text', [], '0%'],
  ['min', 'date', ['later', '2024-01-05', '2024-02-01'], 'Jan 5, 2024'],
  ['max', 'date', ['later'], '—'],
])('sums up a column by %s (%s): %j', (kind, type, cells, expected) => {
  const summary = computeSummary(kind, cells, property(type))
  expect(formatSummaryValue(summary, property(type))).toBe(expected)
})

const rowsOf = (...cells: unknown[]) =>
  cells.map((p, index) => ({ id: `${index}`, data: { p, q: index % 2 } }))
const ids = (rows: readonly { id: string }[]) => rows.map(({ id }) => id).join('')

it.each([
  ['number', [10, null, 9, 10], '2031', '0321'],
  ['text', ['item 10', 'Item 9', '', 'item 10'], '1032', '0312'],
  ['select', ['o2', 'o1', 'gone', 'Small'], '1302', '0132'],
  ['date', ['2024-03-05', new Date(2024, 2, 4).toISOString(), null], '102', '012'],
  ['checkbox', [true, undefined, false], '120', '012'],
  ['formula', [{ code: '#N/A', message: '' }, 2, 'a', 1], '3120', '2130'],
])('sorts a %s column, with empty cells last both ways', (type, cells, up, down) => {
  const sort = (direction: 'asc' | 'desc') =>
    ids(sortRows(rowsOf(...cells), [{ propertyId: 'p', direction }], [property(type, options)]))
  expect([sort('asc'), sort('desc')]).toEqual([up, down])
})

it('lets the next sort decide ties', () => {
  const properties = [property('number'), { id: 'q', name: 'Q', type: 'number' }]
  const sorts = [
    { propertyId: 'p', direction: 'asc' },
    { propertyId: 'q', direction: 'desc' },
  ] as const
  expect(ids(sortRows(rowsOf(1, 1, 0, 1), sorts, properties))).toBe('2130')
})

it('groups rows by the choices of a column, empty ones too', () => {
  const groups = (type: string, ...cells: unknown[]) =>
    groupRows(rowsOf(...cells), property(type, options)).map(
      ({ label, rows }) => `${label}:${ids(rows)}`,
    )
  expect(groups('select', 'o2', null, 'Big', 'gone')).toEqual(['Small:', 'Big:02', ':13'])
  expect(groups('multiselect', ['o2', 'o1'], ['o2'], [])).toEqual(['Small:0', 'Big:01', ':2'])
  expect(groups('text', 'b', 'a', 'b', '')).toEqual(['b:02', 'a:1', ':3'])
})
