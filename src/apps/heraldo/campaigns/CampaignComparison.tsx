/*
 * Puts two campaigns next to each other, metric by metric, and adds the insights that
 * comparisonInsights draws from the pair. The campaigns and their figures come from two queries,
 * and only campaigns found in both can be chosen. Until both queries have data QueryView takes the
 * page, and with fewer than two candidates an empty state does. The chosen ids are then resolved
 * to a and b, from which the bars, differences and insights are made.
 */
import { useQuery } from '@tanstack/react-query'
import { Scale } from 'lucide-react'
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { cn } from '#core/ui/cn.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { campaigns, figuresOf } from '../records/campaigns.ts'
import {
  comparedSide,
  comparisonInsights,
  comparisonMetrics,
  differenceText,
} from './comparison.ts'

/** Two campaigns side by side. */
export default function CampaignComparison() {
  const { workspaceId } = useMarketing()
  const { rows, query: list } = campaigns.useList(workspaceId)
  const counted = useQuery(figuresOf(workspaceId, undefined, true))
  const figures = counted.data ?? []
  // One id for each side, undefined until somebody chooses. Changing one side also stores the id
  // shown on the other, so that one no longer follows the default.
  const [picked, setPicked] = useState<[string?, string?]>([])
  // Having figures is what counts here, not the status. The order of rows is kept and decides
  // which two are shown first.
  const sent = rows.filter(({ id }) => figures.some(({ campaign_id }) => campaign_id === id))
  // The latest two, until somebody chooses others.
  const chosen = [picked[0] ?? sent[0]?.id, picked[1] ?? sent[1]?.id] as const
  // A side whose id is unset, or whose campaign or figures are gone, is dropped. The remaining one
  // then moves up into a, which does not show, because the comparison is drawn only when both a
  // and b exist.
  const sides = chosen.flatMap((id) => {
    const campaign = sent.find((each) => each.id === id)
    const counts = figures.find(({ campaign_id }) => campaign_id === id)
    return campaign && counts ? comparedSide(campaign.name, counts) : []
  })
  const [a, b] = sides

  // Takes the first query without data, whether it is still loading or has failed, so QueryView
  // can show either state. This has to come before the check on the number of campaigns, or the
  // page would say there is nothing to compare while it loads.
  const awaited = [list, counted].find(({ data }) => data === undefined)
  if (awaited) {
    return (
      <QueryView<unknown> query={awaited} failure="The campaigns could not be loaded.">
        {() => null}
      </QueryView>
    )
  }
  if (sent.length < 2) {
    return (
      <EmptyState
        icon={Scale}
        title="Nothing to compare yet"
        description="Once two campaigns went out, you see here what one did better."
      />
    )
  }
  return (
    <>
      <Toolbar>
        {([0, 1] as const).map((side) => (
          <Combobox
            key={side}
            className="w-64"
            aria-label={side === 0 ? 'First campaign' : 'Second campaign'}
            placeholder={side === 0 ? 'First campaign' : 'Second campaign'}
            value={chosen[side] ?? null}
            onValueChange={(id) => setPicked(side === 0 ? [id, chosen[1]] : [chosen[0], id])}
            options={sent.map(({ id, name }) => ({ value: id, text: name }))}
          />
        ))}
      </Toolbar>
      {!(a && b) && (
        <EmptyState
          icon={Scale}
          title="Choose two campaigns"
          description="Their figures then stand side by side, with what one did better."
        />
      )}
      {a && b && (
        <>
          <Card className="divide-y p-0">
            {comparisonMetrics.map(({ key, label, isRate, lowerIsBetter }) => {
              const [x, y] = [a[key], b[key]]
              // Seen from the first campaign: 3 against 5 is better where lowerIsBetter is set and
              // worse elsewhere. A tie counts as not better, so the colour also depends on
              // differenceText giving something other than a dash.
              const isBetter = lowerIsBetter ? x < y : x > y
              const text = (value: number) => (isRate ? `${value}%` : writeFigure(value))
              // Both bars are measured against the larger value: 20 and 50 fill 0.4 and 1. The 1
              // in Math.max keeps two zeros from dividing by zero.
              return (
                <div
                  key={key}
                  className="grid grid-cols-[8rem_1fr_4rem_1fr] items-center gap-4 px-4 py-2"
                >
                  <span className="text-muted-foreground">{label}</span>
                  <Side text={text(x)} fraction={x / Math.max(x, y, 1)} />
                  <span
                    className={cn(
                      'text-center tabular-nums',
                      differenceText(x, y) !== '—' &&
                        (isBetter ? 'text-success' : 'text-destructive'),
                    )}
                  >
                    {differenceText(x, y)}
                  </span>
                  <Side text={text(y)} fraction={y / Math.max(x, y, 1)} />
                </div>
              )
            })}
          </Card>
          <ul className="flex flex-col gap-1">
            {comparisonInsights(a, b).map((insight) => (
              <li key={insight}>{insight}</li>
            ))}
          </ul>
        </>
      )}
    </>
  )
}

const Side = ({ text, fraction }: { text: string; fraction: number }) => (
  <span>
    <span className="tabular-nums">{text}</span>
    <Bar fraction={fraction} />
  </span>
)
