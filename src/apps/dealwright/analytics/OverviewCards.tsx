/*
 * Holds the cards of the overview that show the summary and single deals. The figures arrive
 * computed in `summary`; here they are only labelled and written as money, counts or percentages.
 * The lists pick deals out of the ones they are given, and a click on a row opens that deal
 * through the desk. Summary and deals are separate props, so the caller must derive both from the
 * same set for titles and rows to agree.
 */
import { Gauge, Percent, Scale, TrendingUp, Trophy } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import { type AnalyticsSummary, isLost, isWon, writeValue } from '#lib/deals/figures.ts'
import { useDesk } from '../parts/desk.ts'
import { useMoney, useShortMoney } from '../parts/money.ts'
import { Nothing, Panel } from './Panel.tsx'

interface SummaryProps {
  summary: AnalyticsSummary
}

/**
 * Each card has a raw `value` and is written as short money, unless it brings a `text` of its own,
 * as the win rate does because it is a percentage. The label doubles as the React key.
 */
export function OverviewKpiCards({ summary }: SummaryProps) {
  const money = useShortMoney()
  const { openCount, wonCount, lostCount, avgWonSize, avgSalesCycleDays, winRate } = summary
  const cards = [
    {
      label: 'Open Pipeline',
      icon: TrendingUp,
      value: summary.totalPipeline,
      subtitle: `${writeFigure(openCount)} active deals`,
    },
    {
      label: 'Weighted Pipeline',
      icon: Scale,
      value: summary.weightedPipeline,
      subtitle: 'value × probability',
    },
    {
      label: 'Won Revenue',
      icon: Trophy,
      value: summary.wonValue,
      subtitle: `${writeFigure(wonCount)} deals won`,
    },
    {
      label: 'Win Rate',
      icon: Percent,
      value: winRate,
      text: `${winRate}%`,
      subtitle: `${writeFigure(lostCount)} lost · avg ${money(avgWonSize)}`,
    },
    {
      label: 'Sales Velocity',
      icon: Gauge,
      value: summary.salesVelocity,
      subtitle: `${avgSalesCycleDays}d avg cycle`,
    },
  ]
  // `text` is taken out before the rest is spread, so that it reaches KpiCard only as the
  // formatted value.
  return (
    <div className="grid grid-cols-2 gap-3 @xl/view:grid-cols-3 @4xl/view:grid-cols-5">
      {cards.map(({ text, ...card }) => (
        <KpiCard key={card.label} {...card} exact formattedValue={text ?? money(card.value)} />
      ))}
    </div>
  )
}

/**
 * Spells out the formula behind the velocity, but doesn't calculate it: the result is read from
 * the summary. As an example, 20 open deals × 5000 × 25% ÷ 50 days make 500 a day. The factors are
 * written short, the result in full.
 */
export function SalesVelocityCard({ summary }: SummaryProps) {
  const money = useMoney()
  const short = useShortMoney()
  const { openCount, avgWonSize, winRate, wonCount, lostCount, salesVelocity } = summary
  // The order matters, as the multiplication signs are drawn between neighbours. Won and lost
  // together are the closed deals that the win rate refers to; open ones have no part in it.
  const factors = [
    { value: writeFigure(openCount), label: 'Open Deals', note: 'in pipeline' },
    { value: short(avgWonSize), label: 'Avg Won Size', note: 'per deal' },
    { value: `${winRate}%`, label: 'Win Rate', note: `of ${wonCount + lostCount} closed` },
  ]
  return (
    <Panel title="Sales Velocity" note="( deals × avg value × win rate ) ÷ cycle days">
      <div className="flex flex-wrap items-center justify-around gap-4">
        {factors.map(({ value, label, note }, i) => (
          <div key={label} className="flex items-center gap-6">
            {i > 0 && (
              <span aria-hidden className="text-muted-foreground text-xl max-lg:hidden">
                ×
              </span>
            )}
            <div className="text-center">
              <p className="font-semibold text-xl tabular-nums">{value}</p>
              <p>{label}</p>
              <p className="text-muted-foreground text-xs">{note}</p>
            </div>
          </div>
        ))}
      </div>
      <div className="flex justify-between border-t pt-3">
        <p>
          <span className="text-muted-foreground text-xs">÷ Avg Sales Cycle</span>
          <br />
          <span className="font-semibold tabular-nums">{summary.avgSalesCycleDays} days</span>
        </p>
        <p className="text-right">
          <span className="text-muted-foreground text-xs">= Daily Velocity</span>
          <br />
          <span className="font-semibold tabular-nums">{money(Math.round(salesVelocity))}/day</span>
        </p>
      </div>
    </Panel>
  )
}

