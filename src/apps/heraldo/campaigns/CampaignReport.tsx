/*
 * Gathers the figures, hourly counts, links, send job and revenue of one campaign through separate
 * queries and lays them out as a report, so each part fills in as its own data arrives. The send
 * job decides which commands the toolbar offers and what the progress card says. While that job is
 * active, a timer keeps refreshing its table. The engagement rows are read once here and shared by
 * the daily chart, the heatmap and the click map.
 */
import { useQuery } from '@tanstack/react-query'
import { Copy, MousePointerClick, Pause, Play, Send, Square } from 'lucide-react'
import { useEffect, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Funnel } from '#core/ui/Funnel.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Page, Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { noSends, sendRates, settledUntil } from '#lib/marketing/rates.ts'
import { funnelStages } from '../figures/campaigns/campaignRules.ts'
import { CampaignTests } from '../figures/campaigns/Tests.tsx'
import { linksOf } from '../figures/parts/figureQueries.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  type Campaign,
  type CampaignAction,
  changeCampaign,
  checkOf,
  figuresOf,
  type SendJob,
  useMailState,
  useSendJob,
} from '../records/campaigns.ts'
import { earnedBy, revenueOf } from '../records/revenue.ts'
import { useZone } from '../settings/zone.ts'
import { CampaignSide } from './CampaignSide.tsx'
import { ClickMap } from './ClickMap.tsx'
import { duplicateCampaign } from './campaignFile.ts'
import { dailyEngagement, opensMatrix } from './engagement.ts'
import { OpensHeatmap } from './OpensHeatmap.tsx'
import { SendDialog } from './SendDialog.tsx'

/**
 * The campaign id is part of the key, so the rows of two campaigns are kept apart.
 */
const countsOf = (id: string) =>
  tableQuery({
    key: ['heraldo-engagement', id],
    tables: ['heraldo_counts', 'heraldo_send_jobs'],
    // Rows are fetched in ranges until all are read. The order by time is needed for that: without
    // a fixed order, neighbouring ranges could repeat some rows and skip others.
    read: () =>
      readAll((from, to) =>
        supabase
          .from('heraldo_counts')
          .select('at, opens, clicks, opens_ahead')
          .eq('campaign_id', id)
          .order('at')
          .range(from, to),
      ),
  })

