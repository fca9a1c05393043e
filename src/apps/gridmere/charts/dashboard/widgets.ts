import { type ChartConfig, readChartConfig } from '#lib/charts/chartConfig.ts'
import { clamp } from '#lib/number.ts'
import { isObject, readList, readNumber, readObject, readOneOf, readText } from '#lib/read.ts'
import type { WidgetGrid } from './arrange.ts'

export const filterTypes = ['select', 'dateRange', 'search'] as const
export type FilterType = (typeof filterTypes)[number]

export interface TableConfig {
  databaseId?: string
  visibleProperties: string[]
  limit: number
}

export interface FilterConfig {
  databaseId?: string
  propertyId: string
  filterType: string
}

interface WidgetOf<Type extends string, Config> {
  id: string
  type: Type
  title: string
  config: Config
  grid: WidgetGrid
}

export type ChartWidget = WidgetOf<'chart', ChartConfig>
export type TextWidget = WidgetOf<'text', { text: string }>
export type FilterWidget = WidgetOf<'filter', FilterConfig>
export type TableWidget = WidgetOf<'table', TableConfig>
export type DashboardWidget = ChartWidget | TextWidget | FilterWidget | TableWidget

const sizes = {
  chart: { w: 6, h: 3 },
  text: { w: 4, h: 1 },
  filter: { w: 3, h: 1 },
  table: { w: 6, h: 3 },
}

/** What a new widget takes up. A single figure needs less room than a drawing, two dates more than a list. */
export function sizeOf({ type, config }: Pick<DashboardWidget, 'type' | 'config'>) {
  if ('type' in config && config.type === 'number') return { w: 3, h: 2 }
  if ('filterType' in config && config.filterType === 'dateRange') return { w: 5, h: 1 }
  return sizes[type]
}

/** How many rows a mini table shows, from what was typed: 10 where that says nothing. */
export function readRowLimit(typed: string): number {
  const number = Number.parseInt(typed, 10)
  return number ? clamp(number, 1, 100) : 10
}

/** A stored layout's widgets, complete whatever was written there. Those of unknown kinds are left out. */
export function readWidgets(layout: unknown): DashboardWidget[] {
  return readList(readObject(layout).widgets).flatMap((stored): DashboardWidget[] => {
    if (!isObject(stored)) return []
    const type = readOneOf(stored.type, ['chart', 'text', 'filter', 'table', 'none'], 'none')
    if (type === 'none') return []
    const grid = readObject(stored.grid)
    const config = readObject(stored.config)
    const { w, h } = sizes[type]
    const common = {
      id: readText(stored.id, '') || crypto.randomUUID(),
      title: readText(stored.title, ''),
      grid: {
        x: readNumber(grid.x, 0),
        y: readNumber(grid.y, 0),
        w: Math.max(1, readNumber(grid.w, w)),
        h: Math.max(1, readNumber(grid.h, h)),
      },
    }
    const databaseId = readText(config.databaseId, '') || undefined
    if (type === 'chart') return [{ ...common, type, config: readChartConfig(config) }]
    if (type === 'text') return [{ ...common, type, config: { text: readText(config.text, '') } }]
    if (type === 'filter') {
      const propertyId = readText(config.propertyId, '')
      const filterType = readText(config.filterType, 'select')
      return [{ ...common, type, config: { databaseId, propertyId, filterType } }]
    }
    const ids = readList(config.visibleProperties).filter((id) => typeof id === 'string')
    const limit = clamp(readNumber(config.limit, 10), 1, 100)
    return [{ ...common, type, config: { databaseId, visibleProperties: ids, limit } }]
  })
}
