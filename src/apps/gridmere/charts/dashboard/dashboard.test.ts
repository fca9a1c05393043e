import { describe, expect, it } from 'vitest'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { arrange, freePlace, makeRoom, type WidgetGrid } from './arrange.ts'
import { applyDashboardFilters, filterChoices } from './dashboardFilters.ts'
import { readRowLimit, readWidgets } from './widgets.ts'

const widget = (id: string, x: number, y: number, w: number, h: number) => ({
  id,
  grid: { x, y, w, h },
})
const placesOf = (widgets: { id: string; grid: WidgetGrid }[]) =>
  Object.fromEntries(widgets.map(({ id, grid }) => [id, Object.values(grid).join()]))

describe('widgets on their grid', () => {
  const board = [widget('a', 0, 0, 6, 2), widget('b', 6, 0, 6, 3), widget('c', 0, 2, 6, 2)]

  it.each([
    ['a dragged below c', 'a', { y: 3 }, { a: '0,2,6,2', b: '6,0,6,3', c: '0,0,6,2' }],
    ['c dragged onto b', 'c', { x: 6, y: 0 }, { a: '0,0,6,2', b: '6,2,6,3', c: '6,0,6,2' }],
    ['a made as wide as the board', 'a', { w: 20 }, { a: '0,0,12,2', b: '6,2,6,3', c: '0,2,6,2' }],
    [
      'b dragged out of the board',
      'b',
      { x: 11, y: -4 },
      { a: '0,0,6,2', b: '6,0,6,3', c: '0,2,6,2' },
    ],
  ])('%s', (_, id, change, places) => {
    expect(placesOf(arrange(board, id, change))).toEqual(places)
  })

  it('makes room where two people put something in the same place', () => {
    const both = [...board, widget('d', 6, 3, 6, 1), widget('e', 6, 3, 4, 2)]
    expect(placesOf(makeRoom(both))).toMatchObject({ b: '6,0,6,3', d: '6,3,6,1', e: '6,4,4,2' })
  })

  it('puts a new one where there is room', () => {
    expect(freePlace(board, { w: 6, h: 1 })).toEqual({ x: 6, y: 3, w: 6, h: 1 })
  })
})

const region = (ids: string[]): DatabaseProperty => ({
  id: `region-${ids[0]}`,
  name: 'Region',
  type: 'select',
  options: { options: ids.map((id, n) => ({ id, name: ['North', 'South'][n], color: 'gray' })) },
})

describe('filters of a dashboard', () => {
  const deals = [region(['d1', 'd2']), { id: 'closed', name: 'Closed', type: 'date' }]
  const orders = [region(['o1', 'o2']), { id: 'note', name: 'Note', type: 'text' }]
  const rowsOf = (id: string, cells: unknown[]) =>
    cells.map((cell, n) => ({ id: String(n), data: { [id]: cell } }))
  const passed = (
    table: string,
    own: DatabaseProperty[],
    rows: ReturnType<typeof rowsOf>,
    property: DatabaseProperty,
    filterType: string,
    value: unknown,
  ) =>
    applyDashboardFilters(table, rows, own, [
      { databaseId: 'deals', property, filterType, value },
    ]).map(({ id }) => id)

  it('narrow every table that has the column, whatever its options are called inside', () => {
    const choose = (table: string, own: DatabaseProperty[], cells: unknown[]) =>
      passed(table, own, rowsOf(own[0]!.id, cells), deals[0]!, 'select', 'd1')
    expect(choose('deals', deals, ['d1', 'd2', null])).toEqual(['0'])
    expect(choose('orders', orders, ['o2', 'o1', 'o1'])).toEqual(['1', '2'])
    expect(choose('people', [orders[1]!], ['a', 'b'])).toEqual(['0', '1'])
  })

  it.each([
    [{ start: '2025-02-01', end: '2025-02-28' }, ['1', '2']],
    [{ start: '', end: '2025-02-01' }, ['0', '1']],
    [{ start: '', end: '' }, ['0', '1', '2', '3']],
    [undefined, ['0', '1', '2', '3']],
  ])('take days from the first to the last: %j', (range, ids) => {
    const rows = rowsOf('closed', ['2025-01-31', '2025-02-01', '2025-02-28', null])
    expect(passed('deals', deals, rows, deals[1]!, 'dateRange', range)).toEqual(ids)
  })

  it('offer the options, or else what occurs', () => {
    expect(filterChoices(deals[0]!, []).map(({ label }) => label)).toEqual(['North', 'South'])
    const rows = rowsOf('note', ['b', '', 'a', null, 'b'])
    expect(filterChoices(orders[1]!, rows).map(({ value }) => value)).toEqual(['a', 'b'])
  })
})

it.each([
  ['', 10],
  ['0', 10],
  ['-3', 1],
  ['150', 100],
  ['25', 25],
])('reads a row limit of "%s" as %d', (typed, limit) => {
  expect(readRowLimit(typed)).toBe(limit)
})

it('opens a layout that something else wrote', () => {
  const layout = { widgets: [null, { type: 'map' }, { type: 'chart', config: { type: 'pie' } }] }
  expect(readWidgets(layout)).toMatchObject([
    { type: 'chart', config: { xAxis: { propertyId: '' } }, grid: { w: 6, h: 3 } },
  ])
  expect(readWidgets(null)).toEqual([])
})
