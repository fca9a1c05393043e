/*
 * Rates how well mail gets through in a chosen period and compares it with the period before. The
 * totals of both go into deliverability, whose single result feeds the score, the risk badge, the
 * metric cards and the recommendations, so these agree with each other. The chart has its own
 * query by day and turns each day's counts into rates with deliveryRates.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Gauge } from '#core/ui/Gauge.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { countsBy, useTotals } from '../parts/figureQueries.ts'
import { Change, count, dayName, NothingSent, PeriodChoice } from '../parts/pieces.tsx'
import {
  deliverability,
  deliverabilityRecommendations,
  deliveryRates,
  type RiskLevel,
} from './deliveryRules.ts'

/**
 * Typed by RiskLevel, so a level added there won't compile until it has a label and a tone here.
 * Medium and high share a tone and are told apart by their label alone.
 */
const risks: Record<RiskLevel, { label: string; tone: Tone }> = {
  low: { label: 'Healthy', tone: 'success' },
  medium: { label: 'Needs Attention', tone: 'warning' },
  high: { label: 'At Risk', tone: 'warning' },
  critical: { label: 'Critical', tone: 'destructive' },
}
/** How well the workspace's mail gets through, against the time before. */
export default function Trends() {
  const { workspaceId } = useMarketing()
  const [days, setDays] = useState(30)
  const { query, counts, before } = useTotals(days)
  // Loads apart from the totals. QueryView waits only for the totals, and until the days arrive
  // the chart is given an empty list.
  const daily = useQuery(countsBy(workspaceId, 'day', days))
  return (
    <>
      <PeriodChoice days={days} onChange={setDays} />
      <QueryView query={query} empty={<NothingSent />}>
        {() => {
          // A loaded answer can still add up to nothing sent, which the query's own empty state
          // needn't catch. Returning here keeps a workspace without mail from being given a score.
          if (counts.sent === 0) return <NothingSent />
          // Takes the earlier counts too, as each trend carries its change against them.
          const state = deliverability(counts, before)
          const risk = risks[state.riskLevel]
          // The comparison is hidden when nothing was sent before, as there would be nothing to
          // measure against. Days without mail are left out of the chart and not drawn as 0%: with
          // mail on 12 of 30 days, the line has 12 points. The series keys have to match the field
          // names that deliveryRates returns, since its result is spread straight into each point.
          return (
            <>
              <div className="grid grid-cols-1 gap-3 @lg/view:grid-cols-2 @4xl/view:grid-cols-[12rem_repeat(4,1fr)]">
                <Card className="flex flex-col items-center gap-1 py-2">
                  <Gauge label="Reputation" score={state.score} size={104} />
                  <Badge tone={risk.tone}>{risk.label}</Badge>
                </Card>
                {state.trends.map(({ metric, current, change, healthy, isGood }) => (
                  <Card key={metric}>
                    <p className="flex justify-between text-muted-foreground text-xs">
                      {metric}
                      <Badge tone={healthy ? 'success' : 'warning'}>
                        {healthy ? 'Fine' : 'Look here'}
                      </Badge>
                    </p>
                    <p className="my-1 font-semibold text-xl tabular-nums">{current}%</p>
                    {before.sent > 0 && (
                      <p className="text-muted-foreground text-xs">
                        {isGood === undefined ? (
                          '0pp'
                        ) : (
                          // Complaints are counted in hundredths.
                          <Change value={change} isGood={isGood} least={0.01} />
                        )}{' '}
                        vs prior
                      </p>
                    )}
                  </Card>
                ))}
              </div>
              <AdviceList advice={deliverabilityRecommendations(state)} />
              <ChartCard
                title="What didn’t get through, by day"
                description={`${count(counts.sent)} sent in ${days} days`}
                kind="line"
                data={(daily.data ?? [])
                  .filter(({ sent }) => sent > 0)
                  .map((day) => ({ day: dayName(day.day), ...deliveryRates(day) }))}
                xKey="day"
                unit="%"
                series={[
                  { key: 'bounceRate', label: 'Bounced', color: 'var(--warning)' },
                  { key: 'complaintRate', label: 'Reported as spam', color: 'var(--destructive)' },
                  { key: 'unsubRate', label: 'Left' },
                ]}
              />
            </>
          )
        }}
      </QueryView>
    </>
  )
}
