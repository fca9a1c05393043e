import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  type LinkedTables,
  selectOptions,
} from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import { exactSum, tidy } from '#lib/number.ts'
import type { ChartConfig } from './chartConfig.ts'
import { countedValue, filterChartRows, holdsDates } from './chartValues.ts'
import { bucketOfDay, bucketsBetween, chooseBucket } from './dateBucket.ts'

export type ChartKey = string | number

export interface ChartPoint {
  x: ChartKey
  y: number
  label: string
  /** For charts whose points differ in size. */
  size?: number
}

/** `x`, and a number for each series under its name. */
export type GroupedRecord = { x: ChartKey } & Record<string, ChartKey>

export interface PieSlice {
  x: string
  y: number
}

export interface NumberValue {
  value: number
  comparison?: number
  changePercent?: number
}

type Rows = readonly DatabaseRow[]
type Properties = readonly DatabaseProperty[]

/** One figure for many; 0 where there are none. */
export function aggregateValues(values: readonly number[], aggregation = 'sum'): number {
  if (values.length === 0) return 0
  switch (aggregation) {
    case 'average':
      return tidy(exactSum(values) / values.length)
    case 'count':
      return values.length
    case 'countDistinct':
      return new Set(values).size
    case 'min':
      return values.reduce((a, b) => Math.min(a, b))
    case 'max':
      return values.reduce((a, b) => Math.max(a, b))
    default:
      return exactSum(values)
  }
}

/**
 * One figure for the cells of a column. All rows are counted, but an empty cell is no value: as 0 it would
 * pull down every average.
 */
function aggregateCells(
  rows: Rows,
  property: DatabaseProperty | undefined,
  aggregation: string | undefined,
  linked: LinkedTables | undefined,
): number {
  if (aggregation === 'count') return rows.length
  if (!property) return 0
  const values = rows.flatMap(
    (row) => countedValue(property, cellOf(row, property.id), linked) ?? [],
  )
  if (aggregation === 'countDistinct') return new Set(values).size
  return aggregateValues(
    values.filter((value) => typeof value === 'number'),
    aggregation,
  )
}

const propertyOf = (properties: Properties, id: string | undefined) =>
  properties.find((property) => property.id === id)

/** What stands for a missing value along an axis. */
export const noValue = 'No value'

/** Says under which key of the horizontal axis a row belongs. */
function keysOf(
  rows: Rows,
  properties: Properties,
  { xAxis, dateBucket }: ChartConfig,
  linked: LinkedTables | undefined,
): (row: DatabaseRow) => ChartKey {
  const property = propertyOf(properties, xAxis.propertyId)
  if (!property) return () => noValue
  const textKey = (cell: unknown) => cellText(property, cell, linked) || noValue
  if (!holdsDates(property, rows)) {
    return (row) => {
      const cell = cellOf(row, property.id)
      return typeof cell === 'number' ? cell : textKey(cell)
    }
  }
  const dayOf = (row: DatabaseRow) => readLocalDay(cellOf(row, property.id))
  const bucket = dateBucket ?? chooseBucket(rows.flatMap((row) => dayOf(row) ?? []))
  // Many rows share a day.
  const known = new Map<string, string>()
  return (row) => {
    const day = dayOf(row)
    if (!day) return textKey(cellOf(row, property.id))
    let key = known.get(day)
    if (key === undefined) {
      key = bucketOfDay(day, bucket)
      known.set(day, key)
    }
    return key
  }
}

/** Rows by their keys. A quarter without any has its place too, where its sum is 0. */
function groupByKey(
  rows: Rows,
  properties: Properties,
  config: ChartConfig,
  linked: LinkedTables | undefined,
): Map<ChartKey, DatabaseRow[]> {
  const groups = groupBy(rows, keysOf(rows, properties, config, linked))
  const property = propertyOf(properties, config.xAxis.propertyId)
  const { aggregation = 'sum' } = config.yAxis
  const isSum = aggregation === 'sum' || aggregation === 'count'
  const isAlongTime = ['bar', 'line', 'area'].includes(config.type)
  if (!isSum || !isAlongTime || !property || !holdsDates(property, rows)) return groups
  const days = rows.flatMap((row) => readLocalDay(cellOf(row, property.id)) ?? []).sort()
  const [first, last] = [days[0], days.at(-1)]
  if (!first || !last) return groups
  for (const key of bucketsBetween(first, last, config.dateBucket ?? chooseBucket(days))) {
    if (!groups.has(key)) groups.set(key, [])
  }
  return groups
}

