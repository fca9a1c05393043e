import { type ReactNode, useId } from 'react'
import {
  Area,
  AreaChart,
  Bar,
  BarChart,
  BarStack,
  CartesianGrid,
  Line,
  LineChart,
  Pie,
  PieChart,
  ResponsiveContainer,
  Scatter,
  ScatterChart,
  Tooltip,
  XAxis,
  YAxis,
  ZAxis,
} from 'recharts'
import { tick } from '#core/ui/chartLook.ts'
import { compactNumber } from '#core/ui/chartNumber.ts'
import type { ChartConfig } from '#lib/charts/chartConfig.ts'
import { chartPalette, paletteColor } from '#lib/charts/palettes.ts'
import type { GroupedRecord } from '#lib/charts/shapeChart.ts'
import { roundTo } from '#lib/number.ts'
import { singleName } from './ChartRenderer.tsx'
import { ChartTooltip } from './ChartTooltip.tsx'
import type { ChartShape } from './useChartShape.ts'

interface ChartDrawingProps {
  config: ChartConfig
  shape: Exclude<ChartShape, { kind: 'number' }>
  onDataClick?: (data: unknown) => void
}

const margin = { top: 8, right: 16, bottom: 4, left: 4 }
const corner = 4

const writeTick = (value: unknown) =>
  typeof value === 'number' ? compactNumber(roundTo(value, 2)).replace('.0', '') : String(value)

/** For places that have room for one short line, which must not break. */
const shorten = (value: unknown) => {
  const text = String(value).replaceAll(' ', '\u00A0')
  return text.length > 14 ? `${text.slice(0, 13).trimEnd()}…` : text
}

/** As many names as can stand side by side lie; more of them lean, up to what can still be told apart. */
const mostLying = 6
const mostLeaning = 40
const leaning = { interval: 0, angle: -40, textAnchor: 'end', height: 72 } as const

const placeNames = (data: readonly object[]) => {
  if (data.length > mostLeaning) return { minTickGap: 12 }
  const letters = data.reduce(
    (sum, each) => sum + shorten((each as { x?: unknown }).x).length + 2,
    0,
  )
  return data.length > mostLying && letters > 70 ? leaning : { interval: 0 as const }
}

const gridLines = (isUpright: boolean) => (
  <CartesianGrid
    horizontal={isUpright}
    vertical={!isUpright}
    stroke="var(--muted-foreground)"
    strokeOpacity={0.35}
    strokeDasharray="3 3"
  />
)

const caption = (value: string | undefined, isUpright?: boolean) =>
  value
    ? {
        value,
        fill: 'var(--muted-foreground)',
        fontSize: 11,
        ...(isUpright
          ? {
              angle: -90,
              position: 'insideLeft' as const,
              style: { textAnchor: 'middle' as const },
            }
          : { position: 'insideBottom' as const, offset: -2 }),
      }
    : undefined

/** The bars, lines or slices themselves. */
export function ChartDrawing({ config, shape, onDataClick }: ChartDrawingProps) {
  return (
    <ResponsiveContainer debounce={20}>
      {shape.kind === 'pie' ? (
        drawPie(config, shape, onDataClick)
      ) : config.type === 'scatter' && shape.kind === 'single' ? (
        drawScatter(config, shape, onDataClick)
      ) : (
        <AlongAxis config={config} shape={shape as AxisShape} onDataClick={onDataClick} />
      )}
    </ResponsiveContainer>
  )
}

