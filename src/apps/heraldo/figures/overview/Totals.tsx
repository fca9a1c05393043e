/*
 * Shows what was sent in a chosen number of days: five figures with their change, advice, a chart
 * by day and the latest campaigns. Choosing another period changes the days in every query here,
 * so all parts follow together. QueryView waits for the totals alone; the chart and the list of
 * campaigns start empty and fill when their own queries answer. Where opens aren't counted, the
 * figures for opened and clicked show a dash and no change.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { percent, sendRates } from '#lib/marketing/rates.ts'
import { roundTo } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { funnelInsights } from '../campaigns/campaignRules.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { countsBy, everyDay, useCampaignResults, useTotals } from '../parts/figureQueries.ts'
import {
  BarList,
  Change,
  count,
  dayName,
  NothingSent,
  PeriodChoice,
  useCountsOpens,
} from '../parts/pieces.tsx'

/** What all newsletters of a time brought together, against the time before. */
export default function Totals() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  // Starts with the 30 days that useScores asks for too, so both screens can share the cached
  // totals.
  const [days, setDays] = useState(30)
  const { query, counts, settled, before } = useTotals(days)
  const daily = useQuery(countsBy(workspaceId, 'day', days))
  // Not the settled ones: a newsletter sent this morning is listed too, and first, as the newest
  // come first. The list below shows eight at most.
  const { data: results = [] } = useCampaignResults(days)
  const countsOpens = useCountsOpens()
  const rates = sendRates(counts)
  // Used only for the change of opens and clicks. The figure itself shows the rate of everything
  // sent, so a tile may read 20% and still show +2, when settled mails reached 24% against 22%
  // before.
  const read = sendRates(settled)
  const former = sendRates(before)
  // Fewer is better for bounces and for those who left, which turns the judgement round: bounces
  // going from 1.5% to 2% change by 0.5, and as true equals isFewBetter, that isn't good. The same
  // rise in opens would be.
  const against = (key: keyof typeof rates, isFewBetter = false) => {
    const isRead = key === 'openRate' || key === 'clickRate'
    // Rounded after subtracting, since 2.3 - 2.2 leaves 0.0999… in floating point.
    const change = roundTo((isRead ? read : rates)[key] - former[key], 1)
    // With nothing sent before there is nothing to compare with. Opens and clicks also need
    // settled mails, or a rate drawn from no mail at all would look like a collapse.
    return before.sent && (settled.sent || !isRead) ? (
      <Change value={change} isGood={change > 0 !== isFewBetter} />
    ) : undefined
  }
  // NothingSent stands here twice: as what QueryView shows for an empty answer, and for rows that
  // add up to 0 sent.
  return (
    <>
      <PeriodChoice days={days} onChange={setDays} />
      <QueryView query={query} empty={<NothingSent />}>
        {() =>
          counts.sent === 0 ? (
            <NothingSent />
          ) : (
            <>
              <FigureRow>
                <Figure
                  label="Sent"
                  value={count(counts.sent)}
                  detail={`${percent(counts.delivered, counts.sent)}% delivered`}
                />
                <Figure
                  label="Opened"
                  value={countsOpens ? `${rates.openRate}%` : '—'}
                  detail={countsOpens && against('openRate')}
                />
                <Figure
                  label="Clicked"
                  value={countsOpens ? `${rates.clickRate}%` : '—'}
                  detail={countsOpens && against('clickRate')}
                />
                <Figure
                  label="Bounced"
                  value={`${rates.bounceRate}%`}
                  detail={against('bounceRate', true)}
                />
                <Figure
                  label="Left"
                  value={`${rates.unsubscribeRate}%`}
                  detail={against('unsubscribeRate', true)}
                />
              </FigureRow>
              <AdviceList advice={funnelInsights(settled, countsOpens)} />
              <ChartCard
                title="Opens and clicks, as they happened"
                kind="area"
                data={everyDay(daily.data ?? []).map((day) => ({ ...day, day: dayName(day.day) }))}
                xKey="day"
                series={[
                  { key: 'opens', label: 'Opens' },
                  { key: 'clicks', label: 'Clicks', color: 'var(--success)' },
                ]}
              />
              <BarList
                title="Campaigns"
                items={results.slice(0, 8).map(({ id, name, sent, openRate, clickRate }) => ({
                  id,
                  value: openRate,
                  label: (
                    <button
                      type="button"
                      className="hover:underline"
                      onClick={() => open(`campaign/${id}`)}
                    >
                      {name}
                    </button>
                  ),
                  text: `${count(sent)} sent · ${openRate}% opened · ${clickRate}% clicked`,
                }))}
              />
            </>
          )
        }
      </QueryView>
    </>
  )
}
