/*
 * Works out the flow of the deals through the stages once and shows it twice, as blocks that count
 * deals and as bars that follow their value. Both views read the same entries in the same order
 * and take the first entry as their full width, so the first stage sets the scale for the rest.
 * Rates and averages come ready from computeStageFlow; what is decided here is widths, colours and
 * which parts are left out.
 */
import { ArrowDown, TriangleAlert } from 'lucide-react'
import { Fragment, memo, useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import { computeStageFlow, type StageFlowEntry } from '#lib/deals/stageFigures.ts'
import { useShortMoney } from '../parts/money.ts'
import { Dot, Panel, toneOf } from './Panel.tsx'

interface StageConversionFlowProps {
  deals: readonly Deal[]
  stages: readonly Stage[]
}

/** How many deals reached each stage, moved on or were lost there, and how much value was kept. */
export const StageConversionFlow = memo(function StageConversionFlow({
  deals,
  stages,
}: StageConversionFlowProps) {
  // Worked out again when either array is a new one. Arrays changed in place would keep the old
  // figures on screen, since both this and the surrounding memo compare by reference.
  const flow = useMemo(() => computeStageFlow(deals, stages), [deals, stages])
  return (
    <Panel title="Stage Conversion Flow">
      <Blocks flow={flow} />
      <h4 className="mt-2 font-medium">Value kept from stage to stage</h4>
      <Values flow={flow} />
    </Panel>
  )
})

/**
 * Each block is as wide as its share of the deals that entered the first stage. The thin bar at
 * its foot sets conversionRate and dropOffRate side by side: with 60 and 25, the remaining 15
 * percent shows the plain background.
 */
function Blocks({ flow }: { flow: readonly StageFlowEntry[] }) {
  const money = useShortMoney()
  // With 40 deals in the first stage, a stage that 20 deals entered is 50% wide, and one with 4
  // comes to 10% and is raised to the minimum of 15%. An empty flow or an empty first stage gives
  // a scale of 1, so nothing is divided by zero.
  const scale = Math.max(1, flow[0]?.totalEntered ?? 0)
  return (
    <div className="flex flex-col items-center gap-1">
      {flow.map((entry, i) => {
        const { stageColor: color, dropOffRate, conversionRate } = entry
        // The limit itself is not flagged: a drop-off of 30 looks normal, 31 gets the red border
        // and the Bottleneck mark.
        const isStuck = dropOffRate > 30
        return (
          <Fragment key={entry.stageId}>
            {i > 0 && <ArrowDown aria-hidden className="size-3.5 text-muted-foreground" />}
            <div
              className={cn(
                'min-w-64 rounded-md border px-3 py-2',
                isStuck && 'border-destructive',
              )}
              style={{
                width: `${Math.max(15, (entry.totalEntered / scale) * 100)}%`,
                background: `color-mix(in oklab, ${color} 10%, var(--card))`,
              }}
            >
              <p className="flex flex-wrap items-center gap-x-2">
                <Dot color={color} />
                <span className="font-medium">{entry.stageName}</span>
                {isStuck && (
                  <span className="flex items-center gap-1 text-destructive text-xs">
                    <TriangleAlert aria-hidden className="size-3" /> Bottleneck
                  </span>
                )}
                <span className="ml-auto text-xs tabular-nums">
                  {writeFigure(entry.totalEntered)} deals · {money(entry.totalValue)}{' '}
                  <span className={toneOf(conversionRate, 70, 40)}>{conversionRate}% →</span>
                </span>
              </p>
              <p className="text-muted-foreground text-xs tabular-nums">
                {writeFigure(entry.stillHere)} active
                {entry.dropped > 0 && (
                  <span className="text-destructive">
                    {' '}
                    {entry.dropped} lost ({dropOffRate}%)
                  </span>
                )}{' '}
                ~{entry.avgDaysInStage}d avg
              </p>
              <span aria-hidden className="mt-1 flex h-1 overflow-hidden rounded-full bg-accent">
                <span style={{ width: `${conversionRate}%`, background: color }} />
                {dropOffRate > 0 && (
                  <span className="bg-destructive" style={{ width: `${dropOffRate}%` }} />
                )}
              </span>
            </div>
          </Fragment>
        )
      })}
    </div>
  )
}

/**
 * Shows the money that entered each stage, what moved on and what was lost. The lost part is left
 * out of both the text and the bar when it is zero.
 */
function Values({ flow }: { flow: readonly StageFlowEntry[] }) {
  const money = useShortMoney()
  // All rows share this scale, so their bars can be compared with each other. If 200,000 entered
  // the first stage, 50,000 moved forward is 25% wide. That part is drawn at least 2% wide, so a
  // stage that kept nothing still shows a sliver of its colour.
  const scale = Math.max(1, flow[0]?.totalValue ?? 0)
  return (
    <ul className="flex flex-col gap-2">
      {flow.map((entry) => {
        const { stageColor: color, valueRetention, droppedValue } = entry
        // The limits belong to the better tone: 70 is success, 69 and 40 are warning, 39 is
        // destructive. Badge takes the name of a tone, while the result of toneOf is used as a
        // class name above.
        const tone =
          valueRetention >= 70 ? 'success' : valueRetention >= 40 ? 'warning' : 'destructive'
        return (
          <li key={entry.stageId}>
            <p className="flex flex-wrap items-center gap-x-2 text-xs tabular-nums">
              <Dot color={color} />
              <span className="text-sm">{entry.stageName}</span>
              <span className="ml-auto text-muted-foreground">{money(entry.totalValue)} in</span>
              <span>{money(entry.movedForwardValue)} retained</span>
              {droppedValue > 0 && (
                <span className="text-destructive">-{money(droppedValue)} lost</span>
              )}
              <Badge tone={tone}>{valueRetention}%</Badge>
            </p>
            <span aria-hidden className="mt-1 flex h-1.5 overflow-hidden rounded-full bg-accent">
              <span
                style={{
                  width: `${Math.max((entry.movedForwardValue / scale) * 100, 2)}%`,
                  background: color,
                }}
              />
              {droppedValue > 0 && (
                <span
                  className="bg-destructive"
                  style={{ width: `${(droppedValue / scale) * 100}%` }}
                />
              )}
            </span>
          </li>
        )
      })}
    </ul>
  )
}
