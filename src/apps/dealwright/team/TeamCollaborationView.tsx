/*
 * Shows how the members of a workspace are doing: totals, podium, table, comparison, stages and
 * the latest events. LoadedTeam joins the records with the members, computes the figures of each
 * and hands them to the panels. Its only state is the sort, which orders the table and so also
 * decides who is in the comparison and the stage panel. The podium follows the same column, but
 * always from the highest figure down.
 */
import {
  CircleDollarSign,
  Flame,
  Handshake,
  Percent,
  TrendingUp,
  Trophy,
  Users,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { computeMemberStats, computeTeamTotals, type MemberStats } from '#lib/deals/teamFigures.ts'
import { useCountedDeals } from '../analytics/figuresOf.ts'
import { CrmView } from '../parts/CrmView.tsx'
import { MissingRates } from '../parts/MissingRates.tsx'
import { useShortMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { ActivityFeed } from './ActivityFeed.tsx'
import {
  PerformanceBreakdownTable,
  type SortKey,
  sortStats,
  type TeamSort,
} from './PerformanceBreakdownTable.tsx'
import { StageBreakdownPanel } from './StageBreakdownPanel.tsx'
import { TopPerformersPodium } from './TopPerformersPodium.tsx'
import { useDealwrightTeam } from './useDealwrightTeam.ts'

/**
 * LoadedTeam stands behind a function, so it is mounted, and its hooks run, only once CrmView
 * calls that function.
 */
export default function TeamCollaborationView() {
  return (
    <CrmView needsActivities loading={<TeamSkeleton />}>
      {() => <LoadedTeam />}
    </CrmView>
  )
}

const placeholders = ['a', 'b', 'c', 'd']

/**
 * Used twice, while the records load and then while the members do, so the page keeps its shape
 * between the two waits.
 */
const TeamSkeleton = () => (
  <div role="status" aria-label="Loading" className="mx-auto w-full max-w-7xl">
    <div className="grid grid-cols-2 gap-3 @2xl/view:grid-cols-4">
      {placeholders.map((key) => (
        <Skeleton key={key} className="h-20 rounded-lg" />
      ))}
    </div>
    <Skeleton className="mt-6 h-64 rounded-lg" />
  </div>
)

/** What each member's deals have brought, in all pipelines. */
function LoadedTeam() {
  const { deals, allStages, activities, workspaceId } = useCrm()
  const team = useDealwrightTeam(workspaceId, deals)
  // The figures and the stage bars are worked out from this list, while the search for owners and
  // the feed take all deals.
  const inSums = useCountedDeals(deals)
  const [sort, setSort] = useState<TeamSort>({ by: 'wonRevenue', direction: 'desc' })
  const members = team.data
  // Hooks must run before the members have arrived, too; until then the figures are worked out for
  // an empty team.
  const stats = useMemo(
    () => computeMemberStats(members ?? [], inSums, activities),
    [members, inSums, activities],
  )
  const sorted = useMemo(() => sortStats(stats, sort), [stats, sort])
  // Only a click on the column already sorted descending turns it to ascending. From wonRevenue
  // descending, a click gives ascending and the next descending again; a click on openDeals starts
  // with descending.
  const toggle = (by: SortKey) =>
    setSort({ by, direction: sort.by === by && sort.direction === 'desc' ? 'asc' : 'desc' })
  // Whatever the table begins with, the podium counts from the top.
  const best = sortStats(stats, { by: sort.by, direction: 'desc' })
  // Without a workspace id, the data is replaced by an empty list, so QueryView has a result to
  // show as empty. The other fields of the query stay as they are.
  return (
    <QueryView
      query={workspaceId ? team : { ...team, data: [] }}
      failure="The members could not be loaded."
      loading={<TeamSkeleton />}
      empty={
        <EmptyState
          icon={Users}
          title="No Team Members Yet"
          description="Invite workspace members to start tracking team performance. Deal owners will appear here automatically."
        />
      }
    >
      {(list) => (
        <div className="mx-auto flex w-full max-w-7xl flex-col gap-4">
          <header className="flex items-center gap-3">
            <h2 className="font-semibold text-xl">Team Performance</h2>
            <Badge>{counted(list.length, 'member')}</Badge>
            <MissingRates />
          </header>
          <TeamKpiStrip stats={stats} />
          <TopPerformersPodium best={best} />
          <PerformanceBreakdownTable sortedStats={sorted} sort={sort} onToggleSort={toggle} />
          <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
            <Comparison sorted={sorted} all={stats} />
            <StageBreakdownPanel sortedStats={sorted} stages={allStages} deals={inSums} />
          </div>
          <ActivityFeed deals={deals} activities={activities} members={list} />
        </div>
      )}
    </QueryView>
  )
}

/**
 * Takes the unsorted figures, as the order doesn't matter to totals. The win rate comes from
 * computeTeamTotals and isn't averaged from the members' rates here.
 */
function TeamKpiStrip({ stats }: { stats: readonly MemberStats[] }) {
  const money = useShortMoney()
  const totals = computeTeamTotals(stats)
  // The const assertion keeps each row a tuple, so that Icon is known as a component and value as
  // a string when they are taken apart.
  const tiles = [
    [TrendingUp, 'Team Pipeline', money(totals.totalPipeline)],
    [CircleDollarSign, 'Won Revenue', money(totals.totalWonRevenue)],
    [Handshake, 'Open Deals', writeFigure(totals.totalDeals)],
    [Trophy, 'Deals Won', writeFigure(totals.totalWon)],
    [Percent, 'Team Win Rate', `${totals.winRate}%`],
    [Flame, 'Activities', writeFigure(totals.totalActivities)],
  ] as const
  return (
    <dl className="grid grid-cols-2 gap-3 @xl/view:grid-cols-3 @4xl/view:grid-cols-6">
      {tiles.map(([Icon, label, value], i) => (
        <div
          key={label}
          className="animate-rise rounded-lg border bg-card px-3 py-2.5"
          style={{ animationDelay: `${i * 40}ms` }}
        >
          <dt className="flex items-center gap-1.5 text-2xs text-muted-foreground uppercase tracking-wide">
            <Icon aria-hidden className="size-3.5" />
            {label}
          </dt>
          <dd className="mt-0.5 font-semibold text-lg tabular-nums">{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * One for each member compared, picked by position: showing more than three needs more colours
 * here.
 */
const colors = ['#14b8a6', '#a78bfa', '#f59e0b']
/**
 * Leaving out member keeps the keys to numeric fields, which the scaling in Comparison relies on.
 */
const axes: [label: string, key: Exclude<keyof MemberStats, 'member'>][] = [
  ['Won revenue', 'wonRevenue'],
  ['Pipeline', 'totalPipelineValue'],
  ['Win rate', 'winRate'],
  ['Open deals', 'openDeals'],
  ['Activity', 'activitiesLogged'],
]

/** The first three of the table, each figure as a part of the best one in the team. */
function Comparison({
  sorted,
  all,
}: {
  sorted: readonly MemberStats[]
  /**
   * Sets the scale: the best in a figure may be somebody who isn't among the three drawn, and then
   * none of them reaches 100.
   */
  all: readonly MemberStats[]
}) {
  const shown = sorted.slice(0, 3)
  const data = axes.map(([label, key]) => {
    // The 1 keeps the divisor above zero: where nobody has won anything, each gets 0 / 1 = 0 and
    // not NaN.
    const most = Math.max(1, ...all.map((each) => each[key]))
    // With 80000 as the most, a revenue of 50000 gives 62.5, rounded to 63. The keys m0 to m2 go
    // by position and must match those of the series below, as the chart finds its values by them.
    const parts = shown.map((each, i) => [`m${i}`, Math.round((each[key] / most) * 100)])
    return { label, ...Object.fromEntries(parts) }
  })
  return (
    <ChartCard
      title="Comparison"
      description={`${counted(shown.length, 'member')} against the best of the team, in percent`}
      kind="radar"
      className="h-80"
      data={data}
      xKey="label"
      series={shown.map(({ member }, i) => ({
        key: `m${i}`,
        label: member.displayName,
        color: colors[i],
      }))}
    />
  )
}
