/*
 * Shows what open deals may bring under three scenarios, by month and by stage, next to a score
 * for how far to rely on it. One memo turns deals, stages, clock and stored forecasts into all the
 * figures; the scenario totals and the comparison of past months also go into the score. The
 * selected scenario is state of its own and merely narrows the series of the monthly chart, so a
 * click on a card recomputes none of the figures.
 */
import { type LucideIcon, Rocket, ShieldCheck, Target } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Chart } from '#core/ui/ChartCard.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { Ring } from '#core/ui/Ring.tsx'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import { type Clock, closedIn, isOpen, isWon, monthText } from '#lib/deals/figures.ts'
import {
  compareForecasts,
  computeForecastConfidence,
  type ForecastStage,
  forecastByStage,
  projectMonths,
  type Scenarios,
  scenariosOf,
  winRateOf,
} from '#lib/deals/forecast.ts'
import { monthsAround } from '#lib/zone.ts'
import { useMoney, useShortMoney } from '../parts/money.ts'
import { useForecasts } from './figuresOf.ts'
import { Later } from './Later.tsx'
import { Dot, Nothing, Panel, toneOf } from './Panel.tsx'

interface RevenueForecastPanelProps {
  deals: readonly Deal[]
  stages: readonly Stage[]
  clock: Clock
}

/**
 * Names the cards, not the figures: 'worst' goes with the field `conservative` of `Scenarios`, and
 * `of` makes that link.
 */
type Scenario = 'best' | 'expected' | 'worst'

const cards: {
  key: Scenario
  /**
   * Read twice, as a field of the totals and as the series key in the monthly rows, so both have
   * to carry the same names.
   */
  of: keyof Scenarios
  label: string
  subtitle: string
  icon: LucideIcon
  /**
   * Classes are written out in full because Tailwind finds them by scanning the source; one pieced
   * together from parts would get no style.
   */
  ink: string
  ring: string
  color: string
}[] = [
  {
    key: 'best',
    of: 'best',
    label: 'Best Case',
    subtitle: 'All open deals close',
    icon: Rocket,
    ink: 'text-success',
    ring: 'ring-2 ring-success',
    color: '#10b981',
  },
  {
    key: 'expected',
    of: 'expected',
    label: 'Expected',
    subtitle: 'Weighted by probability',
    icon: Target,
    ink: 'text-cyan-600 dark:text-cyan-400',
    ring: 'ring-2 ring-cyan-500',
    color: '#06b6d4',
  },
  {
    key: 'worst',
    of: 'conservative',
    label: 'Conservative',
    subtitle: 'From 70% probability only',
    icon: ShieldCheck,
    ink: 'text-warning',
    ring: 'ring-2 ring-warning',
    color: '#f59e0b',
  },
]
/**
 * Serves the confidence both for the months looked back on and for those ahead. The monthly chart
 * and the table take no length from it, so changing it alone would leave them as they are.
 */
const horizonMonths = 6

