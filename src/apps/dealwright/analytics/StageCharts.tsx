/*
 * Draws the stage, funnel, aging, trend and waterfall cards from figures the caller has already
 * worked out. The bar and area charts hand copied rows to ChartCard, while the funnel, days and
 * waterfall cards are lists of BarRow whose widths are percentages worked out here. In the funnel
 * and the waterfall a row is also compared with the one before it, so the order of the series
 * decides the figures shown between the rows. The cards keep no state of their own.
 */
import { memo } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { percentOf, type Stage } from '#lib/deals/deal.ts'
import { useShortMoney } from '../parts/money.ts'
import { BarRow, Panel, toneOf } from './Panel.tsx'

interface StagePoint {
  name: string
  count: number
  value: number
  color: string
}

/**
 * Copies each point and repeats its colour as `fill`, because the bar series below name no colour
 * themselves. The copies leave the caller's readonly points untouched.
 */
const filled = <T extends { color: string }>(series: readonly T[]): Record<string, unknown>[] =>
  series.map((point) => ({ ...point, fill: point.color }))
/**
 * Counts have no halves, so a fraction gets an empty label: 2 is written out, 2.5 becomes ''.
 */
const whole = (value: number) => (Number.isInteger(value) ? writeFigure(value) : '')

export const StageBarCharts = memo(function StageBarCharts({
  series,
}: {
  series: readonly StagePoint[]
}) {
  const money = useShortMoney()
  return (
    <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
      <ChartCard
        title="Deals by Stage"
        kind="bar"
        data={filled(series)}
        xKey="name"
        series={[{ key: 'count', label: 'Count' }]}
        numberFormat={whole}
        hideLegend
      />
      <ChartCard
        title="Value by Stage"
        kind="bar"
        data={filled(series)}
        xKey="name"
        series={[{ key: 'value', label: 'Value' }]}
        numberFormat={money}
        hideLegend
      />
    </div>
  )
})

/**
 * `name` is the React key of a row as well as its label, so two points of one series must not
 * share it.
 */
interface FunnelPoint {
  name: string
  value: number
  color: string
}

export const AnalyticsFunnelCard = memo(function AnalyticsFunnelCard({
  series,
}: {
  series: readonly FunnelPoint[]
}) {
  // The 1 keeps the divisor above zero when the series is empty or holds nothing but zeros. With
  // values 40 and 20 the bars are 100 and 50 percent wide.
  const largest = Math.max(1, ...series.map(({ value }) => value))
  return (
    <Panel title="Pipeline Funnel" note="Open deals that came this far">
      <ul className="flex flex-col gap-1">
        {series.map(({ name, value, color }, i) => {
          // The first row has nothing before it and gets 0, which leaves out its conversion line.
          // An empty stage before this one does the same, so no rate over zero is shown.
          const before = series[i - 1]?.value ?? 0
          const rate = percentOf(value, before)
          return (
            <li key={name}>
              {before > 0 && (
                <p className={`pl-[8.25rem] text-xs ${toneOf(rate, 70, 40)}`}>
                  ↓ {rate}% conversion
                </p>
              )}
              <BarRow name={name} color={color} width={(value / largest) * 100} left={value} />
            </li>
          )
        })}
      </ul>
    </Panel>
  )
})

/**
 * Bars are measured against a fixed 60 days and not against the longest stage, so a bar keeps its
 * length when other stages change: 30 days fills half.
 */
export const AvgDaysInStageCard = ({
  series,
}: {
  series: readonly (Stage & { days: number })[]
}) => (
  <Panel title="Avg. Days in Stage">
    <ul className="flex flex-col gap-1.5">
      {series.map(({ id, name, color, days }) => (
        <li key={id}>
          <BarRow name={name} color={color} width={(days / 60) * 100} left={`${days}d`} />
        </li>
      ))}
    </ul>
  </Panel>
)

interface AgingPoint {
  name: string
  count: number
  color: string
}

/**
 * The description stands in for the hidden legend. Its three colours are written here while the
 * bars take theirs from the series, so a colour changed by the caller has to be changed here, too.
 */
export const DealAgingCard = memo(({ series }: { series: readonly AgingPoint[] }) => (
  <ChartCard
    title="Deal Aging Distribution"
    description={
      <>
        <Mark color="#10b981" /> Healthy <Mark color="#f59e0b" /> Aging <Mark color="#ef4444" />{' '}
        Stale
      </>
    }
    kind="bar"
    data={filled(series)}
    xKey="name"
    series={[{ key: 'count', label: 'Count' }]}
    numberFormat={whole}
    hideLegend
  />
))

/**
 * Declared after the card that uses it, which works because the name is read when that card
 * renders, not when it is defined. It is hidden from screen readers, as the word beside it says
 * the same.
 */
const Mark = ({ color }: { color: string }) => (
  <span
    aria-hidden
    className="ml-1.5 inline-block size-2 rounded-full first:ml-0"
    style={{ background: color }}
  />
)

interface TrendPoint {
  month: string
  created: number
  won: number
  lost: number
}

/**
 * Here the colours belong to the three lines and not to the points, so the rows are copied without
 * a `fill` and the legend stays. The keys must match the fields of TrendPoint.
 */
export const MonthlyTrendsCard = memo(({ series }: { series: readonly TrendPoint[] }) => (
  <ChartCard
    title="Monthly Trends"
    kind="area"
    data={series.map((point) => ({ ...point }))}
    xKey="month"
    series={[
      { key: 'created', label: 'Created', color: '#14b8a6' },
      { key: 'won', label: 'Won', color: '#10b981' },
      { key: 'lost', label: 'Lost', color: '#ef4444', isDashed: true },
    ]}
    numberFormat={whole}
  />
))

interface WaterfallPoint {
  name: string
  reached: number
  rate: number
  color: string
}

export function ConversionWaterfallCard({ series }: { series: readonly WaterfallPoint[] }) {
  const largest = Math.max(1, ...series.map(({ reached }) => reached))
  return (
    <Panel title="Conversion Waterfall" note="Deals that reached each stage">
      <ul className="flex flex-col gap-1">
        {series.map(({ name, reached, rate, color }, i) => {
          const before = series[i - 1]?.reached ?? 0
          // From 50 to 30 deals, 20 dropped, which is 40% of the 50. In the first row `before` is
          // 0, so the result is not positive and the line is left out; a stage with more deals
          // than the one before it shows none either.
          const dropped = before - reached
          return (
            <li key={name}>
              {dropped > 0 && (
                <p className="pl-[8.25rem] text-destructive text-xs">
                  ↓ {dropped} dropped ({percentOf(dropped, before)}%)
                </p>
              )}
              <BarRow
                name={name}
                color={color}
                width={(reached / largest) * 100}
                left={reached}
                right={`${rate}%`}
              />
            </li>
          )
        })}
      </ul>
    </Panel>
  )
}