function drawPie(
  config: ChartConfig,
  { slices, total }: Extract<ChartShape, { kind: 'pie' }>,
  onClick: ChartDrawingProps['onDataClick'],
) {
  const palette = chartPalette(config)
  return (
    <PieChart
      accessibilityLayer={false}
      margin={config.showLabels ? { top: 16, bottom: 16 } : undefined}
    >
      <Pie
        data={slices.map((slice, index) => ({ ...slice, fill: paletteColor(palette, index) }))}
        dataKey="y"
        nameKey="x"
        outerRadius="80%"
        innerRadius={config.donut ? '50%' : 0}
        paddingAngle={slices.length > 1 ? 2 : 0}
        stroke="none"
        label={
          config.showLabels
            ? (slice) => <SliceLabel {...slice} hasName={!config.showLegend} />
            : undefined
        }
        labelLine={false}
        isAnimationActive={false}
        onClick={({ payload }) => onClick?.(payload)}
      />
      <Tooltip isAnimationActive={false} content={<ChartTooltip kind="pie" total={total} />} />
    </PieChart>
  )
}

interface SliceLabelProps {
  x?: number | string
  y?: number | string
  textAnchor?: string
  name?: string | number
  percent?: number
  /** No legend says what the slices are. */
  hasName: boolean
}

const SliceLabel = ({ x, y, textAnchor, name, percent = 0, hasName }: SliceLabelProps) => (
  <text
    x={x}
    y={y}
    textAnchor={textAnchor as 'start'}
    dominantBaseline="central"
    fill="var(--foreground)"
    fontSize={11}
  >
    {hasName && `${shorten(name)} `}
    {(percent * 100).toFixed(0)}%
  </text>
)

const numberOr0 = (value: unknown) => (typeof value === 'number' ? value : 0)

function drawScatter(
  config: ChartConfig,
  { points }: Extract<ChartShape, { kind: 'single' }>,
  onClick: ChartDrawingProps['onDataClick'],
) {
  const { showGrid, xAxis, yAxis, sizeBy } = config
  const axis = { type: 'number', tick, tickLine: false, tickFormatter: writeTick } as const
  return (
    <ScatterChart accessibilityLayer={false} margin={{ ...margin, bottom: xAxis.label ? 16 : 4 }}>
      {showGrid && (
        <CartesianGrid
          stroke="var(--muted-foreground)"
          strokeOpacity={0.35}
          strokeDasharray="3 3"
        />
      )}
      <XAxis
        {...axis}
        dataKey="x"
        name={xAxis.label || 'X'}
        axisLine={{ stroke: 'var(--border)' }}
        label={caption(xAxis.label)}
      />
      <YAxis {...axis} dataKey="y" name={yAxis.label || 'Y'} width={48} axisLine={false} />
      <ZAxis dataKey="size" name="Size" range={sizeBy ? [50, 400] : [100, 100]} />
      <Tooltip isAnimationActive={false} content={<ChartTooltip kind="scatter" />} />
      <Scatter
        name={singleName(config)}
        data={points.map((point) => ({ size: 100, ...point, x: numberOr0(point.x) }))}
        fill={paletteColor(chartPalette(config), 0)}
        fillOpacity={0.75}
        isAnimationActive={false}
        onClick={({ payload }) => onClick?.(payload)}
      />
    </ScatterChart>
  )
}

type AxisShape = Extract<ChartShape, { kind: 'grouped' | 'single' }>

