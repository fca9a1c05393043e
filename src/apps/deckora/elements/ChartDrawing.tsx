/*
 * Draws the figures of a chart with recharts as bars, lines, areas, a pie or a donut. Labels and
 * datasets become one row for each label with a column for each series, while round charts take
 * slices from the first dataset alone. The room for axes and names is estimated from the font size
 * and the length of the texts, not measured. An unknown kind is drawn as plain bars of its first
 * dataset, without tooltip or legend.
 */
import {
  Area,
  AreaChart,
  Bar,
  BarChart,
  CartesianGrid,
  Legend,
  Line,
  LineChart,
  Pie,
  PieChart,
  type PieLabelRenderProps,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { fontFamily } from '#core/fonts/fonts.ts'
import { useNotation } from '#core/ui/notation.ts'
import { writeNumber } from '#lib/numericText.ts'
import { readNumber, readText } from '#lib/read.ts'
import { colorOf } from '../model/plainStyle.ts'
import type { Values } from '../model/slide.ts'
import { chartPalette, readChartData } from './chartData.ts'
import { fontOf } from './textStyle.ts'

interface ChartDrawingProps {
  content: Values
  style: Values
  width: number
  height: number
}

/**
 * Recharts lets its shapes grow into place by default; a slide needs them finished at once.
 */
const still = { isAnimationActive: false } as const
/** A press on a chart is one on its slide. */
const untouched = { pointerEvents: 'none' } as const

/** The figures of a chart element, as large as its box. */
export default function ChartDrawing({ content, style, width, height }: ChartDrawingProps) {
  const kind = readText(content.chartType, 'bar')
  const { labels, datasets } = readChartData(content.data)
  const fontSize = readNumber(style.fontSize, 11)
  const color = colorOf(style.color, '#64748b')
  const font = { fontSize, fontFamily: fontFamily(fontOf(style)) }
  const { locale } = useNotation()
  // Past the end of the palette the colours begin again.
  const colorAt = (i: number) => chartPalette[i % chartPalette.length]!
  const isRound = kind === 'pie' || kind === 'donut'
  const isKnown = ['bar', 'line', 'area'].includes(kind)
  // Two series may have one name, and each needs its own values.
  const series = (isKnown ? datasets : datasets.slice(0, 1)).map((set, i) => ({
    ...set,
    key: `series${i}`,
    name: set.label || `series${i}`,
    color: colorOf(set.color, colorAt(i)),
  }))
  // The labels decide the rows: a missing value counts as 0, and values beyond the last label are
  // not drawn. Labels A and B with the values [3] give A 3 and B 0 under `series0`.
  const rows = labels.map((name, at) => ({
    name,
    ...Object.fromEntries(series.map(({ key, values }) => [key, values[at] ?? 0])),
  }))
  const tooltip = <Tooltip {...still} wrapperStyle={font} />
  if (isRound) {
    // Each slice has the palette colour of its position; a colour set on the dataset is not used
    // here.
    const slices = labels.map((name, i) => ({
      name,
      value: datasets[0]?.values[i] ?? 0,
      fill: colorAt(i),
    }))
    return (
      <PieChart width={width} height={height} accessibilityLayer={false} style={untouched}>
        <Pie
          {...still}
          data={slices}
          dataKey="value"
          nameKey="name"
          outerRadius={fontSize > 14 ? '68%' : '80%'}
          innerRadius={kind === 'donut' ? '40%' : 0}
          label={({ name, percent = 0, x, y, textAnchor }: PieLabelRenderProps) => (
            // Slices may be light, and their names are read on the slide.
            <text {...{ x, y, textAnchor }} fill={color} dominantBaseline="central" style={font}>
              {`${name} ${Math.round(percent * 100)}%`}
            </text>
          )}
          labelLine
          rootTabIndex={-1}
        />
        {tooltip}
      </PieChart>
    )
  }
  const Frame = kind === 'line' ? LineChart : kind === 'area' ? AreaChart : BarChart
  const tick = { ...font, fill: color }
  // Measured on a slide that is shown smaller, it would be too narrow.
  const values = series.flatMap((set) => set.values)
  // The 0 keeps a chart without values from yielding -Infinity.
  const most = Math.max(0, ...values.map(Math.abs))
  // The axis may end above the largest value, so a fifth is added before counting: 950 becomes
  // 1140 and needs 4 digits.
  const digits = `${Math.ceil(most * 1.2)}`.length
  // The smaller the steps, the more digits follow the point.
  const decimals = most > 0 && most < 5 ? 2 - Math.floor(Math.log10(most / 4)) : 0
  const signs = values.some((value) => value < 0) ? 1.5 : 0
  // Half a character for each separator between thousands: none for 3 digits, one for 4, two for
  // 7.
  const groups = Math.floor((digits - 1) / 3) * 0.5
  // With 950 as the largest value, none negative and size 11, this is 4.5 characters * 0.62 * 11 +
  // 14, about 45.
  const axisWidth = (digits + groups + decimals + signs) * 0.62 * fontSize + 14
  // Names that are wider than their place stand aslant, or some would be left out.
  const room = (width - axisWidth - fontSize) / Math.max(1, labels.length)
  // A character is taken to be 0.56 of the font size wide, so 12 characters at size 11 come to
  // about 74.
  const longest = Math.max(0, ...labels.map((name) => name.length)) * 0.56 * fontSize
  // In that example 74 exceeds 69 less 4.4, so the names are slanted. Where a name has 1.2 font
  // sizes or less, even slanted ones would not fit side by side, and they stay level.
  const isAslant = longest > room - 0.4 * fontSize && room > 1.2 * fontSize
  // An interval of 0 makes recharts show every name. Slanted names take at most a third of the
  // chart's height, or long ones would leave nothing for the figures.
  const names = isAslant
    ? {
        angle: -40,
        textAnchor: 'end' as const,
        interval: 0,
        height: Math.min(height / 3, longest * 0.65 + 1.6 * fontSize),
      }
    : { height: fontSize * 2.2 }
  return (
    <Frame
      width={width}
      height={height}
      data={rows}
      accessibilityLayer={false}
      style={untouched}
      margin={{ top: fontSize, right: fontSize, bottom: fontSize / 2, left: 0 }}
    >
      <CartesianGrid strokeDasharray="3 3" stroke={isKnown ? '#e2e8f0' : undefined} />
      <XAxis dataKey="name" tick={tick} tickMargin={fontSize / 3} {...names} />
      <YAxis
        tick={tick}
        width={axisWidth}
        tickFormatter={(value) => writeNumber(String(value), locale)}
      />
      {isKnown && tooltip}
      {isKnown && series.length > 1 && (
        <Legend
          wrapperStyle={font}
          iconSize={fontSize * 0.8}
          itemSorter={null}
          formatter={(name) => <span style={{ color, marginRight: fontSize }}>{name}</span>}
        />
      )}
      {series.map((set) => {
        // `key` is not among these, as React wants it given directly and not spread.
        const common = { ...still, dataKey: set.key, name: set.name }
        if (kind === 'line') {
          return (
            <Line
              key={set.key}
              {...common}
              type="monotone"
              stroke={set.color}
              strokeWidth={fontSize > 14 ? 4 : 2}
              dot={{ r: 4 }}
            />
          )
        }
        // The fill is mostly transparent, so that an area shows what lies behind it.
        if (kind === 'area') {
          return (
            <Area
              key={set.key}
              {...common}
              type="monotone"
              stroke={set.color}
              strokeWidth={2}
              fill={set.color}
              fillOpacity={0.3}
            />
          )
        }
        // Unknown kinds end here too, with square corners; known bars are rounded at the top only.
        return (
          <Bar key={set.key} {...common} fill={set.color} radius={isKnown ? [4, 4, 0, 0] : 0} />
        )
      })}
    </Frame>
  )
}