/** What became of a campaign: on its way while it is being sent, then who read it and what they pressed. */
export function CampaignReport({ campaign }: { campaign: Campaign }) {
  const { id, workspace_id } = campaign
  const { canEdit } = useMarketing()
  const zone = useZone()
  const figures = useQuery(figuresOf(workspace_id))
  const counts = useQuery(countsOf(id))
  const links = useQuery(linksOf(id))
  const { data: job } = useSendJob(id)
  const { data: mail } = useMailState()
  const { data: revenue } = useQuery(revenueOf(workspace_id))
  // Revenue is loaded for the whole workspace and narrowed to this campaign by a list of one id.
  // While it loads, or when it is empty, the converted count stays undefined: the funnel heading
  // then ends in "clicked" and the conversion rate is left out. A count of zero is different and
  // still shows a rate of 0.
  const earned = earnedBy(revenue, [id])
  // A shop that reports no purchases says nothing of this campaign's.
  const converted = revenue?.length ? earned.purchases : undefined
  // Nobody is lost who has had no time to read.
  const isEarly = (campaign.sent_at ?? '9') > settledUntil()
  // The figures cover the whole workspace, so this campaign's row is picked out. Until they load,
  // or if there is no such row, noSends stands in, and the code below can read each count without
  // checking.
  const own = figures.data?.find(({ campaign_id }) => campaign_id === id) ?? noSends
  const rates = sendRates(own)
  // Only an explicit false hides opens and clicks. While the mail state is still loading it is
  // undefined, which passes as counted, so the figures don't flash "Not counted" first.
  const countsOpens = mail?.countsOpens !== false
  const isCancelled = canEdit && campaign.status === 'cancelled'
  // The result serves only the command that sends to the remaining readers, which also requires
  // isCancelled.
  const { data: rest } = useQuery(checkOf(campaign, isCancelled))
  const [isSending, setSending] = useState(false)

  // Builds a command that passes its action straight to changeCampaign, so "pause" gets the id
  // campaign.pause. The id doubles as the React key in the toolbar.
  const command = (action: CampaignAction, label: string, icon: Command['icon']): Command => ({
    id: `campaign.${action}`,
    label,
    icon,
    run: () => changeCampaign(id, action),
  })
  // The plain cancel command is spread first, so the run below replaces the one that would act
  // without asking.
  const cancel: Command = {
    ...command('cancel', 'Cancel', Square),
    run: async () => {
      const agreed = await confirm({
        title: 'Stop sending for good?',
        description: 'Whoever hasn’t got it yet won’t get it. To go on later, pause it instead.',
        confirmLabel: 'Stop sending',
        cancelLabel: 'Go back',
        destructive: true,
      })
      // Declining the question leaves the job untouched; nothing has been changed before this
      // point.
      if (agreed) await changeCampaign(id, 'cancel')
    },
  }
  // The job's status picks the commands: sending offers pause and cancel, paused offers resume and
  // cancel, queued or preparing only cancel. Sending to the rest appears once the campaign is
  // cancelled and the check found at least one recipient. Duplicating is always in the list, but
  // the toolbar itself is drawn only for people who can edit.
  const commands: Command[] = [
    ...(job?.status === 'sending' ? [command('pause', 'Pause', Pause)] : []),
    ...(job?.status === 'paused' ? [command('resume', 'Resume', Play)] : []),
    ...(job && [...activeStatuses, 'paused'].includes(job.status) ? [cancel] : []),
    ...(isCancelled && rest?.recipients
      ? [
          {
            id: 'campaign.sendRest',
            label: `Send to the remaining ${counted(rest.recipients, 'reader')}…`,
            icon: Send,
            // Sends nothing yet; it opens the SendDialog at the end of the page.
            run: () => setSending(true),
          },
        ]
      : []),
    {
      id: 'campaign.duplicate',
      label: 'Duplicate',
      icon: Copy,
      run: () => duplicateCampaign(campaign),
    },
  ]

  // While isEarly holds, each funnel stage has its drop-off set to 0. A campaign without sent_at
  // counts as early, because "9" sorts after a timestamp that starts with 2. The conversion rate
  // is taken from sent, at least 1 to avoid dividing by zero: 3 purchases from 200 sent give 1.5%.
  // Link bars are measured against the first link of the list, so 10 clicks below a first link
  // with 40 fill a quarter, and the order of that list matters.
  return (
    <Page>
      {canEdit && (
        <Toolbar className="justify-end">
          {commands.map((each) => (
            <CommandButton key={each.id} command={each} />
          ))}
        </Toolbar>
      )}
      {job && <JobProgress job={job} />}
      <FigureRow>
        <Figure label="Sent" value={writeFigure(own.sent)} />
        <Figure
          label="Delivered"
          value={writeFigure(own.delivered)}
          detail={mail && !mail.knowsBounces ? 'Later ones unknown' : undefined}
        />
        <Figure
          label="Opened"
          value={countsOpens ? writeFigure(own.opened) : '—'}
          detail={countsOpens ? `${rates.openRate}%` : 'Not counted'}
        />
        <Figure
          label="Clicked"
          value={countsOpens ? writeFigure(own.clicked) : '—'}
          detail={countsOpens ? `${rates.clickRate}%` : 'Not counted'}
        />
        <Figure label="Bounced" value={writeFigure(own.bounced)} detail={`${rates.bounceRate}%`} />
        <Figure
          label="Unsubscribed"
          value={writeFigure(own.unsubscribed)}
          detail={`${rates.unsubscribeRate}%`}
        />
      </FigureRow>
      {earned.text && (
        <Notice tone="success">
          Readers who came by its links bought for {earned.text}, in{' '}
          {counted(earned.purchases, 'purchase')}.
        </Notice>
      )}
      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-5">
        <div className="flex min-w-0 flex-col gap-5 lg:col-span-3">
          <CampaignTests campaignId={id} />
          {own.delivered > 0 && countsOpens && (
            <Card>
              <h2 className="mb-3 font-medium">
                From sent to {converted === undefined ? 'clicked' : 'converted'}
              </h2>
              <Funnel
                stages={funnelStages(own, converted).map((stage) =>
                  isEarly ? { ...stage, dropoff: 0 } : stage,
                )}
              />
              {converted !== undefined && (
                <p className="mt-3 flex justify-between border-t pt-3">
                  Overall conversion rate
                  <span className="font-medium tabular-nums">
                    {writeFigure((converted / Math.max(own.sent, 1)) * 100, 2)}%
                  </span>
                </p>
              )}
            </Card>
          )}
          {counts.data?.some(({ opens }) => opens > 0) && (
            <>
              <ChartCard
                title="The first week"
                kind="bar"
                data={dailyEngagement(counts.data, zone)}
                xKey="label"
                series={[
                  { key: 'opens', label: 'Opens' },
                  { key: 'clicks', label: 'Clicks' },
                ]}
              />
              <OpensHeatmap matrix={opensMatrix(counts.data)} />
            </>
          )}
          <Section title="Links">
            <QueryView
              query={links}
              empty={
                <EmptyHint
                  icon={MousePointerClick}
                  title="No clicks yet"
                  hint="Each link of the email appears here with its readers."
                />
              }
            >
              {(list) => (
                <Card className="divide-y p-0">
                  {list.map(({ url, clicks }) => (
                    <div key={url} className="px-4 py-2">
                      <p className="flex justify-between gap-3">
                        <span className="truncate" title={url}>
                          {url}
                        </span>
                        <span className="tabular-nums">{writeFigure(clicks)}</span>
                      </p>
                      <Bar fraction={clicks / (list[0]?.clicks || 1)} />
                    </div>
                  ))}
                </Card>
              )}
            </QueryView>
          </Section>
          <ClickMap campaignId={id} counts={counts.data ?? []} />
        </div>
        <div className="min-w-0 lg:col-span-2">
          <CampaignSide campaign={campaign} />
        </div>
      </div>
      {isSending && <SendDialog campaign={campaign} onClose={() => setSending(false)} />}
    </Page>
  )
}