/** Bars, lines and areas: a figure for each value along an axis. */
function AlongAxis({
  config,
  shape,
  onDataClick,
  ...size
}: ChartDrawingProps & { shape: AxisShape }) {
  const { type, showGrid, stacked, xAxis, yAxis } = config
  const ids = useId().replace(/\W/g, '')
  const palette = chartPalette(config)
  const isSingle = shape.kind === 'single'
  const isLying = type === 'bar' && config.orientation === 'horizontal'
  const kind = type as 'bar' | 'line' | 'area'
  const data: object[] =
    shape.kind === 'single'
      ? shape.points.map((point, index) => ({
          ...point,
          ...(type === 'bar' && { fill: paletteColor(palette, index) }),
        }))
      : shape.data
  const series = isSingle
    ? [{ key: 'y', name: singleName(config), read: 'y' as const }]
    : shape.seriesNames.map((name) => ({
        key: name,
        name,
        // As a text, a name with a dot would be taken for a path.
        read: (record: GroupedRecord) => record[name],
      }))

  const draw = ({ key, name, read }: (typeof series)[number], index: number): ReactNode => {
    const ink = paletteColor(palette, index)
    const common = { dataKey: read as 'y', name, isAnimationActive: false }
    const dots = {
      dot: { r: 4, strokeWidth: 0, fill: ink },
      activeDot: {
        r: 6,
        onClick: (_: unknown, point: unknown) =>
          isSingle && onDataClick?.((point as { payload?: unknown }).payload),
      },
    }
    if (type === 'line') {
      return <Line {...common} {...dots} key={key} type="monotone" stroke={ink} strokeWidth={2} />
    }
    if (type === 'area') {
      return (
        <Area
          {...common}
          {...dots}
          key={key}
          type="monotone"
          stroke={ink}
          strokeWidth={2}
          fill={`url(#${ids}${index})`}
          fillOpacity={1}
          stackId={stacked ? 'all' : undefined}
          onClick={() => isSingle && onDataClick?.(data)}
        />
      )
    }
    return (
      <Bar
        {...common}
        key={key}
        fill={ink}
        maxBarSize={56}
        radius={
          stacked && !isSingle ? 0 : isLying ? [0, corner, corner, 0] : [corner, corner, 0, 0]
        }
        onClick={({ payload }) => isSingle && onDataClick?.(payload)}
      />
    )
  }

  const Frame = type === 'line' ? LineChart : type === 'area' ? AreaChart : BarChart
  const keys = { dataKey: 'x', tick, tickLine: false, type: 'category' } as const
  const figures = { tick, tickLine: false, axisLine: false, tickFormatter: writeTick } as const
  const drawn = series.map(draw)
  return (
    <Frame
      accessibilityLayer={false}
      {...size}
      data={data}
      layout={isLying ? 'vertical' : 'horizontal'}
      margin={{ ...margin, bottom: xAxis.label && !isLying ? 16 : 4 }}
      barCategoryGap="22%"
      barGap={1}
    >
      {type === 'area' && (
        <defs>
          {series.map(({ key }, index) => (
            <linearGradient key={key} id={`${ids}${index}`} x1="0" y1="0" x2="0" y2="1">
              <stop offset="0%" stopColor={paletteColor(palette, index)} stopOpacity={0.8} />
              <stop offset="100%" stopColor={paletteColor(palette, index)} stopOpacity={0.1} />
            </linearGradient>
          ))}
        </defs>
      )}
      {showGrid && gridLines(!isLying)}
      {isLying ? (
        <XAxis {...figures} type="number" />
      ) : (
        <XAxis
          {...keys}
          axisLine={{ stroke: 'var(--border)' }}
          {...placeNames(data)}
          // A name too long for its place would not be drawn at all.
          tickFormatter={shorten}
          label={caption(xAxis.label)}
        />
      )}
      {isLying ? (
        <YAxis
          {...keys}
          width={100}
          axisLine={{ stroke: 'var(--border)' }}
          tickFormatter={shorten}
          interval={data.length > 12 ? undefined : 0}
        />
      ) : (
        <YAxis {...figures} width={yAxis.label ? 64 : 48} label={caption(yAxis.label, true)} />
      )}
      <Tooltip
        isAnimationActive={false}
        cursor={
          type === 'bar'
            ? { fill: 'var(--foreground)', fillOpacity: 0.05, stroke: 'none' }
            : { stroke: 'var(--border)' }
        }
        content={<ChartTooltip kind={kind} mean={shape.kind === 'single' ? shape.mean : 0} />}
      />
      {type === 'bar' && stacked && !isSingle ? (
        <BarStack radius={isLying ? [0, corner, corner, 0] : [corner, corner, 0, 0]}>
          {drawn}
        </BarStack>
      ) : (
        drawn
      )}
    </Frame>
  )
}
