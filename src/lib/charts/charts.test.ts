import { describe, expect, it } from 'vitest'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { type ChartConfig, defaultChartConfig, withChartType } from './chartConfig.ts'
import { chooseBucket, dateBucketKey } from './dateBucket.ts'
import {
  buildGroupedSeries,
  buildNumberValue,
  buildPieSlices,
  buildSeries,
  noValue,
} from './shapeChart.ts'

const properties: DatabaseProperty[] = [
  { id: 'name', name: 'Customer', type: 'text', is_title: true },
  {
    id: 'region',
    name: 'Region',
    type: 'select',
    options: {
      options: [
        { id: 'n', name: 'North', color: 'blue' },
        { id: 's', name: 'x', color: 'red' },
      ],
    },
  },
  { id: 'amount', name: 'Amount', type: 'number' },
  { id: 'cost', name: 'Cost', type: 'number' },
  { id: 'closed', name: 'Closed', type: 'date' },
  { id: 'margin', name: 'Margin', type: 'formula' },
]

/** Margin holds what a formula gave. */
const rows = [
  ['Moen', 'n', 100, 50, '2025-01-05', 50],
  ['Okafor', 's', 0.1, 50, '2025-02-10', -49.9],
  ['Haugen', 'n', null, null, '2025-02-11', null],
  ['Moen', null, 0.2, null, '2025-04-30', 0.2],
  ['Acme Inc.', 's', 300, 100, null, { code: '#VALUE!', message: 'No number' }],
].map((cells, id) => ({
  id: String(id),
  data: Object.fromEntries(cells.map((cell, column) => [properties[column]!.id, cell])),
}))

const chart = (
  x: string,
  y: string,
  aggregation: ChartConfig['yAxis']['aggregation'],
  more: Partial<ChartConfig> = {},
): ChartConfig => ({
  ...defaultChartConfig,
  xAxis: { propertyId: x },
  yAxis: { propertyId: y, aggregation },
  ...more,
})

it.each([
  ['2021-01-01', '2021-01-01', '2020-W53', '2021-01', '2021-Q1', '2021'],
  ['2024-12-30', '2024-12-30', '2025-W01', '2024-12', '2024-Q4', '2024'],
  ['2025-11-15', '2025-11-15', '2025-W46', '2025-11', '2025-Q4', '2025'],
  ['2023-01-01', '2023-01-01', '2022-W52', '2023-01', '2023-Q1', '2023'],
])('puts %s into its part of the calendar', (day, ...keys) => {
  const date = new Date(`${day}T00:00:00`)
  const buckets = ['day', 'week', 'month', 'quarter', 'year']
  expect(buckets.map((bucket) => dateBucketKey(date, bucket))).toEqual(keys)
})

it('chooses larger parts of the calendar for longer times', () => {
  const ends = ['2025-01-20', '2025-04-30', '2026-12-31', '2030-01-01', '2060-01-01']
  expect(ends.map((end) => chooseBucket([end, '2025-01-01']))).toEqual([
    'day',
    'week',
    'month',
    'quarter',
    'year',
  ])
})

describe('one figure for many rows', () => {
  it.each([
    ['amount', 'sum', 400.3],
    ['amount', 'average', 100.075],
    ['amount', 'min', 0.1],
    ['amount', 'max', 300],
    ['amount', 'count', 5],
    ['name', 'countDistinct', 4],
    ['cost', 'countDistinct', 2],
    ['margin', 'sum', 0.3],
    ['margin', 'average', 0.1],
  ] as const)('%s, %s: %d', (column, aggregation, figure) => {
    expect(buildNumberValue(rows, properties, chart('', column, aggregation)).value).toBe(figure)
  })

  it('compares, and stays at 0 where there is nothing to compare or count', () => {
    const compared = chart('', 'amount', 'sum', { comparisonPropertyId: 'cost' })
    expect(buildNumberValue(rows.slice(0, 1), properties, compared)).toEqual({
      value: 100,
      comparison: 50,
      changePercent: 100,
    })
    expect(buildNumberValue(rows.slice(3, 4), properties, compared)).toMatchObject({
      comparison: 0,
      changePercent: 0,
    })
    for (const aggregation of ['average', 'min', 'max', 'countDistinct'] as const) {
      const none = chart('', 'amount', aggregation, {
        filters: [{ propertyId: 'name', operator: 'equals', value: 'Nobody' }],
      })
      expect(buildNumberValue(rows, properties, none).value).toBe(0)
    }
  })
})

