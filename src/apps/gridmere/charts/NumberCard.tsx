import { ArrowDown, ArrowUp, Minus } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import type { ChartConfig } from '#lib/charts/chartConfig.ts'
import type { NumberValue } from '#lib/charts/shapeChart.ts'
import { formatNumberValue, numberFormat } from '#lib/databases/formatNumber.ts'
import type { DatabaseProperty } from '#lib/databases/model.ts'
import { pageFigures } from '#lib/pageNotation.ts'

const isCount = (aggregation: string | undefined) =>
  aggregation === 'count' || aggregation === 'countDistinct'

const twoPlaces = pageFigures({ maximumFractionDigits: 2 })

/** A figure between its prefix and suffix; without them it is written as its column is. */
export function writeFigure(
  value: number,
  { prefix = '', suffix = '', yAxis }: ChartConfig,
  property: DatabaseProperty | undefined,
): string {
  const settings = numberFormat(property?.options)
  const hasFormat = settings.format === 'currency' || settings.format === 'percent'
  if (!prefix && !suffix && hasFormat && !isCount(yAxis.aggregation)) {
    return formatNumberValue(value, settings)
  }
  return prefix + twoPlaces(value) + suffix
}

interface NumberCardProps {
  config: ChartConfig
  number: NumberValue
  properties: readonly DatabaseProperty[]
}

/** One figure, as large as the card lets it be. */
export function NumberCard({ config, number, properties }: NumberCardProps) {
  const { value, comparison, changePercent = 0 } = number
  const write = (figure: number, id: string | undefined) =>
    writeFigure(
      figure,
      config,
      properties.find((property) => property.id === id),
    )
  const text = write(value, config.yAxis.propertyId)
  const Mark = changePercent > 0 ? ArrowUp : changePercent < 0 ? ArrowDown : Minus
  return (
    <div className="@container flex size-full flex-col items-center justify-center gap-1 overflow-hidden text-center">
      {config.title && (
        <h4 className="max-w-full truncate text-muted-foreground text-sm">{config.title}</h4>
      )}
      <div
        title={text}
        style={{
          fontSize: `clamp(1.25rem, ${Math.round(130 / Math.max(text.length, 5))}cqw, 3rem)`,
        }}
        className="max-w-full truncate font-semibold tabular-nums leading-tight tracking-tight"
      >
        {text}
      </div>
      {comparison !== undefined && (
        <>
          <div
            className={cn(
              'flex items-center gap-1 text-sm tabular-nums [&_svg]:size-4',
              changePercent > 0 && 'text-success',
              changePercent < 0 && 'text-destructive',
              changePercent === 0 && 'text-muted-foreground',
            )}
          >
            <Mark aria-hidden />
            {changePercent > 0 ? '+' : ''}
            {changePercent.toFixed(1)}%{config.comparisonLabel && ` ${config.comparisonLabel}`}
          </div>
          <div className="text-muted-foreground text-xs tabular-nums">
            vs {write(comparison, config.comparisonPropertyId)}
          </div>
        </>
      )}
    </div>
  )
}
