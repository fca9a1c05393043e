/*
 * Shows how a workspace's mail did over the last 30 days and leads on to the next tasks. The
 * queries run side by side, and their raw counts are summed and turned into rates on each render,
 * so no derived number is kept in state. Two sets of campaign counts are in play: the full one
 * feeds the large rates, the settled one feeds comparisons, health and ranking. The top row waits
 * for the full set, while the other blocks fill in as their own data arrives.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, CalendarDays, Mail, Trophy, Upload, Users } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { sendRates, sumCounts } from '#lib/marketing/rates.ts'
import { countsBy } from '../figures/parts/figureQueries.ts'
import { MailStateNotice } from '../parts/MailStateNotice.tsx'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { listDaysOf, readerCountsOf } from '../records/audiences.ts'
import { campaigns, figuresOf, useMailState } from '../records/campaigns.ts'
import { earnedBy, revenueOf } from '../records/revenue.ts'
import { ChiefFigure } from './ChiefFigure.tsx'
import { emailHealth } from './emailHealth.ts'
import { leaderboard } from './leaderboard.ts'

/**
 * A read needs a workspace, so enabled holds it back until there is one. The fallbacks only let
 * the key and the filter be built before that.
 */
const feedOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-activity-feed', workspaceId ?? null],
    tables: ['heraldo_activity_feed'],
    enabled: Boolean(workspaceId),
    // Takes the newest twelve events. Events with the same created_at are ordered by id as well,
    // otherwise the limit could cut between them differently from one read to the next. A null
    // result becomes an empty list, so the view can map over it.
    read: async () =>
      dataOf(
        await supabase
          .from('heraldo_activity_feed')
          .select()
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(12),
      ) ?? [],
  })

/**
 * Each place is a path handed to open, and also the React key of its button, so no two entries may
 * share one.
 */
const starts = [
  { place: 'audiences/readers', label: 'Bring in readers', icon: Upload },
  { place: 'campaigns', label: 'Write a campaign', icon: Mail },
  { place: 'audiences/segments', label: 'Build a segment', icon: Users },
  { place: 'calendar', label: 'Plan ahead', icon: CalendarDays },
]