function groupBy<Key>(rows: Rows, keyOf: (row: DatabaseRow) => Key): Map<Key, DatabaseRow[]> {
  const groups = new Map<Key, DatabaseRow[]>()
  for (const row of rows) {
    const key = keyOf(row)
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  return groups
}

const { compare } = new Intl.Collator()

const byKey = (one: { x: ChartKey }, other: { x: ChartKey }) =>
  typeof one.x === 'number' && typeof other.x === 'number'
    ? one.x - other.x
    : compare(String(one.x), String(other.x))

/** One point for each value of the horizontal axis. */
export function buildSeries(
  rows: Rows,
  properties: Properties,
  config: ChartConfig,
  linked?: LinkedTables,
): ChartPoint[] {
  const passed = filterChartRows(rows, properties, config.filters)
  const groups = groupByKey(passed, properties, config, linked)
  const { aggregation } = config.yAxis
  const property = propertyOf(properties, config.yAxis.propertyId)
  const sizes = propertyOf(properties, config.sizeBy)
  return [...groups]
    .map(([x, group]) => ({
      x,
      y: aggregateCells(group, property, aggregation, linked),
      label: String(x),
      ...(sizes && { size: aggregateCells(group, sizes, aggregation, linked) }),
    }))
    .sort(byKey)
}

const unknown = 'Unknown'

/** Records hold their key under "x", which a series of that name must not take. */
const seriesKey = (name: string) => (name === 'x' ? 'x\u200B' : name)

/** One record for each value of the horizontal axis, with a figure for every series. */
export function buildGroupedSeries(
  rows: Rows,
  properties: Properties,
  config: ChartConfig,
  linked?: LinkedTables,
): { data: GroupedRecord[]; seriesNames: string[] } {
  const passed = filterChartRows(rows, properties, config.filters)
  const split = propertyOf(properties, config.groupBy)
  const nameOf = (row: DatabaseRow) =>
    seriesKey((split && cellText(split, cellOf(row, split.id), linked)) || unknown)
  const met = new Set(passed.map(nameOf))
  // Options keep the order that people gave them; other names stand by the alphabet, and the rest last.
  const options = split ? selectOptions(split).map(({ name }) => seriesKey(name)) : []
  const others = [...met].filter((name) => !options.includes(name) && name !== unknown)
  const seriesNames = [...new Set([...options, ...others.sort(compare), unknown])].filter((name) =>
    met.has(name),
  )

  const property = propertyOf(properties, config.yAxis.propertyId)
  const data = [...groupByKey(passed, properties, config, linked)].map(([x, group]) => {
    const series = groupBy(group, nameOf)
    const figures = seriesNames.map((name) => [
      name,
      aggregateCells(series.get(name) ?? [], property, config.yAxis.aggregation, linked),
    ])
    return Object.fromEntries([['x', x], ...figures]) as GroupedRecord
  })
  return { data: data.sort(byKey), seriesNames }
}

/** More slices than this can't be told apart. */
const mostSlices = 8

/** Slices from the largest. A pie shows parts of a whole, so what is not above 0 has none. */
export function buildPieSlices(
  rows: Rows,
  properties: Properties,
  config: ChartConfig,
  linked?: LinkedTables,
): PieSlice[] {
  const slices = buildSeries(rows, properties, config, linked)
    .map(({ label, y }) => ({ x: label, y }))
    .filter(({ y }) => y > 0)
    .sort((one, other) => other.y - one.y)
  const { aggregation = 'sum' } = config.yAxis
  // Averages and the like don't add up to one of the rest.
  const canMerge = aggregation === 'sum' || aggregation === 'count'
  if (slices.length <= mostSlices || !canMerge) return slices
  const rest = slices.slice(mostSlices - 1)
  return [
    ...slices.slice(0, mostSlices - 1),
    { x: `${rest.length} others`, y: aggregateValues(rest.map(({ y }) => y)) },
  ]
}

/** One figure for all rows, and how far it lies from another one. */
export function buildNumberValue(
  rows: Rows,
  properties: Properties,
  config: ChartConfig,
  linked?: LinkedTables,
): NumberValue {
  const passed = filterChartRows(rows, properties, config.filters)
  const figure = (id: string | undefined) =>
    aggregateCells(passed, propertyOf(properties, id), config.yAxis.aggregation, linked)
  const value = figure(config.yAxis.propertyId)
  if (!config.comparisonPropertyId) return { value }
  const comparison = figure(config.comparisonPropertyId)
  const changePercent = comparison === 0 ? 0 : ((value - comparison) / comparison) * 100
  return { value, comparison, changePercent }
}
