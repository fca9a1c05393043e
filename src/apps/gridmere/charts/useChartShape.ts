import { useMemo } from 'react'
import type { ChartConfig } from '#lib/charts/chartConfig.ts'
import {
  buildGroupedSeries,
  buildNumberValue,
  buildPieSlices,
  buildSeries,
  type ChartPoint,
  type GroupedRecord,
  type NumberValue,
  type PieSlice,
} from '#lib/charts/shapeChart.ts'
import type { DatabaseProperty, DatabaseRow, LinkedTables } from '#lib/databases/model.ts'
import { sum } from '#lib/number.ts'

export type ChartShape =
  | { kind: 'number'; number: NumberValue }
  | { kind: 'pie'; slices: PieSlice[]; total: number }
  | { kind: 'grouped'; data: GroupedRecord[]; seriesNames: string[]; left: number }
  | { kind: 'single'; points: ChartPoint[]; mean: number; left: number }

/** More than these can't be told apart on a screen, and drawing them would hold up the page. */
const mostPoints = 500
const mostSeries = 20

const splits = (config: ChartConfig) =>
  config.groupBy && ['bar', 'line', 'area'].includes(config.type)

export function shapeChart(
  rows: readonly DatabaseRow[],
  properties: readonly DatabaseProperty[],
  config: ChartConfig,
  linked?: LinkedTables,
): ChartShape {
  const given = [rows, properties, config, linked] as const
  if (config.type === 'number') return { kind: 'number', number: buildNumberValue(...given) }
  if (config.type === 'pie') {
    const slices = buildPieSlices(...given)
    return { kind: 'pie', slices, total: sum(slices.map(({ y }) => y)) }
  }
  if (splits(config)) {
    const { data, seriesNames } = buildGroupedSeries(...given)
    return {
      kind: 'grouped',
      data: data.slice(0, mostPoints),
      seriesNames: seriesNames.slice(0, mostSeries),
      left: Math.max(0, data.length - mostPoints) + Math.max(0, seriesNames.length - mostSeries),
    }
  }
  const points = buildSeries(...given)
  return {
    kind: 'single',
    points: points.slice(0, mostPoints),
    mean: sum(points.map(({ y }) => y)) / (points.length || 1),
    left: Math.max(0, points.length - mostPoints),
  }
}

/** Shaped again only when rows, columns or settings change, so that hovering costs nothing. */
export const useChartShape = (
  rows: readonly DatabaseRow[],
  properties: readonly DatabaseProperty[],
  config: ChartConfig,
  linked?: LinkedTables,
): ChartShape =>
  useMemo(() => shapeChart(rows, properties, config, linked), [rows, properties, config, linked])
