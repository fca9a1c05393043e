/*
 * Sums up a raise in key figures, a list of findings and a bar for each stage. The round's state
 * first becomes metrics in computeRaiseRetroMetrics, and buildRaiseRetroInsights then turns those
 * metrics into sentences. With no investors, a placeholder takes the place of the whole view.
 */
import { GraduationCap, type LucideIcon, Trophy, Wrench } from 'lucide-react'
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { looksOf } from '../../parts/looks.ts'
import { useMoney } from '../../parts/money.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { NoInvestors } from '../NoInvestors.tsx'
import {
  buildRaiseRetroInsights,
  computeRaiseRetroMetrics,
  type RaiseRetroInsight,
} from './raiseRetro.ts'

/**
 * The keys are the types that buildRaiseRetroInsights gives to its findings. The list below looks
 * them up without a fallback, so a new type needs an entry here or rendering fails.
 */
const kinds = looksOf<RaiseRetroInsight['type'], { icon: LucideIcon }>({
  win: { label: 'Works', hue: 'emerald', icon: Trophy },
  improve: { label: 'To improve', hue: 'amber', icon: Wrench },
  learn: { label: 'Good to know', hue: 'blue', icon: GraduationCap },
})

/** How the raise is going, in a few findings. */
export default function RaiseRetrospective() {
  const state = useFundraiseState()
  const { short } = useMoney()
  const { activeRound, lastMoment } = state
  // createdAt stands in as the first day when the round has no startDate, and 'email_sent'
  // replaces the default type that counts as a letter. The array of letter types is made inside
  // the callback, so it doesn't upset the dependencies.
  const metrics = useMemo(
    () => computeRaiseRetroMetrics(state, lastMoment, activeRound.createdAt, ['email_sent']),
    [state, lastMoment, activeRound.createdAt],
  )
  // This return has to stay below the hooks, since React needs them called in the same order on
  // each render.
  if (metrics.total === 0) {
    return <NoInvestors>What works in your raise, and what doesn’t, is told here.</NoInvestors>
  }
  // Needs the metrics first, and takes the state as well because the late stages are counted from
  // investorsByStage.
  const insights = buildRaiseRetroInsights(metrics, state, activeRound.currency)
  return (
    <>
      <FigureRow>
        <Figure
          label="Committed of all"
          value={`${metrics.conversionRate}%`}
          detail={`${metrics.committed} of ${metrics.total} investors`}
        />
        <Figure
          label="Raised"
          value={short(metrics.totalCommitted)}
          detail={`${Math.round(metrics.progressPercent)}% of ${short(metrics.target)}`}
        />
        <Figure
          label="Meetings"
          value={metrics.meetingsCount}
          detail={counted(metrics.emailsCount, 'letter')}
        />
        <Figure
          label="Days so far"
          value={metrics.daysElapsed}
          detail={`${metrics.activitiesPerDay} activities a day`}
        />
      </FigureRow>
      <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-2">
        <Panel title="Findings">
          <ul className="flex flex-col gap-3">
            {insights.map(({ type, text }) => {
              // The icon is renamed with a capital letter because JSX would read a lowercase tag
              // as an HTML element.
              const { icon: Icon, color, label } = kinds[type]
              return (
                <li key={text} className="flex gap-3">
                  <Icon aria-label={label} className={cn('mt-0.5 size-4 shrink-0', color)} />
                  {text}
                </li>
              )
            })}
          </ul>
        </Panel>
        <Panel title="Where investors stand">
          <ul className="flex flex-col gap-2">
            {metrics.funnel.map(({ stage, label, color, count }) => (
              <li key={stage} className="grid grid-cols-[7.5rem_1fr_2rem] items-center gap-3">
                <span className="truncate text-muted-foreground">{label}</span>
                <span className="h-4 overflow-hidden rounded-sm bg-accent">
                  <span
                    className="block h-full"
                    style={{ width: `${(count / metrics.maxFunnel) * 100}%`, background: color }}
                  />
                </span>
                <span className="text-right tabular-nums">{count}</span>
              </li>
            ))}
          </ul>
        </Panel>
      </div>
    </>
  )
}
