/*
 * Takes the closed deals out of those given and derives every figure of the section from them in a
 * single memo. Totals and reasons come first; the breakdowns by priority, label and closing stage
 * and the comparison of sizes follow inside Later. Bar widths and heights are scaled here, while
 * rates and averages come ready from the winLoss functions. ReasonCard shows the wins and the
 * losses in the same way, with a different start in the colour sequence.
 */
import { memo, useMemo } from 'react'
import { Chart } from '#core/ui/ChartCard.tsx'
import { cn } from '#core/ui/cn.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import { isClosed, isLost, isWon } from '#lib/deals/figures.ts'
import {
  compareSizes,
  computeLabelWinLoss,
  computeReasonBreakdown,
  computeSegmentWinLoss,
  computeStageWinLoss,
  computeWinLossStats,
  type ReasonEntry,
} from '#lib/deals/winLoss.ts'
import { capitalize } from '#lib/text.ts'
import { useMoney } from '../parts/money.ts'
import { Later } from './Later.tsx'
import { Dot, Nothing, Panel, toneOf } from './Panel.tsx'
import { ReasonRing, reasonColor } from './ReasonRing.tsx'

/**
 * `deals` may hold open deals as well; they are filtered out before anything is counted.
 */
interface WinLossAnalysisProps {
  deals: readonly Deal[]
  stages: readonly Stage[]
}

/**
 * Keyed by the segment that the priority breakdown returns. A priority that is not listed falls
 * back to the muted text colour.
 */
const priorityColors: Record<string, string> = {
  urgent: '#ef4444',
  high: '#f59e0b',
  medium: '#3b82f6',
  low: '#94a3b8',
}

/** Why deals were won and lost, and which kinds of them are. */
export const WinLossAnalysis = memo(function WinLossAnalysis({
  deals,
  stages,
}: WinLossAnalysisProps) {
  const money = useMoney()
  // One memo for all six results, because they rest on the same closed deals and go stale
  // together. It runs again when either array is replaced.
  const figures = useMemo(() => {
    // Filtered once and shared. The stats get won and lost deals as separate lists, whereas the
    // reason, segment, label and stage functions take the closed deals together and tell the
    // outcomes apart themselves.
    const closed = deals.filter(isClosed)
    return {
      stats: computeWinLossStats(closed.filter(isWon), closed.filter(isLost)),
      wins: computeReasonBreakdown(closed, 'won'),
      losses: computeReasonBreakdown(closed, 'lost'),
      priorities: computeSegmentWinLoss(closed, ({ priority }) => priority),
      labels: computeLabelWinLoss(closed),
      byStage: computeStageWinLoss(closed, stages),
    }
  }, [deals, stages])
  const { stats, wins, losses, priorities, labels, byStage } = figures
  const { avgWonValue, avgLostValue } = stats
  // The stage with the most closed deals fills the row. With totals of 10 and 4, the second stage
  // gets a bar of 40%, and 3 wins lay a green bar of 30% over it. The green one must come later in
  // the markup to be painted on top; what stays uncovered stands for the losses.
  const widest = Math.max(1, ...byStage.map(({ total }) => total))
  // The larger average is drawn 120 pixels high and the other in proportion: 50,000 and 25,000
  // give 120 and 60. The 1 prevents a division by zero when both averages are 0.
  const larger = Math.max(1, avgWonValue, avgLostValue)
  // Can come back empty, in which case the sentence below the two bars is left out.
  const comparison = compareSizes(avgWonValue, avgLostValue)
  // One element used by three panels, which works because React elements are not changed after
  // they are made.
  const none = <Nothing>No closed deals yet</Nothing>
  // The overall win rate has two tones, with 50 counting as success. The breakdowns by priority
  // and stage pass 60 and 30 to toneOf instead. The label chart gets copies of its entries and, as
  // its bars count deals, leaves fractions without a label.
  return (
    <section aria-label="Win / Loss Analysis" className="flex flex-col gap-4">
      <h2 className="font-semibold text-base">Win / Loss Analysis</h2>
      <FigureRow>
        <Figure
          label="Win Rate"
          value={
            <span className={stats.overallWinRate >= 50 ? 'text-success' : 'text-warning'}>
              {stats.overallWinRate}%
            </span>
          }
        />
        <Figure label="Deals Won" value={<span className="text-success">{stats.wonCount}</span>} />
        <Figure
          label="Deals Lost"
          value={<span className="text-destructive">{stats.lostCount}</span>}
        />
        <Figure label="Avg Won Size" value={money(avgWonValue)} />
        <Figure label="Avg Won Cycle" value={`${stats.avgWonDays}d`} />
        <Figure label="Avg Lost Cycle" value={`${stats.avgLostDays}d`} />
      </FigureRow>
      <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
        <ReasonCard title="Win Reasons" reasons={wins} offset={0} />
        <ReasonCard title="Loss Reasons" reasons={losses} offset={4} />
      </div>
      <Later>
        <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
          <Panel title="Win Rate by Priority">
            {priorities.length === 0 && none}
            <div className="grid grid-cols-2 gap-3">
              {priorities.map(({ segment, winRate, won, lost, avgDays }) => (
                <div key={segment} className="rounded-md border p-3">
                  <p className="flex items-center gap-2">
                    <Dot color={priorityColors[segment] ?? 'var(--muted-foreground)'} />
                    <span className={cn('font-semibold text-lg', toneOf(winRate, 60, 30))}>
                      {winRate}%
                    </span>
                  </p>
                  <p>{capitalize(segment)}</p>
                  <p className="text-muted-foreground text-xs">
                    {won}W / {lost}L · {avgDays}d avg
                  </p>
                </div>
              ))}
            </div>
          </Panel>
          <Panel title="Win Rate by Label" className="min-h-72">
            {labels.length === 0 ? (
              none
            ) : (
              <Chart
                title="Win Rate by Label"
                kind="stacked"
                data={labels.map((entry) => ({ ...entry }))}
                xKey="segment"
                series={[
                  { key: 'won', label: 'Won', color: '#10b981' },
                  { key: 'lost', label: 'Lost', color: '#ef4444' },
                ]}
                numberFormat={(value) => (Number.isInteger(value) ? writeFigure(value) : '')}
              />
            )}
          </Panel>
        </div>
        <Panel title="Win Rate by Closing Stage" note="Stage where deal was when closed">
          {byStage.length === 0 && none}
          <ul className="flex flex-col gap-1.5">
            {byStage.map(({ segment, color, total, won, lost, winRate }) => (
              <li key={segment} className="grid grid-cols-[8rem_1fr_3rem] items-center gap-3">
                <span className="flex items-center gap-2 truncate">
                  <Dot color={color} />
                  {segment}
                </span>
                <span className="relative h-6 rounded-sm bg-accent/50">
                  <span
                    className="absolute inset-y-0 left-0 rounded-sm bg-accent"
                    style={{ width: `${(total / widest) * 100}%` }}
                  />
                  <span
                    className="absolute inset-y-0 left-0 rounded-sm bg-success/40"
                    style={{ width: `${(won / widest) * 100}%` }}
                  />
                  <span className="absolute inset-y-0 left-2 flex items-center text-xs tabular-nums">
                    {won}W / {lost}L
                  </span>
                </span>
                <span className={cn('text-right tabular-nums', toneOf(winRate, 60, 30))}>
                  {winRate}%
                </span>
              </li>
            ))}
          </ul>
        </Panel>
        <Panel title="Average Deal Size: Won vs Lost">
          <div className="flex items-end justify-center gap-16">
            {(
              [
                ['Won', avgWonValue, stats.wonCount, 'bg-success'],
                ['Lost', avgLostValue, stats.lostCount, 'bg-destructive'],
              ] as const
            ).map(([label, value, count, ink]) => (
              <div key={label} className="flex w-32 flex-col items-center">
                <span
                  className={cn('w-16 rounded-t-md opacity-80', ink)}
                  style={{ height: Math.min(120, (value / larger) * 120) }}
                />
                <p className="mt-2 font-semibold tabular-nums">{money(value)}</p>
                <p className="text-muted-foreground text-xs">
                  {label} ({count})
                </p>
              </div>
            ))}
          </div>
          {comparison && <p className="text-center text-muted-foreground">{comparison}</p>}
        </Panel>
      </Later>
    </section>
  )
})

