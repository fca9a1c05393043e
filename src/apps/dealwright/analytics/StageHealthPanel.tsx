/*
 * Scores each stage and picks out the deals at risk, then shows the stages with their advice and,
 * below them, a shortened list of those deals. Both results are computed together from the same
 * deals and the same moment. A click on a deal goes through the desk to open it, so the panel
 * itself holds no selection.
 */
import { memo, useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import { writeValue } from '#lib/deals/figures.ts'
import { type AtRiskDeal, computeStageHealths, findAtRiskDeals } from '#lib/deals/stageFigures.ts'
import { useDesk } from '../parts/desk.ts'
import { useShortMoney } from '../parts/money.ts'
import { Dot, Nothing, Panel } from './Panel.tsx'

/**
 * `now` is handed in so that both computations use one moment. It is compared by reference, so a
 * caller that makes a new Date for each render makes the figures be worked out each time.
 */
interface StageHealthPanelProps {
  deals: readonly Deal[]
  stages: readonly Stage[]
  now: Date
}

/**
 * Looked up by healthLabel, so each label that computeStageHealths can give needs a key here. `as
 * const` keeps the values as exact tone names instead of plain strings, which the Badge prop
 * needs.
 */
const tones = {
  Excellent: 'success',
  Good: 'success',
  Warning: 'warning',
  Critical: 'destructive',
} as const
/**
 * Limits the rows, not the count in the heading: 15 deals at risk show (15), twelve rows and "and
 * 3 more". With exactly 12 the last line is left out.
 */
const mostShown = 12

/** Which stages need care, and the deals that are likely to be lost. */
export const StageHealthPanel = memo(function StageHealthPanel({
  deals,
  stages,
  now,
}: StageHealthPanelProps) {
  const money = useShortMoney()
  const { healths, risks } = useMemo(
    () => ({
      healths: computeStageHealths(deals, stages, now),
      risks: findAtRiskDeals(deals, now),
    }),
    [deals, stages, now],
  )
  // The risk rows keep the order findAtRiskDeals returns, so that order decides which deals fall
  // within the limit. A recommendation's text is its own key, so one stage must not get the same
  // text twice.
  return (
    <Panel title="Stage Health">
      <ul className="flex flex-col gap-2">
        {healths.map((health) => (
          <li key={health.stageId} className="rounded-md border px-3 py-2">
            <p className="flex items-center gap-2">
              <Dot color={health.color} />
              <span className="min-w-0 flex-1 truncate font-medium">{health.name}</span>
              <Badge tone={tones[health.healthLabel]}>
                {health.healthLabel} · {health.healthScore}
              </Badge>
            </p>
            <p className="text-muted-foreground text-xs tabular-nums">
              {writeFigure(health.dealCount)} deals · {money(health.totalValue)} ·{' '}
              {health.avgDaysInStage}d old on average · {health.conversionRate}% conversion
            </p>
            {health.recommendations.length > 0 && (
              <ul className="mt-1 list-disc pl-4 text-xs marker:text-muted-foreground">
                {health.recommendations.map((text) => (
                  <li key={text}>{text}</li>
                ))}
              </ul>
            )}
          </li>
        ))}
      </ul>
      <h4 className="mt-2 font-medium">Deals at risk{risks.length > 0 && ` (${risks.length})`}</h4>
      {risks.length === 0 && <Nothing>No open deal is both old and unlikely.</Nothing>}
      <ul className="flex flex-col">
        {risks.slice(0, mostShown).map((deal) => (
          <AtRiskDealRow
            key={deal.id}
            deal={deal}
            stage={stages.find(({ id }) => id === deal.stageId)}
          />
        ))}
      </ul>
      {risks.length > mostShown && (
        <p className="text-center text-muted-foreground text-xs">
          and {writeFigure(risks.length - mostShown)} more
        </p>
      )}
    </Panel>
  )
})

/**
 * The whole row is one button that opens the deal. `stage` is undefined when no stage in the list
 * has the deal's stageId; then the dot and the name are left out and the rest of the row stays.
 */
function AtRiskDealRow({ deal, stage }: { deal: AtRiskDeal; stage: Stage | undefined }) {
  const { openDeal } = useDesk()
  const money = useShortMoney()
  // Colours the badge in three steps: 70 and above is destructive, 50 to 69 is warning, anything
  // lower is neutral.
  const { riskScore } = deal
  return (
    <li>
      <button
        type="button"
        onClick={() => openDeal(deal.id)}
        className="flex w-full items-center gap-3 rounded-md px-1 py-1.5 text-left hover:bg-accent"
      >
        <Badge tone={riskScore >= 70 ? 'destructive' : riskScore >= 50 ? 'warning' : 'neutral'}>
          {riskScore}
        </Badge>
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{deal.title}</span>
          <span className="flex items-center gap-2 text-muted-foreground text-xs tabular-nums">
            {stage && (
              <>
                <Dot color={stage.color} />
                {stage.name}
              </>
            )}
            <span>{deal.age}d old</span>
            <span>{deal.probability}% prob</span>
          </span>
        </span>
        <span className="text-right">
          <span className="block tabular-nums">{writeValue(money, deal)}</span>
          <span className="block max-w-36 truncate text-muted-foreground text-xs">
            {deal.companyName}
          </span>
        </span>
      </button>
    </li>
  )
}
