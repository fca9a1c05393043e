/*
 * Ranks the owners of deals by won revenue and shows one of them in detail. Counted deals and
 * activities are grouped by owner, turned into metrics and sorted; a click on a chip stores the
 * owner's id, from which the active entry is looked up again at each render. That entry, a rep
 * with its metrics, feeds the tiles, the charts and the deal list. Names and pictures come through
 * `usePeople`, apart from the deals.
 */
import { Users } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import { dayDifference, isOpen, timesOf, writeValue } from '#lib/deals/figures.ts'
import {
  buildRepRadar,
  computeRepMetrics,
  computeRepMonthlyRevenue,
  groupDealsByRep,
  type Rep,
  type RepMetrics,
} from '#lib/deals/teamFigures.ts'
import { useDesk } from '../parts/desk.ts'
import { useMoney, useShortMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { useClock, useCountedDeals } from './figuresOf.ts'
import { Later } from './Later.tsx'
import { Panel, VelocityNote } from './Panel.tsx'

/**
 * By place in the ranking; the length of this list also decides how many chips get a numbered
 * badge.
 */
const medals = ['#f59e0b', '#94a3b8', '#cd7f32']

/** How the owners of deals do, in all pipelines together. */
export function RepScorecard() {
  const { deals, allStages, activities } = useCrm()
  const counted = useCountedDeals(deals)
  // Taken from all deals, not from the counted ones. The set names an owner once however many
  // deals they hold, and empty ids are dropped before the lookup.
  const owners = useMemo(() => [...new Set(deals.map(({ ownerId }) => ownerId))], [deals])
  const personOf = usePeople(owners.filter(Boolean))
  // The id and not the entry, since a rebuilt ranking holds new objects and a stored entry would
  // go stale.
  const [chosen, setChosen] = useState<string>()
  // `personOf` is a key because names are written into the groups; without it a name that arrives
  // late would not show. The in-place `sort` works on the new array made by `map`.
  const ranking = useMemo(
    () =>
      groupDealsByRep(counted, activities, (id) => personOf(id).name)
        .map((rep) => ({ rep, metrics: computeRepMetrics(rep) }))
        .sort((a, b) => b.metrics.wonRevenue - a.metrics.wonRevenue),
    [counted, activities, personOf],
  )
  // Before a click, or when the chosen owner has dropped out of the ranking, the top one is shown.
  // This is undefined for an empty ranking alone, which the return below handles; new hooks have
  // to go above that return.
  const active = ranking.find(({ rep }) => rep.ownerId === chosen) ?? ranking[0]
  if (!active) return <EmptyState icon={Users} title="No rep data available" />
  return (
    <div className="flex flex-col gap-4">
      <Panel title="Rep Performance Scorecard" note="All pipelines, all time">
        <RepRankingChips
          ranking={ranking}
          active={active.rep.ownerId}
          pictureOf={(id) => personOf(id).avatarUrl}
          onChoose={setChosen}
        />
      </Panel>
      <RepKpiTiles metrics={active.metrics} />
      <Later>
        <RepTrendAndRadar {...active} />
        <RepStageChart rep={active.rep} stages={allStages} />
        <RepActiveDeals deals={active.rep.deals} stages={allStages} />
      </Later>
    </div>
  )
}

interface Ranked {
  rep: Rep
  metrics: RepMetrics
}

interface RepRankingChipsProps {
  ranking: readonly Ranked[]
  active: string
  pictureOf: (ownerId: string) => string | null
  onChoose: (ownerId: string) => void
}

/**
 * `ranking` has to come sorted, as the badge is simply the index plus one. The pressed chip is
 * found by id, so it stays with its owner when places change.
 */
function RepRankingChips({ ranking, active, pictureOf, onChoose }: RepRankingChipsProps) {
  const money = useShortMoney()
  return (
    <div className="flex gap-2 overflow-x-auto p-0.5 pb-2">
      {ranking.map(({ rep, metrics }, i) => (
        <button
          key={rep.ownerId}
          type="button"
          aria-pressed={rep.ownerId === active}
          onClick={() => onChoose(rep.ownerId)}
          className={cn(
            'flex shrink-0 items-center gap-2.5 rounded-lg border px-3 py-2 text-left hover:bg-accent',
            rep.ownerId === active && 'border-primary bg-primary-tint',
          )}
        >
          <span className="relative">
            <Avatar name={rep.name || '?'} src={pictureOf(rep.ownerId)} />
            {i < medals.length && (
              <span
                className="absolute -top-1 -right-1 flex size-4 items-center justify-center rounded-full font-semibold text-2xs text-black"
                style={{ background: medals[i] }}
              >
                {i + 1}
              </span>
            )}
          </span>
          <span>
            <span className="block max-w-40 truncate font-medium">{rep.name}</span>
            <span className="block text-muted-foreground text-xs tabular-nums">
              {money(metrics.wonRevenue)} won · {metrics.winRate}% WR
            </span>
          </span>
        </button>
      ))}
    </div>
  )
}

function RepKpiTiles({ metrics }: { metrics: RepMetrics }) {
  const money = useShortMoney()
  return (
    <>
      <FigureRow>
        <Figure label="Open Pipeline" value={money(metrics.openPipeline)} />
        <Figure label="Won Revenue" value={money(metrics.wonRevenue)} />
        <Figure label="Win Rate" value={`${metrics.winRate}%`} />
        <Figure label="Avg Cycle" value={`${metrics.avgCycleDays}d`} />
        <Figure label="Velocity" value={money(metrics.velocity)} />
        <Figure label="Activity Rate" value={`${metrics.actCompletionRate}%`} />
      </FigureRow>
      <VelocityNote average="all" />
    </>
  )
}

function RepTrendAndRadar({ rep, metrics }: Ranked) {
  const money = useShortMoney()
  const clock = useClock()
  // Keyed by the rep object, so choosing another rep or rebuilding the ranking works the months
  // out again.
  const months = useMemo(() => computeRepMonthlyRevenue(rep, clock), [rep, clock])
  return (
    <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
      <ChartCard
        title="Monthly Revenue Trend"
        kind="area"
        data={months.map((month) => ({ ...month }))}
        xKey="name"
        series={[{ key: 'wonRevenue', label: 'Won Revenue', color: '#14b8a6' }]}
        numberFormat={money}
        hideLegend
      />
      <ChartCard
        title="Performance Radar"
        kind="radar"
        data={buildRepRadar(metrics)}
        xKey="subject"
        series={[{ key: 'value', label: 'Score', color: '#14b8a6' }]}
        hideLegend
      />
    </div>
  )
}

/** Open deals by stage; stages of the same name in several pipelines are one column. */
function RepStageChart({ rep, stages }: { rep: Rep; stages: readonly Stage[] }) {
  // Open deals under the id of their stage. Walking the stages next, rather than the deals, gives
  // columns in stage order and leaves out deals whose stage isn't in `stages`.
  const held = Map.groupBy(rep.deals.filter(isOpen), ({ stageId }) => stageId)
  const counts = new Map<string, { name: string; count: number; fill: string }>()
  for (const { id, name, color } of stages) {
    const count = held.get(id)?.length ?? 0
    // Skipped before an entry is made, so an empty stage neither adds a column nor lends its
    // colour to the name.
    if (!count) continue
    // The first filled stage of a name sets the colour and place of the column, and later ones add
    // to it: 2 deals in one pipeline's Proposal and 3 in another's make one column of 5.
    const entry = counts.get(name) ?? { name, count: 0, fill: color }
    counts.set(name, { ...entry, count: entry.count + count })
  }
  if (counts.size === 0) return null
  return (
    <ChartCard
      title="Pipeline by Stage"
      kind="bar"
      data={[...counts.values()]}
      xKey="name"
      series={[{ key: 'count', label: 'Count' }]}
      hideLegend
    />
  )
}

function RepActiveDeals({ deals, stages }: { deals: readonly Deal[]; stages: readonly Stage[] }) {
  const { openDeal } = useDesk()
  const money = useMoney()
  // `filter` makes a new array, so sorting doesn't reorder the rep's own deals. Cutting comes
  // last, which keeps the 15 of highest value.
  const open = deals
    .filter(isOpen)
    .sort((a, b) => b.value - a.value)
    .slice(0, 15)
  if (open.length === 0) return null
  // Read once, so all rows count their age from the same moment.
  const now = Date.now()
  return (
    <Panel title="Active Deals">
      <ul className="max-h-[18.75rem] overflow-y-auto">
        {open.map((deal) => (
          <li key={deal.id}>
            <button
              type="button"
              onClick={() => openDeal(deal.id)}
              className="flex w-full items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-accent"
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate font-medium">{deal.title}</span>
                <span className="block truncate text-muted-foreground text-xs">
                  {deal.companyName} ·{' '}
                  {stages.find(({ id }) => id === deal.stageId)?.name ?? 'Unknown'}
                </span>
              </span>
              <span className="text-right tabular-nums">
                <span className="block">{writeValue(money, deal)}</span>
                <span className="block text-muted-foreground text-xs">
                  {dayDifference(now, timesOf(deal).created)}d old · {deal.probability}%
                </span>
              </span>
            </button>
          </li>
        ))}
      </ul>
    </Panel>
  )
}
