import { cellOf, type DatabaseProperty, type DatabaseRow, optionOf } from '#lib/databases/model.ts'
import { type ChartConfig, defaultChartConfig } from './chartConfig.ts'

export interface ChartSuggestion {
  name: string
  config: ChartConfig
}

const isMeasure = (rows: readonly DatabaseRow[]) => (property: DatabaseProperty) => {
  if (property.type !== 'number' && property.type !== 'formula') return false
  const filled = rows.slice(0, 200).map((row) => cellOf(row, property.id))
  return filled.some((cell) => typeof cell === 'number')
}

/** Charts that a table lends itself to, ready to be taken as they are. */
export function suggestCharts(
  properties: readonly DatabaseProperty[],
  rows: readonly DatabaseRow[],
): ChartSuggestion[] {
  const measures = properties.filter(isMeasure(rows))
  // Amounts of money are what most tables with them are about.
  const measure =
    measures.find((property) => optionOf(property, 'format') === 'currency') ?? measures[0]
  const choice = properties.find(({ type }) => type === 'select')
  const date = properties.find(({ type }) => type === 'date')
  const counted = properties.find(({ is_title }) => is_title) ?? properties[0]
  if (!counted || rows.length === 0) return []

  const isShare = measure && optionOf(measure, 'format') === 'percent'
  const figure = measure
    ? ({ propertyId: measure.id, aggregation: isShare ? 'average' : 'sum' } as const)
    : ({ propertyId: counted.id, aggregation: 'count' } as const)
  const subject = measure?.name ?? 'Rows'
  const make = (
    name: string,
    along: DatabaseProperty | undefined,
    more: Partial<ChartConfig>,
  ): ChartSuggestion => ({
    name,
    config: {
      ...defaultChartConfig,
      orientation: undefined,
      showLegend: false,
      xAxis: { propertyId: along?.id ?? '' },
      yAxis: figure,
      ...more,
    },
  })
  return [
    ...(date ? [make(`${subject} over time`, date, { type: 'area' })] : []),
    ...(choice
      ? [make(`${subject} by ${choice.name}`, choice, { type: 'bar', orientation: 'vertical' })]
      : []),
    ...(choice
      ? [
          make(`Rows by ${choice.name}`, choice, {
            type: 'pie',
            donut: true,
            showLegend: true,
            yAxis: { propertyId: counted.id, aggregation: 'count' },
          }),
        ]
      : []),
    ...(measure
      ? [make(`${isShare ? 'Average' : 'Total'} ${measure.name}`, undefined, { type: 'number' })]
      : []),
  ]
}