interface DealsProps {
  deals: readonly Deal[]
  stages: readonly Stage[]
}

/** The largest that aren't lost. */
export function TopDealsCard({ deals, stages }: DealsProps) {
  const { openDeal } = useDesk()
  const money = useMoney()
  // The filter returns a new array, so sorting in place leaves the caller's list as it was. Values
  // are compared as plain numbers, which needs them to be in one currency. Won deals stay in and
  // get a badge.
  const top = deals
    .filter((deal) => !isLost(deal))
    .sort((a, b) => b.value - a.value)
    .slice(0, 8)
  return (
    <Panel title="Top Deals">
      <ol className="flex flex-col">
        {top.map((deal, i) => {
          // A deal may name a stage that isn't in the list. Then `stage` is undefined, and the row
          // is drawn without colour and stage name rather than failing.
          const stage = stages.find(({ id }) => id === deal.stageId)
          return (
            <li key={deal.id}>
              <button
                type="button"
                onClick={() => openDeal(deal.id)}
                className="flex w-full items-center gap-3 rounded-md px-1 py-1.5 text-left hover:bg-accent"
              >
                <span className="w-4 text-right text-muted-foreground text-xs">{i + 1}</span>
                <span
                  aria-hidden
                  className="h-7 w-1 shrink-0 rounded-full"
                  style={{ background: stage?.color }}
                />
                <span className="min-w-0 flex-1">
                  <span className="flex items-center gap-2">
                    <span className="truncate font-medium">{deal.title}</span>
                    {isWon(deal) && <Badge tone="success">Won</Badge>}
                  </span>
                  <span className="block truncate text-muted-foreground text-xs">
                    {deal.companyName}
                  </span>
                </span>
                <span className="max-w-28 truncate text-muted-foreground text-xs">
                  {stage?.name}
                </span>
                <span className="tabular-nums">{writeValue(money, deal)}</span>
              </button>
            </li>
          )
        })}
      </ol>
    </Panel>
  )
}

interface WonLostProps extends SummaryProps {
  deals: readonly Deal[]
}

/**
 * The number in each title is the summary's count of all such deals, while ClosedDeals shows only
 * a few of them, so a title may well say 12 above four rows.
 */
export function WonLostDealLists({ deals, summary }: WonLostProps) {
  return (
    <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
      <ClosedDeals
        title={`Won Deals (${summary.wonCount})`}
        deals={deals.filter(isWon)}
        empty="No won deals yet"
        ink="text-success"
      />
      <ClosedDeals
        title={`Lost Deals (${summary.lostCount})`}
        deals={deals.filter(isLost)}
        empty="No lost deals yet"
        ink="text-destructive"
      />
    </div>
  )
}

/**
 * `title` arrives with its count already in it, and `ink` is a text colour class for the amounts,
 * so that one component serves both lists.
 */
interface ClosedDealsProps {
  title: string
  deals: readonly Deal[]
  empty: string
  ink: string
}

/**
 * Shows the first four deals in the order given, without sorting them; whoever wants the latest or
 * the largest on top must order them beforehand. Under each title stands the reason for the
 * outcome, or a dash where that is empty.
 */
function ClosedDeals({ title, deals, empty, ink }: ClosedDealsProps) {
  const { openDeal } = useDesk()
  const money = useMoney()
  return (
    <Panel title={title}>
      {deals.length === 0 && <Nothing>{empty}</Nothing>}
      <ul className="flex flex-col">
        {deals.slice(0, 4).map((deal) => (
          <li key={deal.id}>
            <button
              type="button"
              onClick={() => openDeal(deal.id)}
              className="flex w-full items-center gap-3 rounded-md px-1 py-1.5 text-left hover:bg-accent"
            >
              <span className="min-w-0 flex-1">
                <span className="block truncate font-medium">{deal.title}</span>
                <span className="block truncate text-muted-foreground text-xs">
                  {deal.outcomeReason || '—'}
                </span>
              </span>
              <span className={`tabular-nums ${ink}`}>{writeValue(money, deal)}</span>
            </button>
          </li>
        ))}
      </ul>
    </Panel>
  )
}
