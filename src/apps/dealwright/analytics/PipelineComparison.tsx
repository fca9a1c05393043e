/*
 * Draws six headline tiles and four folding parts for funnel, stage times, radar and trends, of
 * which one at most is open. Deals, stages and activities come in as props and pass through
 * memoized hooks around the figures library; the rendering below formats and colours the results.
 * Stage times are worked out in `Comparison` and shared by the tiles and the velocity part, while
 * the other parts call their hooks once mounted. The trends count `all`, the rest counts `deals`.
 */
import {
  ChevronDown,
  ChevronUp,
  Filter,
  type LucideIcon,
  Radar,
  Timer,
  TrendingUp,
} from 'lucide-react'
import { memo, type ReactNode, useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Chart } from '#core/ui/ChartCard.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import type { Activity, Deal, Stage } from '#lib/deals/deal.ts'
import type { Clock } from '#lib/deals/figures.ts'
import {
  computeComparisonKpis,
  computeConversionFunnel,
  computePerformanceRadar,
  computeSixMonthTrend,
  computeStageVelocity,
  type StageVelocityEntry,
} from '#lib/deals/stageFigures.ts'
import { useShortMoney } from '../parts/money.ts'
import type { Counted } from './figuresOf.ts'
import { Dot, toneOf, VelocityNote } from './Panel.tsx'

// Each is worked out anew only when what it counts has changed.
const useConversionFunnel = (deals: readonly Deal[], stages: readonly Stage[]) =>
  useMemo(() => computeConversionFunnel(deals, stages), [deals, stages])
/**
 * Memo keys are compared by identity, so the caller has to keep the same arrays between renders; a
 * freshly filtered array makes this run again though its content is equal. The result is itself a
 * key for `useComparisonKpis`.
 */
const useStageVelocity = (
  deals: readonly Deal[],
  stages: readonly Stage[],
  activities: readonly Activity[],
) => useMemo(() => computeStageVelocity(deals, stages, activities), [deals, stages, activities])
const usePerformanceRadar = (deals: readonly Deal[], activities: readonly Activity[]) =>
  useMemo(() => computePerformanceRadar(deals, activities), [deals, activities])
const useSixMonthTrend = (deals: readonly Deal[], clock: Clock) =>
  useMemo(() => computeSixMonthTrend(deals, clock), [deals, clock])
const useComparisonKpis = (deals: readonly Deal[], velocities: readonly StageVelocityEntry[]) =>
  useMemo(() => computeComparisonKpis(deals, velocities), [deals, velocities])

/**
 * `deals` feeds the tiles and three of the parts, `all` the trends alone. Swapping them would mix
 * two spans of time in the figures.
 */
interface PipelineComparisonProps extends Counted {
  /** The trends cover six months whatever the period. */
  all: readonly Deal[]
  /** Of the period. */
  choice: ReactNode
}

type Part = 'funnel' | 'velocity' | 'radar' | 'trends'

/** How deals go through the pipeline, and where they wait. */
export const PipelineComparison = ({ choice, ...counted }: PipelineComparisonProps) => (
  <section aria-label="Pipeline Comparison" className="flex flex-col gap-3">
    <header className="flex items-center justify-between gap-3">
      <h2 className="font-semibold text-base">Pipeline Comparison</h2>
      {choice}
    </header>
    <Comparison {...counted} />
  </section>
)

/**
 * Split from its parent so that `memo` can work: `choice` is a React node, often a new object at
 * each render of the caller, and would defeat the shallow comparison of props. Left outside, it
 * can change while the tiles and charts are skipped, as long as the arrays and the clock keep
 * their identity.
 */