/** What the next months should bring, and how far that can be trusted. */
export function RevenueForecastPanel({ deals, stages, clock }: RevenueForecastPanelProps) {
  // `undefined` means that no card is pressed, which a second click on the pressed card brings
  // about.
  const [selected, setSelected] = useState<Scenario | undefined>('expected')
  const forecasts = useForecasts()
  const money = useMoney()
  const short = useShortMoney()
  // `forecasts` is a key too, so the table and the score follow when the stored forecasts change.
  const figures = useMemo(() => {
    const open = deals.filter(isOpen)
    // The month that has just begun would halve the target.
    const finished = monthsAround(clock.zone, clock.now, horizonMonths).slice(0, -1)
    // From the start of the first finished month to the end of the last. The `!` marks rely on
    // `monthsAround` giving at least two months, as the last one has been cut off.
    const history = { from: finished[0]!.from, to: finished.at(-1)!.to }
    const wonHistory = closedIn(deals.filter(isWon), history)
    // Counts open deals alone. `totals.expected` goes on into the confidence below, so this has to
    // come first.
    const totals = scenariosOf(open)
    // Gets all deals, not just the open ones, since past months are compared with what was won.
    // The result fills the table and also counts in the score.
    const accuracy = compareForecasts(deals, forecasts, clock)
    // Dividing by 100 turns the win rate from a percentage into a share, 40 into 0.4. `undated`
    // counts the open deals without an expected closing day, for the note above the chart.
    return {
      totals,
      accuracy,
      months: projectMonths(deals, clock),
      undated: open.filter(({ expectedCloseDate }) => !expectedCloseDate).length,
      byStage: forecastByStage(deals, stages),
      confidence: computeForecastConfidence({
        open,
        wonHistory,
        historyMonths: horizonMonths,
        horizonMonths,
        expectedTotal: totals.expected,
        winRate: winRateOf(deals) / 100,
        accuracy,
      }),
    }
  }, [deals, stages, clock, forecasts])
  const { totals, accuracy, months, byStage, confidence, undated } = figures
  // One series for the pressed card, or all three when none is pressed; the order of `cards` is
  // kept.
  const shown = cards.filter(({ key }) => !selected || key === selected)
  // Bars on the cards are measured against the best case: with 200,000 there, a total of 50,000
  // gives 0.25, and a best case of zero gives 0 instead of NaN. In the table a missing or zero
  // forecast becomes a dash, while an actual of zero is still written as money. Coverage is green
  // from 3 and amber from 1, so 2.4 is amber.
  return (
    <div className="flex flex-col gap-4">
      <div className="grid grid-cols-1 gap-4 @xl/view:grid-cols-3">
        {cards.map(({ key, of, label, subtitle, icon: Icon, ink, ring, color }) => (
          <button
            key={key}
            type="button"
            aria-pressed={selected === key}
            onClick={() => setSelected(selected === key ? undefined : key)}
            className={cn(
              'rounded-lg border bg-card p-4 text-left transition-shadow hover:shadow-popover',
              selected === key && ring,
            )}
          >
            <span className={cn('flex items-center gap-2 text-xs uppercase tracking-wide', ink)}>
              <Icon aria-hidden className="size-4" />
              {label}
            </span>
            <span className="mt-1 block font-semibold text-xl tabular-nums">
              {money(Math.round(totals[of]))}
            </span>
            <span className="mb-2 block text-muted-foreground text-xs">{subtitle}</span>
            <Bar fraction={totals.best ? totals[of] / totals.best : 0} color={color} />
          </button>
        ))}
      </div>
      <Later>
        <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-5">
          <Panel
            title="Next six months"
            note={undated > 0 && `${writeFigure(undated)} open deals without a closing day`}
            className="@2xl/view:col-span-3"
          >
            <div className="flex h-56 flex-col">
              <Chart
                title="Next six months"
                kind="bar"
                data={months.map(({ key, ...month }) => ({ ...month, month: monthText(key, '') }))}
                xKey="month"
                series={shown.map(({ of, label, color }) => ({ key: of, label, color }))}
                numberFormat={short}
              />
            </div>
            <h4 className="font-medium">Forecast and actual, last six months</h4>
            <table className="w-full text-right tabular-nums">
              <thead className="text-muted-foreground text-xs">
                <tr className="border-b">
                  <th className="py-1 text-left font-normal">Month</th>
                  <th className="py-1 font-normal">Forecast</th>
                  <th className="py-1 font-normal">Actual</th>
                  <th className="py-1 font-normal">Variance</th>
                </tr>
              </thead>
              <tbody>
                {accuracy.map(({ key, forecast, actual, variance }) => (
                  <tr key={key} className="border-b last:border-0">
                    <th className="py-1 text-left font-normal">{monthText(key)}</th>
                    <td>{forecast ? money(Math.round(forecast)) : '—'}</td>
                    <td>{money(actual)}</td>
                    <td>{variance === undefined ? '—' : `${variance}%`}</td>
                  </tr>
                ))}
              </tbody>
            </table>
            <p className="text-muted-foreground text-xs">
              A month’s forecast is what its deals were worth when it began. “—”: nothing was kept
              then.
            </p>
          </Panel>
          <Panel title="Forecast Confidence" className="@2xl/view:col-span-2">
            <div className="flex items-center gap-5">
              <Ring
                label={`Confidence ${confidence.confidenceScore} of 100`}
                fraction={confidence.confidenceScore / 100}
                size={84}
                strokeWidth={8}
              >
                <span className="text-xl">{confidence.confidenceScore}</span>
              </Ring>
              <dl className="grid flex-1 grid-cols-[1fr_auto] gap-y-1 tabular-nums">
                <dt className="text-muted-foreground">Monthly target</dt>
                <dd className="text-right">{short(confidence.monthlyTarget)}</dd>
                <dt className="text-muted-foreground">Coverage</dt>
                <dd className={cn('text-right', toneOf(confidence.pipelineCoverage, 3, 1))}>
                  {writeFigure(confidence.pipelineCoverage, 1)}×
                </dd>
                <dt className="text-muted-foreground">Avg probability</dt>
                <dd className="text-right">{Math.round(confidence.avgProbability)}%</dd>
                <dt className="text-muted-foreground">Months forecast well</dt>
                <dd className="text-right">{Math.round(confidence.forecastAccuracy)}%</dd>
              </dl>
            </div>
            <div className="flex h-64 flex-col">
              <Chart
                title="Forecast Confidence"
                kind="radar"
                data={confidence.radarData.map((entry) => ({ ...entry }))}
                xKey="metric"
                series={[{ key: 'value', label: 'Confidence', color: '#14b8a6' }]}
                hideLegend
              />
            </div>
          </Panel>
        </div>
        <Panel title="Forecast by stage">
          {byStage.length === 0 && <Nothing>No open deals.</Nothing>}
          <StageRows rows={byStage} />
        </Panel>
      </Later>
    </div>
  )
}

/**
 * The solid part of a bar is the weighted value, the pale part the rest up to the total. With
 * 100,000 in the first row, a total of 50,000 weighted to 20,000 gets 20% solid and 30% pale.
 */
function StageRows({ rows }: { rows: readonly ForecastStage[] }) {
  const money = useShortMoney()
  // The first row sets the scale for all, so the largest total has to come first; a larger one
  // further down would fill its track and lose its proportion. The 1 serves when there are no rows
  // or the first total is zero, so that nothing is divided by zero.
  const scale = rows[0]?.totalValue || 1
  // No rows leave an empty list without a word, so the message for that case is up to the caller.
  return (
    <ul className="flex flex-col gap-2.5">
      {rows.map(({ id, name, color, dealCount, avgProb, totalValue, weightedValue }) => (
        <li key={id}>
          <p className="flex flex-wrap items-center gap-2 tabular-nums">
            <Dot color={color} />
            {name}
            <span className="text-muted-foreground text-xs">
              ({writeFigure(dealCount)} deals · {avgProb}% avg)
            </span>
            <span className="ml-auto">{money(totalValue)}</span>
            <span className="text-muted-foreground">→ {money(weightedValue)}</span>
          </p>
          <span aria-hidden className="mt-1 flex h-2 overflow-hidden rounded-full bg-accent">
            <span style={{ width: `${(weightedValue / scale) * 100}%`, background: color }} />
            <span
              className="opacity-30"
              style={{
                width: `${((totalValue - weightedValue) / scale) * 100}%`,
                background: color,
              }}
            />
          </span>
        </li>
      ))}
    </ul>
  )
}
