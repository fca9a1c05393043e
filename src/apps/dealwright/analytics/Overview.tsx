/*
 * Arranges the overview tab so that the most wanted figures appear first. The cards and the month
 * are drawn at once, and the rest waits in nested Later wrappers: first the stage charts, then
 * everything below them. Figures built from all deals are memoized apart from those of the period,
 * so that another period leaves the former alone. Monthly and ageing figures use `all`, while
 * progress, top deals and closed deals use `deals`.
 */
import { memo, useMemo } from 'react'
import type { Deal } from '#lib/deals/deal.ts'
import { type AnalyticsSummary, computeMonthlySeries } from '#lib/deals/figures.ts'
import {
  averageDaysInStages,
  computeAging,
  computeConversionFunnel,
  computeSixMonthTrend,
  computeStageSeries,
} from '#lib/deals/stageFigures.ts'
import type { Counted } from './figuresOf.ts'
import { Later } from './Later.tsx'
import { MonthlySeriesTable } from './MonthlySeriesTable.tsx'
import { MonthSnapshotPanel } from './MonthSnapshotPanel.tsx'
import {
  OverviewKpiCards,
  SalesVelocityCard,
  TopDealsCard,
  WonLostDealLists,
} from './OverviewCards.tsx'
import {
  AnalyticsFunnelCard,
  AvgDaysInStageCard,
  ConversionWaterfallCard,
  DealAgingCard,
  MonthlyTrendsCard,
  StageBarCharts,
} from './StageCharts.tsx'

interface OverviewProps extends Counted {
  /** Also those that were over before the period. */
  all: readonly Deal[]
  summary: AnalyticsSummary
}

/** The figures of a Monday morning, the most asked ones first. */
export const Overview = memo(function Overview(props: OverviewProps) {
  // The month panel gets `all` and not the deals of the period, since it picks its month itself
  // and also needs the one before.
  const { all, activities, clock, summary } = props
  return (
    <div className="flex flex-col gap-4">
      <OverviewKpiCards summary={summary} />
      <MonthSnapshotPanel deals={all} activities={activities} clock={clock} />
      <Later>
        <Details {...props} />
      </Later>
    </div>
  )
})

function Details({ deals, all, stages, clock, summary }: OverviewProps) {
  // Every period holds all open deals, so that these stay the same, and their charts needn't be drawn again.
  const lasting = useMemo(() => {
    // The funnel adds to each stage the deals in the stages after it, as these have come past it:
    // counts of 5, 3 and 2 become 10, 5 and 2. This relies on `series` being in the order of the
    // stages.
    const series = computeStageSeries(all, stages)
    return {
      series,
      funnel: series.map(({ name, color }, at) => ({
        name,
        value: series.slice(at).reduce((sum, { count }) => sum + count, 0),
        color,
      })),
      aging: computeAging(all, clock.now.getTime()),
      trend: computeSixMonthTrend(all, clock),
      months: computeMonthlySeries(all, clock),
    }
  }, [all, stages, clock])
  return (
    <>
      <StageBarCharts series={lasting.series} />
      <Later>
        <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
          <MonthlyTrendsCard series={lasting.trend} />
          <DealAgingCard series={lasting.aging} />
          <AnalyticsFunnelCard series={lasting.funnel} />
          <Progress deals={deals} stages={stages} clock={clock} />
          <TopDealsCard deals={deals} stages={stages} />
        </div>
        <SalesVelocityCard summary={summary} />
        <WonLostDealLists deals={deals} summary={summary} />
        <MonthlySeriesTable series={lasting.months} />
      </Later>
    </>
  )
}

/** How far the deals of the period came, and how long they stood. */
function Progress({ deals, stages, clock }: Pick<OverviewProps, 'deals' | 'stages' | 'clock'>) {
  // The rate is the share of the first stage, rounded half up: 13 of 40 is 32.5 and becomes 33.
  // Without stages, or with nobody in the first, it is 0, which avoids a division by zero.
  const { waterfall, days } = useMemo(() => {
    const reached = computeConversionFunnel(deals, stages)
    return {
      waterfall: reached.map(({ name, count, fill }) => ({
        name,
        reached: count,
        rate: reached[0]?.count ? Math.floor((count / reached[0].count) * 100 + 0.5) : 0,
        color: fill,
      })),
      days: averageDaysInStages(deals, stages, clock.now.getTime()),
    }
  }, [deals, stages, clock])
  // A fragment and not a div, so that both cards are cells of the grid in Details.
  return (
    <>
      <ConversionWaterfallCard series={waterfall} />
      <AvgDaysInStageCard series={days} />
    </>
  )
}
