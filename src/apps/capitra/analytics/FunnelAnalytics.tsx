/*
 * Shows the figures of a fundraise in five panels: stage conversion, days per stage, activity by
 * week, activity by day and a comparison with other rounds. FunnelAnalytics reads the shared
 * fundraise state, has computeFunnelAnalytics derive all the numbers in one pass, and then only
 * lays them out. The day grid needs a step of its own, since a flat list of days has to be turned
 * into weekday rows and week columns. VelocityRow and BenchmarkRow each draw one line from the
 * values they are given.
 */
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import {
  type Benchmark,
  computeFunnelAnalytics,
  type FunnelAnalyticsData,
  stageVelocityBenchmarks,
} from '#lib/fundraising/funnelAnalytics.ts'
import { plural } from '#lib/text.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { NoInvestors } from '../relations/NoInvestors.tsx'
import { RuleOfThumb } from './RuleOfThumb.tsx'

/**
 * The position is the row in the day grid and must agree with dayOfWeek, so 0 is Sunday.
 */
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

/** How far investors get, how busy the raise was, and how it stands beside others. */
export default function FunnelAnalytics() {
  const { investors, activities, activeRound, lastDay } = useFundraiseState()
  const write = useNotation()
  const { open } = useFrame()
  // One memo covers all panels, so the figures are worked out again only when one of these four
  // inputs changes, and not on each render.
  const data = useMemo(
    () => computeFunnelAnalytics(investors, activities, activeRound, lastDay, null),
    [investors, activities, activeRound, lastDay],
  )
  // Full weeks needed for the days alone. The grid draws one column more, because a first day in
  // mid-week pushes the last days further along. With 90 days this is 13; if the first is a
  // Wednesday, the last falls in cell 89 + 3 = 92, which is column 13 counted from 0, the
  // fourteenth.
  const columns = Math.ceil(data.dailyHeatmap.length / 7)
  // Shifts the list so that the first day lands in its weekday's row; an empty list gives 0. If it
  // is 3, row 0 of column 0 asks for index -3 and gets undefined, which leaves the cell blank. The
  // same happens past the end. This relies on the days being consecutive and in order.
  const firstDay = data.dailyHeatmap[0]?.dayOfWeek ?? 0
  /** The days as a calendar has them: a row for each weekday. */
  const dayAt = (row: number, column: number) => data.dailyHeatmap[column * 7 + row - firstDay]
  if (investors.length === 0) {
    return <NoInvestors>How far each gets, and how long that takes, is counted here.</NoInvestors>
  }
  // Velocities are matched to the benchmarks by position, so both lists must keep the same stage
  // order. Week bars are scaled to the busiest week at 88px: with a maximum of 8, a count of 2
  // gives 22px, and a week with none keeps a 3px stub in the paler colour.
  return (
    <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-2">
      <Panel title="How far investors get" action="Board" onAction={() => open('pipeline/board')}>
        <ol className="flex flex-col gap-2.5">
          {data.stageConversions.map(({ stage, color, count, rate }) => (
            <li key={stage}>
              <p className="mb-1 flex justify-between">
                <span>{stage}</span>
                <span className="text-muted-foreground tabular-nums">
                  {write.figure(count)} · {rate}%
                </span>
              </p>
              <Bar fraction={rate / 100} color={color} />
            </li>
          ))}
        </ol>
      </Panel>
      <Panel title="Days in a stage" aside={<RuleOfThumb />}>
        <ol className="flex flex-col gap-2.5">
          {stageVelocityBenchmarks.map((benchmark, i) => (
            <VelocityRow
              key={benchmark.stage}
              benchmark={benchmark}
              velocity={data.velocityByStage[i]}
            />
          ))}
        </ol>
      </Panel>
      <Panel title="Twelve weeks">
        <ol className="flex h-36 items-end gap-1.5">
          {data.weeks.map(({ startDate, count }) => (
            <li
              key={startDate}
              title={`Week of ${write.day(startDate)}: ${plural(count, 'activity', 'activities')}`}
              className="flex min-w-0 flex-1 flex-col items-center gap-1"
            >
              <span className="text-muted-foreground text-xs tabular-nums">{count || ''}</span>
              <span
                aria-hidden
                className={cn('w-full rounded-sm', count ? 'bg-primary' : 'bg-accent')}
                style={{ height: `${Math.max(3, (count / data.maxActivity) * 88)}px` }}
              />
              <span className="w-full truncate text-center text-2xs text-muted-foreground">
                {write.shortDay(startDate)}
              </span>
            </li>
          ))}
        </ol>
      </Panel>
      <Panel title="Ninety days">
        <HeatGrid
          label="Activities by day"
          columns={Array.from({ length: columns + 1 }, () => '')}
          most={data.maxDaily}
          rows={weekdays.map((label, row) => ({
            label,
            values: Array.from({ length: columns + 1 }, (_, column) => dayAt(row, column)?.count),
          }))}
          describe={(row, column) => {
            // The same lookup as for the values, so text and shade belong to the same day. Cells
            // outside the period get an empty text, whereas a day with a count of 0 is still
            // described.
            const day = dayAt(row, column)
            return day
              ? `${write.day(day.date)}: ${plural(day.count, 'activity', 'activities')}`
              : ''
          }}
        />
      </Panel>
      <Panel title="Beside other rounds" aside={<RuleOfThumb />} className="@3xl/view:col-span-2">
        <div className="overflow-x-auto">
          <table className="w-full min-w-lg tabular-nums">
            <thead>
              <tr className="border-b text-left text-muted-foreground text-xs">
                <th className="py-1.5 font-normal">Figure</th>
                <th className="font-normal">Yours</th>
                <th className="font-normal">Lower quarter</th>
                <th className="font-normal">Median</th>
                <th className="font-normal">Upper quarter</th>
              </tr>
            </thead>
            <tbody>
              {data.benchmarks.map((row) => (
                <BenchmarkRow key={row.label} row={row} />
              ))}
            </tbody>
          </table>
        </div>
      </Panel>
    </div>
  )
}

