/*
 * Sums the settled results of each channel and draws one card for it, with four figures, a badge
 * and a bar for the share that was delivered. The sums come from useSettledResults, the number of
 * campaigns from the plain list, and the two follow different rules: mails of automations count as
 * sent but not as campaigns. A card can therefore show 0 campaigns and still have figures.
 */
import { useQuery } from '@tanstack/react-query'
import { Bell, Mail, MessageSquare, Share2 } from 'lucide-react'
import { Badge, type Tone } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { percent, sumCounts } from '#lib/marketing/rates.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { campaignsOf, useSettledResults } from '../parts/figureQueries.ts'
import { count } from '../parts/pieces.tsx'

/**
 * The key is compared with the channel of campaigns and results, so one with a channel that isn't
 * listed here appears in no card.
 */
const channels = [
  { key: 'email', label: 'Email', icon: Mail },
  { key: 'sms', label: 'SMS', icon: MessageSquare },
  { key: 'push', label: 'Push', icon: Bell },
  { key: 'social', label: 'Social', icon: Share2 },
]

/**
 * Tested from the top down, each bound belonging to the better grade: 95 is Excellent, 94.9 and 85
 * are Good, 70 is Fair, 69.9 is Poor.
 */
const qualityOf = (rate: number): { label: string; tone: Tone } =>
  rate >= 95
    ? { label: 'Excellent', tone: 'success' }
    : rate >= 85
      ? { label: 'Good', tone: 'primary' }
      : rate >= 70
        ? { label: 'Fair', tone: 'warning' }
        : { label: 'Poor', tone: 'destructive' }

/** The ways to reach readers, side by side. */
export default function Channels() {
  const { workspaceId } = useMarketing()
  // useSettledResults reads the same query inside, so both share one cached list; the empty
  // default covers the time before it arrives.
  const { data: rows = [] } = useQuery(campaignsOf(workspaceId))
  const query = useSettledResults()
  return (
    <QueryView query={query}>
      {(results) => (
        <ul className="grid grid-cols-1 gap-4 @xl/view:grid-cols-2">
          {channels.map(({ key, label, icon: Icon }) => {
            // A channel without results sums up to 0 sent, and its card then says so instead of
            // showing figures, badge and bar.
            const counts = sumCounts(results.filter(({ channel }) => channel === key))
            // As the list of campaigns has them: without the mails of automations.
            const written = rows.filter((row) => row.channel === key && !row.is_automatic).length
            const delivery = percent(counts.delivered, counts.sent)
            // With 180 of 200 delivered the rate is 90, so the badge reads Good, and the bar is
            // filled to 0.9 in var(--primary). The tone must therefore also be the name of a
            // colour variable.
            const quality = qualityOf(delivery)
            // Opened and clicked are shares of what was delivered, not of what was sent: 45 opened
            // of 180 delivered make 25%, even if 200 were sent. The names are drawn as labels, in
            // this order.
            const facts = {
              Sent: count(counts.sent),
              Delivered: count(counts.delivered),
              Opened: counts.sent ? `${percent(counts.opened, counts.delivered)}%` : '—',
              Clicked: counts.sent ? `${percent(counts.clicked, counts.delivered)}%` : '—',
            }
            return (
              <li key={key}>
                <Card>
                  <p className="flex items-center gap-2">
                    <Icon aria-hidden className="size-4 text-primary" />
                    <span className="font-medium">{label}</span>
                    <span className="text-muted-foreground text-xs">
                      {counted(written, 'campaign')}
                    </span>
                    {counts.sent > 0 && (
                      <span className="ml-auto">
                        <Badge tone={quality.tone}>{quality.label}</Badge>
                      </span>
                    )}
                  </p>
                  {counts.sent === 0 ? (
                    <p className="mt-3 text-muted-foreground">Nothing was sent this way yet.</p>
                  ) : (
                    <>
                      <dl className="my-3 grid grid-cols-4 gap-2">
                        {Object.entries(facts).map(([name, value]) => (
                          <div key={name}>
                            <dt className="text-muted-foreground text-xs">{name}</dt>
                            <dd className="font-semibold tabular-nums">{value}</dd>
                          </div>
                        ))}
                      </dl>
                      <p className="mb-1 flex justify-between text-muted-foreground text-xs">
                        Delivery Rate <span>{delivery}%</span>
                      </p>
                      <Bar fraction={delivery / 100} color={`var(--${quality.tone})`} />
                    </>
                  )}
                </Card>
              </li>
            )
          })}
        </ul>
      )}
    </QueryView>
  )
}