it.each([
  ['amount', 'equals', 100, ['0']],
  ['amount', 'equals', '100', []],
  ['amount', 'gt', 0.1, ['0', '3', '4']],
  ['amount', 'lte', 0.2, ['1', '3']],
  ['amount', 'gt', '', ['0', '1', '3', '4']],
  ['amount', 'isEmpty', '', ['2']],
  ['name', 'contains', 'ACME', ['4']],
  ['region', 'equals', 'North', ['0', '2']],
  ['region', 'equals', 'n', ['0', '2']],
  ['closed', 'gte', '2025-02-11', ['2', '3']],
  ['closed', 'equals', '2025-01-05', ['0']],
  ['closed', 'isNotEmpty', '', ['0', '1', '2', '3']],
  ['name', 'equals', '', []],
])('counts rows whose %s %s %s', (propertyId, operator, value, ids) => {
  const filters = [{ propertyId, operator, value }]
  const labelled = rows.map((row) => ({ id: row.id, data: { ...row.data, id: row.id } }))
  const withId = [...properties, { id: 'id', name: 'Id', type: 'text' }]
  const points = buildSeries(labelled, withId, chart('id', 'amount', 'count', { filters }))
  expect(points.map(({ label }) => label)).toEqual(ids)
})

it('gives each value of the axis its point, in order', () => {
  const points = (config: ChartConfig, some = rows) =>
    buildSeries(some, properties, config).map(({ x, y }) => [x, y])
  expect(points(chart('closed', 'amount', 'sum', { dateBucket: 'month' }))).toEqual([
    ['2025-01', 100],
    ['2025-02', 0.1],
    ['2025-03', 0],
    ['2025-04', 0.2],
    [noValue, 300],
  ])
  const numbers = [10, 2, 100].map((amount, id) => ({ id: String(id), data: { amount } }))
  expect(points(chart('amount', 'amount', 'sum'), numbers as typeof rows)).toEqual([
    [2, 2],
    [10, 10],
    [100, 100],
  ])
})

it('splits into series, also where one has the name of the key', () => {
  const config = chart('closed', 'amount', 'sum', { dateBucket: 'year', groupBy: 'region' })
  const { data, seriesNames } = buildGroupedSeries(rows, properties, config)
  const [north, other, unknown] = seriesNames as [string, string, string]
  expect([north, other.slice(0, 1), unknown]).toEqual(['North', 'x', 'Unknown'])
  expect(data.map((record) => [record.x, ...seriesNames.map((name) => record[name])])).toEqual([
    ['2025', 100, 0.1, 0.2],
    [noValue, 0, 300, 0],
  ])
})

it('keeps a pie whole: the smallest slices become one, and what is below 0 is none', () => {
  const many = [9, 8, 7, 6, 5, 4, 3, 2, 1, -5].map((amount, id) => ({
    id: String(id),
    data: { name: `Customer ${id}`, amount },
  }))
  const slices = buildPieSlices(many, properties, chart('name', 'amount', 'sum'))
  expect(slices.map(({ y }) => y)).toEqual([9, 8, 7, 6, 5, 4, 3, 3])
  expect(slices.at(-1)?.x).toBe('2 others')
})

it('forgets what only the former kind of chart knew', () => {
  const lying = { ...defaultChartConfig, orientation: 'horizontal', stacked: true } as const
  const back = withChartType(withChartType(lying, 'pie'), 'bar')
  expect(back).toMatchObject({ type: 'bar', orientation: 'vertical', showGrid: true })
  expect([back.stacked, back.donut]).toEqual([undefined, undefined])
})