/**
 * The cells follow the order of the table head: own value, lower quarter, median, upper quarter.
 * Values are printed as they arrive, so any rounding has to happen before this.
 */
const BenchmarkRow = ({ row }: { row: Benchmark }) => (
  <tr className="border-b last:border-0">
    <td className="py-2">
      {row.label}
      {row.unit && <span className="text-muted-foreground text-xs"> ({row.unit})</span>}
    </td>
    <td className="font-semibold">{row.yourValue}</td>
    <td className="text-muted-foreground">{row.marketP25}</td>
    <td className="text-muted-foreground">{row.marketMedian}</td>
    <td className="text-muted-foreground">{row.marketP75}</td>
  </tr>
)

interface VelocityRowProps {
  benchmark: (typeof stageVelocityBenchmarks)[number]
  /**
   * Undefined when the computed list has no entry at the benchmark's position.
   */
  velocity: FunnelAnalyticsData['velocityByStage'][number] | undefined
}

/** The mark in the middle is what is usual. */
function VelocityRow({ benchmark, velocity }: VelocityRowProps) {
  const { icon, stage, benchmarkDays } = benchmark
  // A missing velocity and an average of 0 are treated alike: a dash in place of the number, and
  // an empty bar.
  const days = velocity?.avgDays ?? 0
  // Reaching the benchmark exactly does not count as slow.
  const isSlow = days > benchmarkDays
  // The bar's full width stands for twice the benchmark, which is why the mark can sit fixed at
  // the middle. With a benchmark of 14 days, 21 days fill 21 / 28 = 0.75 and turn red, 7 days fill
  // a quarter in green, and anything from 28 days up is capped at full width.
  return (
    <li>
      <p className="mb-1 flex items-center gap-2">
        <span aria-hidden>{icon}</span>
        <span className="min-w-0 flex-1 truncate">{stage}</span>
        <span className="text-muted-foreground text-xs tabular-nums">
          {days > 0 ? (
            <span className={cn('font-medium', isSlow ? 'text-destructive' : 'text-success')}>
              {days}d
            </span>
          ) : (
            '—'
          )}{' '}
          / {benchmarkDays}d benchmark
        </span>
      </p>
      <div className="relative">
        <Bar
          fraction={days > 0 ? Math.min(1, days / (2 * benchmarkDays)) : 0}
          color={isSlow ? 'var(--destructive)' : 'var(--success)'}
        />
        <span
          title={`Benchmark: ${benchmarkDays}d`}
          className="absolute -top-0.5 left-1/2 h-2 w-0.5 bg-warning"
        />
      </div>
    </li>
  )
}