const Comparison = memo(function Comparison({
  deals,
  all,
  stages,
  activities,
  clock,
}: Omit<PipelineComparisonProps, 'choice'>) {
  // One value for all four parts, so opening one closes the other; `undefined` means that all are
  // folded.
  const [open, setOpen] = useState<Part | undefined>('funnel')
  const money = useShortMoney()
  // Worked out here and not inside `Velocity`, because the tiles need it even while that part is
  // folded.
  const velocities = useStageVelocity(deals, stages, activities)
  const kpis = useComparisonKpis(deals, velocities)
  // Gives a part its two controlling props, to be spread into `CollapsibleSection`. With the
  // funnel open, a click on the radar sets 'radar' and the funnel folds; a second click on the
  // radar sets `undefined`.
  const section = (part: Part) => ({
    isOpen: open === part,
    onToggle: () => setOpen(open === part ? undefined : part),
  })
  // Pairs of label and finished text. The label is also the React key, so no two tiles can share
  // one; `as const` keeps the entries as pairs instead of loose arrays.
  const tiles = [
    ['Win Rate', `${kpis.winRate}%`],
    ['Avg Cycle', `${kpis.avgCycleTime}d`],
    ['Velocity', money(kpis.velocity)],
    ['Pipeline', money(kpis.totalPipeline)],
    ['Bottleneck', kpis.bottleneck],
    ['Stuck Days', `${kpis.bottleneckDays}d`],
  ] as const
  // A tile cuts a long value, such as the name of a stage, so the full text is repeated in
  // `title`.
  return (
    <>
      <dl className="grid grid-cols-2 gap-3 @xl/view:grid-cols-3 @4xl/view:grid-cols-6">
        {tiles.map(([label, value]) => (
          <Card key={label} className="min-w-0 px-3 py-2">
            <dt className="text-2xs text-muted-foreground uppercase tracking-wide">{label}</dt>
            <dd title={value} className="truncate font-semibold text-lg tabular-nums">
              {value}
            </dd>
          </Card>
        ))}
      </dl>
      <VelocityNote average="won" />
      <CollapsibleSection
        {...section('funnel')}
        icon={Filter}
        title="Conversion Funnel"
        subtitle="Stage-by-stage deal flow & drop-off analysis"
      >
        <Funnel deals={deals} stages={stages} />
      </CollapsibleSection>
      <CollapsibleSection
        {...section('velocity')}
        icon={Timer}
        title="Stage Velocity"
        subtitle="Average time spent in each stage & bottleneck detection"
      >
        <Velocity entries={velocities} />
      </CollapsibleSection>
      <CollapsibleSection
        {...section('radar')}
        icon={Radar}
        title="Performance Radar"
        subtitle="Multi-dimensional pipeline health assessment"
      >
        <Performance deals={deals} activities={activities} />
      </CollapsibleSection>
      <CollapsibleSection
        {...section('trends')}
        icon={TrendingUp}
        title="Trends"
        subtitle="What began, was won and was lost in the last six months"
      >
        <Trends deals={all} clock={clock} />
      </CollapsibleSection>
    </>
  )
})

interface CollapsibleSectionProps {
  title: string
  subtitle: string
  icon: LucideIcon
  isOpen: boolean
  onToggle: () => void
  /**
   * Mounted while open and unmounted on folding, so the hooks of a folded part don't run and their
   * memoized results are lost; opening it again computes them anew.
   */
  children: ReactNode
}

function CollapsibleSection({
  title,
  subtitle,
  icon: Icon,
  isOpen,
  onToggle,
  children,
}: CollapsibleSectionProps) {
  // The capital letter matters, as JSX reads a lower-case name as an HTML tag. That is also why
  // `icon` is renamed above.
  const Chevron = isOpen ? ChevronUp : ChevronDown
  return (
    <Card className="p-0">
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onToggle}
        className="flex w-full items-center gap-3 rounded-lg px-4 py-3 text-left hover:bg-accent/50"
      >
        <Icon aria-hidden className="size-4 text-muted-foreground" />
        <span className="min-w-0 flex-1">
          <span className="block font-medium">{title}</span>
          <span className="block truncate text-muted-foreground text-xs">{subtitle}</span>
        </span>
        <Chevron aria-hidden className="size-4 text-muted-foreground" />
      </button>
      {isOpen && <div className="border-t p-4">{children}</div>}
    </Card>
  )
}

/**
 * One column of a part. `min-w-0` lets it shrink below the width of its content, so long names are
 * cut instead of widening the grid.
 */
const Half = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="flex min-h-64 min-w-0 flex-col">
    <h3 className="mb-2 font-medium">{title}</h3>
    {children}
  </div>
)

const halves = 'grid grid-cols-1 gap-6 @2xl/view:grid-cols-2'

/**
 * Two lists over the same rows, one for counts and one for rates, in the order
 * `computeConversionFunnel` gives. Stage names are the keys, so they have to differ.
 */
function Funnel({ deals, stages }: { deals: readonly Deal[]; stages: readonly Stage[] }) {
  const funnel = useConversionFunnel(deals, stages)
  // The 1 covers two cases: with no rows the maximum would be -Infinity, and with all counts at
  // zero the division below would give NaN. Counts of 40, 20 and 10 give bars of 1, 0.5 and 0.25.
  const largest = Math.max(1, ...funnel.map(({ count }) => count))
  // The rate bar stops at 100% while its text shows the figure as it is, so 120 fills the track
  // and reads 120%. Losses appear from the second row on and when above zero, as the first stage
  // has none before it to lose deals from.
  return (
    <div className={halves}>
      <Half title="Deals Reaching Each Stage">
        <ul className="flex flex-col gap-2">
          {funnel.map(({ name, count, fill }) => (
            <li key={name} className="grid grid-cols-[7rem_1fr_3rem] items-center gap-3">
              <span className="truncate">{name}</span>
              <Bar fraction={count / largest} color={fill} className="h-5 rounded-sm" />
              <span className="text-right tabular-nums">{writeFigure(count)}</span>
            </li>
          ))}
        </ul>
      </Half>
      <Half title="Conversion Rate Between Stages">
        <ul className="flex flex-col gap-2">
          {funnel.map(({ name, conversionFromPrev, dropOff, fill }, i) => (
            <li key={name} className="grid grid-cols-[7rem_1fr_3rem] items-center gap-3">
              <span className="truncate">{name}</span>
              <span className="relative h-5 overflow-hidden rounded-sm bg-accent">
                <span
                  className="absolute inset-y-0 left-0 opacity-40"
                  style={{ width: `${Math.min(100, conversionFromPrev)}%`, background: fill }}
                />
                <span className="absolute inset-y-0 left-2 flex items-center text-xs tabular-nums">
                  {conversionFromPrev}%
                </span>
              </span>
              <span className="text-right text-destructive text-xs tabular-nums">
                {i > 0 && dropOff > 0 && `-${dropOff}`}
              </span>
            </li>
          ))}
        </ul>
      </Half>
    </div>
  )
}