/**
 * `offset` is where the card starts in the colour sequence of reasonColor: wins start at 0 and
 * losses at 4, so the first reasons of the two cards ask for different colours. `reason` is used
 * as a React key and must be unique in the list.
 */
interface ReasonCardProps {
  title: string
  reasons: readonly ReasonEntry[]
  offset: number
}

/**
 * Ring and list must get the same offset, or the dots would no longer match the ring. In the loss
 * card the third reason has index 2 and asks for reasonColor(6). The ring receives all reasons,
 * the list shows the first twelve. The title is also lower-cased for the empty text: "Win Reasons"
 * gives "No win reasons recorded yet".
 */
const ReasonCard = ({ title, reasons, offset }: ReasonCardProps) => (
  <Panel title={title}>
    {reasons.length === 0 ? (
      <Nothing>No {title.toLowerCase()} recorded yet</Nothing>
    ) : (
      <div className="flex items-center gap-6">
        <ReasonRing
          label={title}
          parts={reasons.map(({ reason, count }) => ({ reason, count }))}
          offset={offset}
        />
        <ul className="min-w-0 flex-1">
          {reasons.slice(0, 12).map(({ reason, count, pct }, i) => (
            <li key={reason} className="flex items-center gap-2 py-0.5">
              <Dot color={reasonColor(i + offset)} />
              <span className="min-w-0 flex-1 truncate" title={reason}>
                {reason}
              </span>
              <span className="tabular-nums">{count}</span>
              <span className="w-10 text-right text-muted-foreground text-xs tabular-nums">
                {pct}%
              </span>
            </li>
          ))}
        </ul>
      </div>
    )}
  </Panel>
)
