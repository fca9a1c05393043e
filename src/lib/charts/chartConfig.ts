import { isObject, readList, readObject, readText } from '#lib/read.ts'

export const chartTypes = ['bar', 'line', 'area', 'pie', 'scatter', 'number'] as const
export type ChartType = (typeof chartTypes)[number]

export const chartAggregations = ['sum', 'average', 'count', 'countDistinct', 'min', 'max'] as const
export type ChartAggregation = (typeof chartAggregations)[number]

export const dateBuckets = ['day', 'week', 'month', 'quarter', 'year'] as const
export type DateBucket = (typeof dateBuckets)[number]

export type LegendPosition = 'top' | 'bottom' | 'left' | 'right' | 'none'

export interface ChartFilter {
  propertyId: string
  operator: string
  value: string | number
}

/** What a chart shows and how it looks, as it is stored. */
export interface ChartConfig {
  type: ChartType
  title?: string
  xAxis: { propertyId: string; label?: string }
  yAxis: { propertyId: string; label?: string; aggregation?: ChartAggregation }
  /** One series for each value of this column. */
  groupBy?: string
  filters?: ChartFilter[]
  dateBucket?: DateBucket
  /** Someone chose the bucket; otherwise it follows the dates. */
  dateBucketManual?: boolean
  comparisonPropertyId?: string
  comparisonLabel?: string
  prefix?: string
  suffix?: string
  orientation?: 'vertical' | 'horizontal'
  stacked?: boolean
  donut?: boolean
  showGrid?: boolean
  showLegend?: boolean
  legendPosition?: LegendPosition
  showLabels?: boolean
  colorScheme?: string
  customColors?: string[]
  sizeBy?: string
  /** The table that a dashboard's chart is drawn from. */
  databaseId?: string
}

export const defaultChartConfig: ChartConfig = {
  type: 'bar',
  xAxis: { propertyId: '' },
  yAxis: { propertyId: '', aggregation: 'sum' },
  orientation: 'vertical',
  showGrid: true,
  showLegend: true,
  legendPosition: 'bottom',
  showLabels: false,
  colorScheme: 'default',
}

/** A stored chart with the parts that drawing needs, whatever was written there. */
export function readChartConfig(stored: unknown): ChartConfig {
  const config = readObject(stored)
  const axis = (value: unknown) => {
    const held = readObject(value)
    return { ...held, propertyId: readText(held.propertyId, '') }
  }
  return {
    ...(config as Partial<ChartConfig>),
    type: readText(config.type, 'bar') as ChartType,
    xAxis: axis(config.xAxis),
    yAxis: axis(config.yAxis),
    filters: readList(config.filters).filter(isObject) as unknown as ChartFilter[],
    customColors: readList(config.customColors).filter((color) => typeof color === 'string'),
  }
}

/** A number card needs one column, every other kind two. */
export const isReadyToDraw = ({ type, xAxis, yAxis }: ChartConfig): boolean =>
  yAxis.propertyId !== '' && (type === 'number' || xAxis.propertyId !== '')

/** Another kind of chart over the same columns. What only the old kind knows is cleared. */
export const withChartType = (config: ChartConfig, type: ChartType): ChartConfig => ({
  ...config,
  type,
  orientation: type === 'bar' ? 'vertical' : undefined,
  stacked: undefined,
  donut: type === 'pie' ? false : undefined,
})
