import { ChartColumn } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Spinner } from '#core/ui/Spinner.tsx'
import { type ChartConfig, chartTypes, isReadyToDraw } from '#lib/charts/chartConfig.ts'
import { chartPalette, paletteColor } from '#lib/charts/palettes.ts'
import type { DatabaseProperty, DatabaseRow, LinkedTables } from '#lib/databases/model.ts'
import { ChartDrawing } from './ChartDrawing.tsx'
import { NumberCard } from './NumberCard.tsx'
import { type ChartShape, useChartShape } from './useChartShape.ts'

export interface ChartData {
  rows: readonly DatabaseRow[]
  properties: readonly DatabaseProperty[]
  linked?: LinkedTables
}

interface ChartRendererProps extends ChartData {
  config: ChartConfig
  isLoading?: boolean
  /** Told of the bar, point or slice that was clicked. */
  onDataClick?: (data: unknown) => void
  /** Of the drawing; it fills its container where they are missing. */
  width?: number
  height?: number
}

const Message = ({ children }: { children: ReactNode }) => (
  <div className="grid size-full min-h-24 place-items-center text-muted-foreground">{children}</div>
)

/** Draws one chart over the rows of a table. */
export function ChartRenderer({ isLoading, width, height, ...props }: ChartRendererProps) {
  const { config, rows, properties } = props
  const content = () => {
    if (isLoading) {
      return (
        <Message>
          <Spinner />
        </Message>
      )
    }
    if (rows.length === 0 || properties.length === 0) return <Message>No data available</Message>
    if (!chartTypes.includes(config.type)) return <Message>Unknown chart type</Message>
    return <ShapedChart {...props} />
  }
  return (
    <div style={{ width, height }} className="size-full min-h-0 min-w-0">
      {content()}
    </div>
  )
}

function ShapedChart({ config, rows, properties, linked, onDataClick }: ChartRendererProps) {
  const shape = useChartShape(rows, properties, config, linked)
  if (shape.kind === 'number') {
    return <NumberCard config={config} number={shape.number} properties={properties} />
  }
  const isEmpty =
    shape.kind === 'pie'
      ? shape.slices.length === 0
      : (shape.kind === 'single' ? shape.points : shape.data).length === 0
  if (isEmpty) return <Message>No data available</Message>

  const { showLegend, legendPosition = 'bottom' } = config
  const legend = showLegend && legendPosition !== 'none' && (
    <ChartLegend config={config} shape={shape} />
  )
  return (
    <div className="flex size-full min-h-0 flex-col gap-2">
      {legendPosition !== 'bottom' && legend}
      <div aria-hidden className="min-h-0 min-w-0 flex-1">
        <ChartDrawing config={config} shape={shape} onDataClick={onDataClick} />
      </div>
      {legendPosition === 'bottom' && legend}
      {'left' in shape && shape.left > 0 && (
        <p className="text-center text-muted-foreground text-xs">
          {writeFigure(shape.left)} more have no room here. Filter the data, or choose a column with
          fewer values.
        </p>
      )}
      <ChartTable config={config} shape={shape} />
    </div>
  )
}

type DrawnShape = Exclude<ChartShape, { kind: 'number' }>

const places: Record<string, string> = { left: 'justify-start', right: 'justify-end' }

/** What a chart's single series is called. */
export const singleName = ({ type, title, yAxis }: ChartConfig): string =>
  type === 'scatter' ? title || 'Data' : yAxis.label || 'Value'

function ChartLegend({ config, shape }: { config: ChartConfig; shape: DrawnShape }) {
  const palette = chartPalette(config)
  const names =
    shape.kind === 'pie'
      ? shape.slices.map(({ x }) => x)
      : shape.kind === 'grouped'
        ? shape.seriesNames
        : [singleName(config)]
  return (
    <ul
      className={cn(
        'flex max-h-14 shrink-0 flex-wrap gap-x-4 gap-y-1 overflow-y-auto text-xs',
        places[config.legendPosition ?? ''] ?? 'justify-center',
      )}
    >
      {names.map((name, index) => (
        <li key={name} className="flex min-w-0 max-w-48 items-center gap-1.5">
          <span
            aria-hidden
            style={{ background: paletteColor(palette, index) }}
            className="size-2 shrink-0 rounded-full"
          />
          <span className="truncate">{name}</span>
        </li>
      ))}
    </ul>
  )
}

const mostRead = 100

/** The same figures for those who can't see the chart. */
function ChartTable({ config, shape }: { config: ChartConfig; shape: DrawnShape }) {
  const names = shape.kind === 'grouped' ? shape.seriesNames : [singleName(config)]
  const lines: [string, number[]][] =
    shape.kind === 'grouped'
      ? shape.data.map((record) => [String(record.x), names.map((name) => Number(record[name]))])
      : (shape.kind === 'pie' ? shape.slices : shape.points).map(({ x, y }) => [String(x), [y]])
  return (
    <div className="sr-only">
      <table>
        <thead>
          <tr>
            <td />
            {names.map((name) => (
              <th key={name}>{name}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {lines.slice(0, mostRead).map(([x, figures]) => (
            <tr key={x}>
              <th>{x}</th>
              {names.map((name, index) => (
                <td key={name}>{writeFigure(figures[index]!)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

/** A chart while its settings are being chosen. */
export function ChartPreview(props: ChartRendererProps) {
  if (isReadyToDraw(props.config)) return <ChartRenderer {...props} />
  return (
    <div className="grid size-full place-items-center">
      <EmptyHint
        icon={ChartColumn}
        title="Configure the chart axes to see a preview"
        hint="Select columns for X and Y axes in the Data tab"
      />
    </div>
  )
}
