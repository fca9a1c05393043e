/*
 * Sets up to four settled campaigns side by side. A table of metrics describes how each value is
 * read and judged, and one row component draws them all from it. The order of the choice runs
 * through everything: it decides the columns, the colours and which campaign is called A or B.
 * Below the metrics, each campaign loads its own links and devices.
 */
import { useQuery } from '@tanstack/react-query'
import { Crown } from 'lucide-react'
import { useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { roundTo } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { devicesOf, linksOf, useSettledResults } from '../parts/figureQueries.ts'
import { BarList, count, NothingSettled, useCountsOpens } from '../parts/pieces.tsx'
import { countryName, normaliseDevice } from '../times/timeRules.ts'
import { CampaignChoice } from './CampaignChoice.tsx'
import { type CampaignResult, compareInsights, overSent } from './campaignRules.ts'

/**
 * A new metric needs only an entry here. isRate picks percent and points over plain counts,
 * isFewBetter turns round who leads, and isRead hides the row where opens are not counted. The
 * label is also the React key and must be unique.
 */
const metrics: {
  label: string
  of: (campaign: CampaignResult) => number
  isRate?: boolean
  isFewBetter?: boolean
  /** What readers do, which not every server can count. */
  isRead?: boolean
}[] = [
  { label: 'Sent', of: ({ sent }) => sent },
  { label: 'Delivery rate', of: (each) => overSent(each).deliveryRate, isRate: true },
  {
    label: 'Open rate, of all sent',
    of: (each) => overSent(each).openRate,
    isRate: true,
    isRead: true,
  },
  {
    label: 'Click rate, of all sent',
    of: (each) => overSent(each).clickRate,
    isRate: true,
    isRead: true,
  },
  {
    label: 'Click-to-open',
    // Unlike the open and click rates above, this one is taken as it stands and not worked out
    // anew over all sent.
    of: ({ clickToOpenRate }) => clickToOpenRate,
    isRate: true,
    isRead: true,
  },
  { label: 'Bounce rate', of: ({ bounceRate }) => bounceRate, isRate: true, isFewBetter: true },
  {
    label: 'Unsubscribe rate',
    of: ({ unsubscribeRate }) => unsubscribeRate,
    isRate: true,
    isFewBetter: true,
  },
]

/** Campaigns side by side, metric by metric. */
export default function Compare() {
  const query = useSettledResults()
  const countsOpens = useCountsOpens()
  // Undefined means that nobody has chosen yet, which differs from an empty choice: only the
  // former falls back to the first two results.
  const [picked, setPicked] = useState<string[]>()
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        const ids = picked ?? results.slice(0, 2).map(({ id }) => id)
        // Follows the order of the ids, not that of the results, and drops an id that has no
        // result. The check for two campaigns therefore counts those found, not those picked.
        const campaigns = ids.flatMap((id) => results.find((result) => result.id === id) ?? [])
        return (
          <>
            <CampaignChoice results={results} chosen={ids} onChange={setPicked} />
            {campaigns.length < 2 ? (
              <p className="text-muted-foreground">Choose a second campaign to compare.</p>
            ) : (
              <>
                <Card className="divide-y p-0">
                  {metrics
                    .filter(({ isRead }) => countsOpens || !isRead)
                    .map((metric) => (
                      <MetricRow key={metric.label} campaigns={campaigns} metric={metric} />
                    ))}
                </Card>
                {countsOpens && <AdviceList advice={compareInsights(campaigns)} />}
                <div className="grid grid-cols-1 gap-4 @xl/view:grid-cols-2">
                  {campaigns.map((campaign) => (
                    <ReadBy key={campaign.id} campaign={campaign} />
                  ))}
                </div>
              </>
            )}
          </>
        )
      }}
    </QueryView>
  )
}

function MetricRow({
  campaigns,
  metric,
}: {
  campaigns: CampaignResult[]
  metric: (typeof metrics)[number]
}) {
  const { label, of, isRate, isFewBetter } = metric
  const values = campaigns.map(of)
  // Sets the scale of the bars even where few is better, so the longest bar is the highest value
  // and not necessarily the best. The scale never goes below 1, which avoids dividing by zero and
  // keeps a rate of 0.4% from filling its bar.
  const top = Math.max(...values)
  const best = isFewBetter ? Math.min(...values) : top
  // Only the first two matter, as the lead is written just for a pair. With bounce rates of 2.5
  // and 1.1, a > b is true and so is isFewBetter; the two being equal names B, leading by 1.4pp.
  const [a = 0, b = 0] = values
  const gap = roundTo(Math.abs(a - b), 1)
  return (
    <div className="px-4 py-3">
      <p className="mb-2 flex justify-between gap-3">
        <span className="font-medium">{label}</span>
        {campaigns.length === 2 && (
          <span className="text-muted-foreground text-xs">
            {gap === 0
              ? 'Equal'
              : `Campaign ${a > b !== Boolean(isFewBetter) ? 'A' : 'B'} leads by ${isRate ? `${writeFigure(gap, 1)}pp` : count(gap)}`}
          </span>
        )}
      </p>
      <div
        className="grid gap-x-6 gap-y-2"
        style={{ gridTemplateColumns: `repeat(${campaigns.length}, minmax(0, 1fr))` }}
      >
        {campaigns.map(({ id, name }, place) => {
          // The crown goes to each value that equals the best, unless all are equal: 20, 20 and 15
          // give two crowns, while 20 and 20 give none.
          const value = values[place] ?? 0
          return (
            <div key={id} className="min-w-0">
              <p className="flex items-center gap-1 tabular-nums">
                {isRate ? `${value}%` : count(value)}
                {value === best && values.some((each) => each !== best) && (
                  <Crown aria-label="Best" className="size-3 text-warning" />
                )}
                <span className="ml-auto min-w-0 truncate text-muted-foreground text-xs">
                  {name}
                </span>
              </p>
              <Bar fraction={value / Math.max(top, 1)} color={chartColor(place)} />
            </div>
          )
        })}
      </div>
    </div>
  )
}

/** What was pressed in a campaign, with what and where. */
function ReadBy({ campaign: { id, name } }: { campaign: CampaignResult }) {
  const { workspaceId } = useMarketing()
  const { data: links } = useQuery(linksOf(id))
  // Asks for this one campaign alone, so each column has its own query.
  const { data: devices } = useQuery(devicesOf(workspaceId, undefined, [id]))
  // Rows without opens go before the cut to three, so they take no place from others. The result
  // is undefined while loading and an empty string when nothing is left; the filter below drops
  // both, so no lone dash appears.
  const shares = (kind: string, nameOf: (name: string) => string) =>
    devices
      ?.filter((each) => each.kind === kind && each.opens > 0)
      .slice(0, 3)
      .map((each) => `${nameOf(each.name)} ${count(each.opens)}`)
      .join(' · ')
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <BarList
        title={`Links of “${name}”`}
        items={(links ?? [])
          .slice(0, 5)
          .map(({ url, clicks }) => ({ id: url, label: url, value: clicks }))}
      />
      <p className="text-muted-foreground text-xs">
        {[shares('device', normaliseDevice), shares('country', countryName)]
          .filter(Boolean)
          .join(' — ')}
      </p>
    </div>
  )
}
