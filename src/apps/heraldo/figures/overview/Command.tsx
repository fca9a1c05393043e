/*
 * Shows three gauges for the last 30 days' mail, the list and the reputation, and below them the
 * alerts that call for action. The alerts are gathered anew on each render from four sources: the
 * domains, the count of undelivered mails, the judgement of the list and the rules of
 * deliverability. QueryView waits only for the totals, so an alert from another source joins the
 * list when its own data arrives. Each alert names the place that its button opens.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Gauge } from '#core/ui/Gauge.tsx'
import { Notice, type Tone } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { domains } from '../../domains/domains.ts'
import { MailStateNotice } from '../../parts/MailStateNotice.tsx'
import { useMarketing } from '../../parts/useMarketing.ts'
import { deliverability, deliverabilityRecommendations } from '../delivery/deliveryRules.ts'
import { useScores } from './useScores.ts'

/**
 * Counts the mails whose sending error is still pending or failed; errors with another status are
 * left out. The query waits until the workspace is known.
 */
const undeliveredOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-send-errors', workspaceId ?? null, 'open'],
    tables: ['heraldo_send_errors'],
    enabled: Boolean(workspaceId),
    read: async () => {
      // A head request with an exact count brings the number alone, without loading the rows.
      const open = supabase.from('heraldo_send_errors').select('id', { count: 'exact', head: true })
      const { count, error } = await open
        .eq('workspace_id', workspaceId ?? '')
        .in('status', ['pending', 'failed'])
      // Only the error is of interest here, as a head request has no rows to hand over.
      dataOf({ data: null, error })
      return count ?? 0
    },
  })

/** How the workspace's mail stands, and what needs somebody's hand. */
export default function Command() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  // Until their data is there, mail is undefined and list is null, and the gauges are handed these
  // as they are.
  const { query, counts, before, mail, list, judged, reputation } = useScores()
  const undelivered = useQuery(undeliveredOf(workspaceId))
  const { rows } = domains.useList(workspaceId)

  // The order here is the order on the screen: domains, undelivered mails, list, deliverability.
  // One domain can give up to three alerts: on 2 blocklists, with its warm-up paused and DKIM
  // failing, it gives one destructive and two warnings. A blacklist_count of 0 or null gives none.
  // The list is reported below 50, so 49 is and 50 isn't, and a score of 0 still counts because
  // the test is against undefined. Deliverability compares these 30 days with the 30 before, and
  // only its warnings are kept.
  const alerts: { tone: Tone; text: string; place: string }[] = [
    ...rows.flatMap(
      ({ domain, blacklist_count, warmup_status, spf_status, dkim_status, dmarc_status }) => [
        ...(blacklist_count
          ? [
              {
                tone: 'destructive' as const,
                text: `${domain} is on ${counted(blacklist_count, 'blocklist')}.`,
                place: 'settings/domains',
              },
            ]
          : []),
        ...(warmup_status === 'paused'
          ? [
              {
                tone: 'warning' as const,
                text: `The warm-up of ${domain} is paused, and its campaigns wait.`,
                place: 'settings/domains',
              },
            ]
          : []),
        ...([spf_status, dkim_status, dmarc_status].includes('fail')
          ? [
              {
                tone: 'warning' as const,
                text: `Receivers can’t tell that ${domain} is yours.`,
                place: 'settings/domains',
              },
            ]
          : []),
      ],
    ),
    ...(undelivered.data
      ? [
          {
            tone: 'warning' as const,
            text: `${counted(undelivered.data, 'mail')} could not be delivered and can be sent again.`,
            place: 'campaigns/errors',
          },
        ]
      : []),
    ...(judged?.score !== undefined && judged.score < 50
      ? [
          {
            tone: 'warning' as const,
            text: `${judged.inactiveRate}% of your readers hardly read, and ${judged.bounceRate}% of the addresses don’t work. Look at who should go.`,
            place: 'audience-intel/health',
          },
        ]
      : []),
    ...deliverabilityRecommendations(deliverability(counts, before))
      .filter(({ kind }) => kind === 'warning')
      .map(({ text }) => ({ tone: 'warning' as const, text, place: 'deliverability/delivery' })),
  ]
  // The text of an alert is also its key, so two alerts must never read the same; the domain's
  // name keeps those of several domains apart.
  return (
    <>
      <MailStateNotice />
      <QueryView query={query} failure="The figures could not be loaded.">
        {() => (
          <>
            <Card className="flex flex-wrap justify-around gap-6">
              <Gauge label="Mail health" score={mail?.overall} />
              <Gauge label="List health" score={list} />
              <Gauge label="Reputation" score={reputation} />
            </Card>
            <Section title="What needs a hand">
              {alerts.length === 0 && (
                <EmptyHint
                  icon={CircleCheck}
                  title="Nothing at the moment"
                  hint="Trouble with your domains, your list and your mail shows up here."
                />
              )}
              {alerts.map(({ tone, text, place }) => (
                <Notice
                  key={text}
                  tone={tone}
                  actions={
                    <Button variant="ghost" size="sm" onClick={() => open(place)}>
                      Look
                    </Button>
                  }
                >
                  {text}
                </Notice>
              ))}
            </Section>
          </>
        )}
      </QueryView>
    </>
  )
}