/**
 * Statuses in which a job moves by itself. Paused is left out, so a paused job is not polled, and
 * the cancel command has to add it by hand. CampaignReport stands above this line but reads it
 * only when rendering, after the module has been evaluated.
 */
const activeStatuses = ['queued', 'preparing', 'sending']

/**
 * Shows nothing for a completed job, a notice for a failed one, and a progress card for the rest.
 */
function JobProgress({ job }: { job: SendJob }) {
  const isActive = activeStatuses.includes(job.status)
  // Other people's changes arrive by themselves; this is for a connection that was lost meanwhile.
  useEffect(() => {
    // The effect depends on the boolean and not on the status, so going from queued to preparing
    // to sending keeps the same timer. Pausing or finishing makes it false, and the cleanup stops
    // the timer, as it does on unmount.
    if (!isActive) return
    const timer = setInterval(() => void refreshTables(['heraldo_send_jobs']), 5000)
    return () => clearInterval(timer)
  }, [isActive])
  // The early returns have to stay below the effect, since React needs the same hooks to run on
  // every render.
  if (job.status === 'completed') return null
  if (job.status === 'failed') {
    return (
      <Notice tone="destructive" title="Send failed">
        {job.error_message ?? 'Unknown error'}
      </Notice>
    )
  }
  // Queued and preparing both read "Finding its readers", and a status that matches none of the
  // checks falls through to "Cancelled". With 50 of 200 processed the bar gets 0.25. A total of 0
  // would divide by zero, so the bar gets null while the job is active and 0 otherwise.
  return (
    <Card>
      <p className="mb-2 flex justify-between">
        <span>
          {job.status === 'paused'
            ? 'Paused'
            : job.status === 'sending'
              ? 'Sending'
              : isActive
                ? 'Finding its readers'
                : 'Cancelled'}
        </span>
        <span className="text-muted-foreground tabular-nums">
          {writeFigure(job.processed)} of {writeFigure(job.total_recipients)}
        </span>
      </p>
      <Bar
        fraction={job.total_recipients ? job.processed / job.total_recipients : isActive ? null : 0}
      />
      {job.error_message && (
        <p className="mt-2 text-muted-foreground text-xs">{job.error_message}</p>
      )}
    </Card>
  )
}
