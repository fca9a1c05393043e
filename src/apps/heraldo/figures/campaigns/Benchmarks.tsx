/*
 * Ranks the settled campaigns and sets one of them beside the workspace's average and an
 * industry's usual rates. The ranking is computed from the query's results on each render, while
 * the state holds just the chosen industry and campaign. Pressing a row of the table changes the
 * campaign in the ring and the radar; the select changes the industry in the radar, the paired
 * bars and the line of text. All of them use the same four rate keys.
 */
import { useState } from 'react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { scoreColor } from '#core/ui/Gauge.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Radar } from '#core/ui/Radar.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { Select } from '#core/ui/Select.tsx'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useSettledResults } from '../parts/figureQueries.ts'
import {
  Change,
  figureColumn,
  NothingSettled,
  nameColumn,
  useCountsOpens,
} from '../parts/pieces.tsx'
import {
  type Benchmark,
  benchmarkCampaigns,
  benchmarkInsights,
  industryBenchmarks,
} from './campaignRules.ts'

/**
 * Taken from what benchmarkCampaigns returns, so the columns are checked against it without a
 * second declaration to keep in step.
 */
type Ranked = ReturnType<typeof benchmarkCampaigns>['campaigns'][number]

/**
 * C and D share a tone, so only the letter tells them apart. A letter that is not listed gives
 * undefined and leaves the badge without a tone.
 */
const grades: Record<string, Tone> = {
  A: 'success',
  B: 'primary',
  C: 'warning',
  D: 'warning',
  F: 'destructive',
}
/**
 * Builds the column of one rate. The key has to exist both on the campaign and in its ahead
 * record, since the cell reads the two side by side.
 */
const rate = (key: keyof Benchmark, header: string, width = 100): Column<Ranked> => ({
  id: key,
  header,
  width,
  align: 'right',
  // Sorts by the rate itself, not by the change shown next to it.
  sort: (campaign) => campaign[key],
  cell: (campaign) => (
    <>
      {campaign[key]}% <Change value={campaign.ahead[key]} unit="" />
    </>
  ),
})
const columns: Column<Ranked>[] = [
  nameColumn('Campaign'),
  {
    id: 'grade',
    header: 'Grade',
    width: 80,
    // Sorts by the number behind the letter, so campaigns of the same grade still have an order
    // among themselves.
    sort: ({ percentile }) => percentile,
    cell: ({ grade }) => <Badge tone={grades[grade]}>{grade}</Badge>,
  },
  rate('openRate', 'Opened', 130),
  rate('clickRate', 'Clicked', 130),
  rate('clickToOpenRate', 'CTR', 130),
  rate('bounceRate', 'Bounced', 130),
  figureColumn('sent', 'Sent', 80),
  figureColumn('percentile', 'Percentile', 100, (percentile) => `${percentile}th`),
]

/** What the workspace's own averages are held against, and where each scale ends. */
const bars = [
  { key: 'openRate', label: 'Opened', most: 50 },
  { key: 'clickRate', label: 'Clicked', most: 15 },
  { key: 'clickToOpenRate', label: 'CTR', most: 30 },
  { key: 'bounceRate', label: 'Bounced', most: 5 },
] as const

/**
 * Stands in the same order as the values of shapeOf, which carry no names of their own. Adding or
 * moving an axis means doing the same there, and the ends match those in bars.
 */
const axes = [
  { label: 'Open Rate', most: 50 },
  { label: 'Click Rate', most: 15 },
  { label: 'CTR', most: 30 },
  { label: 'Low Bounce', most: 5 },
]
/**
 * Bounces are turned round so that further out is better on every axis: 2% becomes 3, and 5% or
 * more becomes 0. The 5 has to stay equal to the end of the "Low Bounce" axis.
 */
const shapeOf = (rates: Benchmark) => [
  rates.openRate,
  rates.clickRate,
  rates.clickToOpenRate,
  Math.max(0, 5 - rates.bounceRate),
]

/** Each campaign against the workspace's own average, and both against an industry. */
export default function Benchmarks() {
  const query = useSettledResults()
  const countsOpens = useCountsOpens()
  const [industry, setIndustry] = useState('All Industries')
  // Keeps the id rather than the campaign, so after a reload the fresh numbers of the same
  // campaign are shown.
  const [chosen, setChosen] = useState<string>()
  // The label doubles as the value of the select, so labels must be unique. One that is not found
  // falls back to the first industry.
  const usual = industryBenchmarks.find(({ label }) => label === industry) ?? industryBenchmarks[0]!
  return (
    <QueryView query={query} empty={<NothingSettled />}>
      {(results) => {
        const ranked = benchmarkCampaigns(results)
        // Until a row is pressed, or when the chosen id is no longer among the results, the first
        // ranked campaign is shown. This relies on there being at least one, so the child must not
        // be drawn for an empty list.
        const campaign = ranked.campaigns.find(({ id }) => id === chosen) ?? ranked.campaigns[0]!
        return (
          <>
            <Toolbar>
              <Select
                aria-label="Industry"
                className="w-48"
                value={industry}
                onValueChange={setIndustry}
                options={industryBenchmarks.map(({ label }) => ({ value: label, label }))}
              />
              <p className="text-muted-foreground">
                Usual there: {usual.openRate}% opened, {usual.clickRate}% clicked,{' '}
                {usual.bounceRate}% bounced
              </p>
            </Toolbar>
            {countsOpens && <AdviceList advice={benchmarkInsights(ranked)} />}
            <div className="grid grid-cols-1 items-start gap-4 @6xl/view:grid-cols-[20rem_1fr]">
              <Card className="flex flex-col gap-4">
                <div className="flex items-center gap-3">
                  <Ring
                    label={`Percentile of ${campaign.name}: ${campaign.percentile}`}
                    fraction={campaign.percentile / 100}
                    color={scoreColor(campaign.percentile)}
                    size={64}
                    strokeWidth={4}
                  >
                    <span className="text-sm">{campaign.percentile}</span>
                  </Ring>
                  <p className="min-w-0">
                    <span className="block truncate font-medium">{campaign.name}</span>
                    <span className="text-muted-foreground text-xs">
                      Its place by opens among your own campaigns
                    </span>
                  </p>
                </div>
                <Radar
                  label="The chosen campaign, your average and the industry"
                  axes={axes}
                  shapes={[
                    { name: campaign.name, values: shapeOf(campaign) },
                    { name: 'Your average', values: shapeOf(ranked.average) },
                    {
                      name: industry,
                      values: shapeOf(usual),
                      color: 'var(--muted-foreground)',
                      isDashed: true,
                    },
                  ]}
                />
                <ul className="flex flex-col gap-3" aria-label={`Your averages and ${industry}`}>
                  {bars.map(({ key, label, most }) => (
                    <li key={key}>
                      <p className="mb-1 flex justify-between text-xs">
                        <span>{label}</span>
                        <span className="tabular-nums">
                          {ranked.average[key]}%{' '}
                          <span className="text-muted-foreground">vs {usual[key]}%</span>
                        </span>
                      </p>
                      <div className="flex flex-col gap-1">
                        <Bar fraction={ranked.average[key] / most} />
                        <Bar fraction={usual[key] / most} color="var(--muted-foreground)" />
                      </div>
                    </li>
                  ))}
                </ul>
              </Card>
              <DataTable
                label="Campaigns by their place"
                columns={columns}
                rows={ranked.campaigns}
                rowId={({ id }) => id}
                onOpen={({ id }) => setChosen(id)}
                empty={null}
              />
            </div>
          </>
        )
      }}
    </QueryView>
  )
}