/** The last 30 days at a glance, and the ways to what comes next. */
export default function Dashboard() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  // The full set for the span. The large rates are computed from it, and the top row is drawn only
  // once it has loaded.
  const figures = useQuery(figuresOf(workspaceId, 30))
  // The same span, but the set to judge by. A campaign that has just gone out has hardly been
  // opened yet and would drag down the comparison, the health score and the ranking.
  const settled = useQuery(figuresOf(workspaceId, 30, true))
  // Counts of the preceding 30 days, the other side of every comparison in percentage points.
  const before = useQuery(countsBy(workspaceId, 'campaign', 30, 'before'))
  // One row of counts per day, from which the small curves beside the rates are drawn.
  const daily = useQuery(countsBy(workspaceId, 'day', 30, 'settled'))
  const days = useQuery(listDaysOf(workspaceId, 30))
  const readers = useQuery(readerCountsOf(workspaceId))
  const feed = useQuery(feedOf(workspaceId))
  const { rows } = campaigns.useList(workspaceId)
  const { data: mail } = useMailState()
  // Watches the feed's table for this workspace, so that new events show up while the page stays
  // open.
  useLiveRows(['heraldo_activity_feed'], 'workspace_id', workspaceId)

  const { data: revenue = [] } = useQuery(revenueOf(workspaceId, 30))
  // Rows that belong to no campaign drop out of the id list: a missing campaign_id becomes an
  // empty array, which flatMap flattens to nothing. Rows with the ids a, null and b give a and b.
  const earned = earnedBy(
    revenue,
    revenue.flatMap(({ campaign_id }) => campaign_id ?? []),
  )
  // Counts are added up first and divided afterwards, so every campaign weighs as much as the mail
  // it sent. If percentages were averaged instead, a campaign of 10 mails would count as much as
  // one of 990.
  const counts = sumCounts(figures.data ?? [])
  const rates = sendRates(counts)
  // Before anybody had time to read something, there is no advice to give.
  const judged = sumCounts(settled.data ?? [])
  // Asks for more than emailHealth does. That function would still score a workspace with readers
  // but no mail, whereas here the section stays away until something settled was sent and the
  // reader counts are in.
  const health =
    judged.sent && readers.data ? emailHealth({ counts: judged, ...readers.data }) : undefined
  // Ranks by the settled counts, so a campaign without deliveries among them is left out. No limit
  // is passed, which leaves the default of five.
  const leaders = leaderboard(rows, settled.data ?? [])
  const list = days.data ?? []
  // Relies on the list running from the oldest day to the newest. 200 subscribers on the first day
  // and 230 on the last give (230 - 200) / 200, a rise of 15%. An empty list or a zero at either
  // end drops the comparison, as growth from zero has no percentage.
  const [first, last] = [list[0]?.total_subscribers, list.at(-1)?.total_subscribers]
  const earlier = sumCounts(before.data ?? [])
  // Sets the settled rate against the one of the 30 days before, as a difference in points: 24%
  // after 21.5% is 2.5. Both spans must have sent something, otherwise the result is undefined and
  // ChiefFigure shows its plain detail. isFewBetter turns the verdict round, so that fewer
  // unsubscribes count as good.
  const against = (key: keyof typeof rates, isFewBetter = false) =>
    judged.sent && earlier.sent
      ? {
          now: sendRates(judged)[key],
          earlier: sendRates(earlier)[key],
          unit: 'pp' as const,
          isFewBetter,
        }
      : undefined
  // Days without mail are skipped, because a rate of zero there would look like a collapse. The
  // points are therefore days with mail, not evenly spaced dates. Until the daily counts arrive
  // the course is empty and no curve is drawn.
  const courseOf = (key: keyof typeof rates) =>
    (daily.data ?? []).filter(({ sent }) => sent > 0).map((day) => sendRates(day)[key])
  // Taken from the present status of the campaigns, independent of the 30 days the other figures
  // cover.
  const running = rows.filter(({ status }) => status === 'sending' || status === 'scheduled').length
  // Only an explicit false means that opens aren't counted; while the mail state is still loading
  // they are taken as counted. When it is false, both rates turn into a dash without comparison or
  // curve, and the list of best opened campaigns disappears.
  const countsOpens = mail?.countsOpens !== false

  return (
    <Page>
      <MailStateNotice />
      <QueryView query={figures} failure="The figures could not be loaded.">
        {() => (
          <FigureRow>
            <ChiefFigure
              label="Subscribers"
              value={writeFigure(readers.data?.active) ?? '—'}
              detail="Total active"
              before={first && last ? { now: last, earlier: first, unit: '%' } : undefined}
              course={list.map((day) => day.total_subscribers)}
            />
            <Figure label="Active Campaigns" value={running} detail="Running or scheduled" />
            <ChiefFigure
              label="Open Rate"
              value={counts.delivered && countsOpens ? `${rates.openRate}%` : '—'}
              detail={countsOpens ? '30-day average' : 'Not counted on this server'}
              before={countsOpens ? against('openRate') : undefined}
              course={countsOpens ? courseOf('openRate') : undefined}
            />
            <ChiefFigure
              label="Click Rate"
              value={counts.delivered && countsOpens ? `${rates.clickRate}%` : '—'}
              detail={countsOpens ? '30-day average' : 'Not counted on this server'}
              before={countsOpens ? against('clickRate') : undefined}
              course={countsOpens ? courseOf('clickRate') : undefined}
            />
            <ChiefFigure
              label="Unsub Rate"
              value={counts.sent ? `${rates.unsubscribeRate}%` : '—'}
              detail="30-day average"
              before={against('unsubscribeRate', true)}
              course={courseOf('unsubscribeRate')}
            />
            <Figure
              label="Revenue"
              value={earned.text || '—'}
              detail={earned.text ? 'Attributed, 30 days' : 'No purchases reported'}
            />
          </FigureRow>
        )}
      </QueryView>
      <div className="grid grid-cols-1 gap-2 @lg/view:grid-cols-2 @2xl/view:grid-cols-4">
        {starts.map(({ place, label, icon: Icon }) => (
          <Button key={place} variant="outline" className="h-11" onClick={() => open(place)}>
            <Icon aria-hidden /> {label}
          </Button>
        ))}
      </div>
      <div className="grid grid-cols-1 items-start gap-5 @2xl/view:grid-cols-5">
        <div className="flex flex-col gap-5 @2xl/view:col-span-3">
          <Section title="Live Activity">
            <QueryView
              query={feed}
              empty={
                <EmptyHint
                  icon={Activity}
                  title="Nothing has happened yet"
                  hint="Opens, clicks and replies appear here as they come in."
                />
              }
            >
              {(events) => (
                <Card className="divide-y p-0">
                  {events.map(({ id, campaign_name, subscriber_email, detail, created_at }) => (
                    <div key={id} className="flex items-center gap-3 px-4 py-2">
                      <div className="min-w-0 flex-1">
                        <p className="truncate font-medium">{campaign_name}</p>
                        <p className="truncate text-muted-foreground text-xs">
                          {[subscriber_email, detail].filter(Boolean).join(' · ')}
                        </p>
                      </div>
                      <span className="shrink-0 text-muted-foreground text-xs">
                        {relativeTime(created_at)}
                      </span>
                    </div>
                  ))}
                </Card>
              )}
            </QueryView>
          </Section>
        </div>
        <div className="flex flex-col gap-5 @2xl/view:col-span-2">
          {health && (
            <Section title="Email health">
              <Card className="flex flex-col gap-3">
                <div className="flex items-center gap-4">
                  <Ring
                    label={`Email health: ${health.overall} of 100`}
                    fraction={health.overall / 100}
                    size={72}
                    strokeWidth={5}
                  >
                    <span className="text-lg">{health.grade}</span>
                  </Ring>
                  <ul className="min-w-0 flex-1 list-disc pl-4 text-muted-foreground text-xs">
                    {health.recommendations.map((advice) => (
                      <li key={advice}>{advice}</li>
                    ))}
                  </ul>
                </div>
                {health.factors.map(({ label, score, detail, tone }) => (
                  <div key={label} title={detail}>
                    <p className="mb-1 flex justify-between text-xs">
                      <span>{label}</span>
                      <span className="text-muted-foreground tabular-nums">{detail}</span>
                    </p>
                    <Bar fraction={score / 100} color={`var(--${tone})`} />
                  </div>
                ))}
              </Card>
            </Section>
          )}
          {leaders.length > 0 && countsOpens && (
            <Section title="Best opened">
              <Card className="divide-y p-0">
                {leaders.map(({ id, name, openRate, clickRate }, place) => (
                  <button
                    key={id}
                    type="button"
                    className="flex w-full items-center gap-3 px-4 py-2 text-left hover:bg-muted"
                    onClick={() => open(`campaign/${id}`)}
                  >
                    <Trophy
                      aria-label={`Place ${place + 1}`}
                      className={place ? 'size-4 text-muted-foreground' : 'size-4 text-warning'}
                    />
                    <span className="min-w-0 flex-1 truncate">{name}</span>
                    <span className="text-muted-foreground text-xs tabular-nums">
                      {openRate}% opened · {clickRate}% clicked
                    </span>
                  </button>
                ))}
              </Card>
            </Section>
          )}
        </div>
      </div>
    </Page>
  )
}
