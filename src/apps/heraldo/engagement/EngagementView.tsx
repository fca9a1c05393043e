/*
 * Shows three independent readings of all mails: a bar chart by day, a ranking of links and a
 * heatmap by hour. Each has its own query and its own QueryView, so one can fail or be empty while
 * the others still show. The two count queries come from the same helper and differ in their
 * grouping and number of days. The heatmap is also held back when there are rows but too few opens
 * in them.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, Clock, MousePointerClick } from 'lucide-react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Chart } from '#core/ui/ChartCard.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { OpensHeatmap } from '../campaigns/OpensHeatmap.tsx'
import { countsBy } from '../figures/parts/figureQueries.ts'
import { dayName } from '../figures/parts/pieces.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { openMatrix, topLinks } from './engagement.ts'

/** How all mails together are read: by day, by hour, by link. */
export default function EngagementView() {
  // May still be undefined on the first render; topLinks then stays disabled until there is an id.
  const { workspaceId } = useMarketing()
  const mix = useQuery(countsBy(workspaceId, 'day', 7))
  // The pct of a link is its share of the first link's clicks, not of all clicks. If the first has
  // 50 and another 40, the other gets 80 and its bar is drawn at 0.8.
  const links = useQuery(topLinks(workspaceId))
  // openMatrix runs twice on these rows: isEmpty asks whether it is null, which it is below ten
  // opens in total, and the child draws the result. The fallback to an empty array there only
  // satisfies the type. Weekdays are shifted by (weekday + 6) % 7, so 1 lands in row 0 and 0 in
  // row 6.
  const matrix = useQuery(countsBy(workspaceId, 'hour', 30))
  return (
    <Page>
      <div className="grid grid-cols-1 items-start gap-5 @2xl/view:grid-cols-2">
        <Section title="The last seven days">
          <QueryView
            query={mix}
            failure="The last days could not be loaded."
            empty={
              <EmptyHint
                icon={Activity}
                title="A quiet week"
                hint="What is sent, opened and clicked on each day appears here."
              />
            }
          >
            {(days) => (
              <Card className="flex h-72 flex-col">
                <Chart
                  title="The last seven days"
                  kind="bar"
                  data={days.map((each) => ({ ...each, day: dayName(each.day) }))}
                  xKey="day"
                  series={[
                    { key: 'sent', label: 'Sent' },
                    { key: 'opens', label: 'Opened' },
                    { key: 'clicks', label: 'Clicked' },
                  ]}
                />
              </Card>
            )}
          </QueryView>
        </Section>
        <Section title="Links pressed most">
          <QueryView
            query={links}
            failure="The links could not be loaded."
            empty={
              <EmptyHint
                icon={MousePointerClick}
                title="No clicks yet"
                hint="Links of all your mails compete here."
              />
            }
          >
            {(rows) => (
              <Card className="divide-y p-0">
                {rows.map(({ url, clicks, pct }) => (
                  <div key={url} className="flex items-center gap-4 px-4 py-2">
                    <span title={url} className="min-w-0 flex-1 truncate">
                      {url.replace(/^https?:\/\//, '')}
                    </span>
                    <span className="w-24">
                      <Bar fraction={pct / 100} />
                    </span>
                    <span className="w-14 text-right tabular-nums">{writeFigure(clicks)}</span>
                  </div>
                ))}
              </Card>
            )}
          </QueryView>
        </Section>
      </div>
      <QueryView
        query={matrix}
        isEmpty={(hours) => openMatrix(hours) === null}
        failure="The hours could not be loaded."
        empty={
          <EmptyHint
            icon={Clock}
            title="Too few opens yet"
            hint="After ten opens within a month, you see here at which hours people read."
          />
        }
      >
        {(hours) => (
          <div>
            <OpensHeatmap matrix={openMatrix(hours) ?? []} />
            <p className="mt-2 text-muted-foreground text-xs">
              All mails of the last thirty days, by your clock.
            </p>
          </div>
        )}
      </QueryView>
    </Page>
  )
}