/**
 * Replaces a stage's own colour where `isBottleneck` is set, in chart and list alike, so both
 * halves point to the same stage.
 */
const bottleneck = '#f43f5e'

/**
 * Both halves read `entries` in the order given. For the chart, `fill` is added to copies, as the
 * entries themselves are shared with the tiles and must stay unchanged.
 */
const Velocity = ({ entries }: { entries: readonly StageVelocityEntry[] }) => (
  <div className={halves}>
    <Half title="Avg Days Per Stage">
      <Chart
        title="Avg Days Per Stage"
        kind="bar"
        data={entries.map((entry) => ({
          ...entry,
          fill: entry.isBottleneck ? bottleneck : entry.color,
        }))}
        xKey="name"
        series={[{ key: 'avgDays', label: 'Avg Days' }]}
        unit=" days"
        hideLegend
      />
    </Half>
    <Half title="Stage Breakdown">
      <ul className="flex flex-col gap-1">
        {entries.map(({ name, avgDays, maxDays, dealCount, color, isBottleneck }) => (
          <li
            key={name}
            className={cn(
              'flex items-center gap-3 rounded-md px-2 py-1.5',
              isBottleneck && 'bg-destructive-tint',
            )}
          >
            <span
              aria-hidden
              className="h-8 w-1 rounded-full"
              style={{ background: isBottleneck ? bottleneck : color }}
            />
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-2">
                <span className="truncate font-medium">{name}</span>
                {isBottleneck && <Badge tone="destructive">BOTTLENECK</Badge>}
              </span>
              <span className="text-muted-foreground text-xs">
                {writeFigure(dealCount)} deals · max {maxDays}d
              </span>
            </span>
            <span className="text-right">
              <span className="block font-semibold tabular-nums">{avgDays}d</span>
              <span className="text-muted-foreground text-xs">avg</span>
            </span>
          </li>
        ))}
      </ul>
    </Half>
  </div>
)

interface PerformanceProps {
  deals: readonly Deal[]
  activities: readonly Activity[]
}

function Performance({ deals, activities }: PerformanceProps) {
  const radar = usePerformanceRadar(deals, activities)
  // Values are read on a scale of 0 to 100. The tone is picked before rounding: 69.6 is written as
  // 70 but is still below the mark, so amber.
  return (
    <div className={halves}>
      <div className="flex h-72 flex-col">
        <Chart
          title="Performance Radar"
          kind="radar"
          data={radar.map((entry) => ({ ...entry }))}
          xKey="metric"
          series={[{ key: 'value', label: 'Pipeline', color: '#14b8a6' }]}
          hideLegend
        />
      </div>
      <Half title="Metric Breakdown">
        <ul className="flex flex-col gap-3">
          {radar.map(({ metric, value }) => (
            <li key={metric} className="grid grid-cols-[8rem_1fr_2.5rem] items-center gap-3">
              <span>{metric}</span>
              <Bar fraction={value / 100} />
              <span className={cn('text-right tabular-nums', toneOf(value, 70, 40))}>
                {Math.round(value)}
              </span>
            </li>
          ))}
        </ul>
      </Half>
    </div>
  )
}

/**
 * `deals` is the full list here, not that of the period, which may be shorter than six months.
 */
function Trends({ deals, clock }: { deals: readonly Deal[]; clock: Clock }) {
  // `month` is both the axis label and the React key, which works as long as no name comes twice
  // in the span.
  const months = useSixMonthTrend(deals, clock)
  const money = useShortMoney()
  return (
    <div className={halves}>
      <div className="flex h-72 flex-col">
        <Chart
          title="Trends"
          kind="line"
          data={months.map((month) => ({ ...month }))}
          xKey="month"
          series={[
            { key: 'created', label: 'Created', color: '#14b8a6' },
            { key: 'won', label: 'Won', color: '#10b981' },
            { key: 'lost', label: 'Lost', color: '#ef4444' },
          ]}
        />
      </div>
      <ul className="flex flex-col justify-center gap-1">
        {months.map(({ month, won, wonValue, conversionRate }) => (
          <li key={month} className="flex items-center gap-3 border-b py-1.5 last:border-0">
            <span className="w-12">{month}</span>
            <Dot color="#10b981" />
            <span className="flex-1 tabular-nums">
              {won} won · {money(wonValue)}
            </span>
            <span className="text-muted-foreground text-xs tabular-nums">
              {conversionRate}% of those created
            </span>
          </li>
        ))}
      </ul>
    </div>
  )
}
