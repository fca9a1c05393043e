/*
 * Shows how much of a workspace's mail bounced over a chosen number of days, as totals, advice and
 * a table by receiving domain. The days state drives two reads: useTotals supplies the overall
 * counts for the figures and the rate, while bouncesOf supplies the rows for the table. The advice
 * draws on both, since it holds the first row's share of returned mail against the overall rate.
 * Whether bounces are known at all comes from a third source, the mail state.
 */
import { useQuery } from '@tanstack/react-query'
import { MailX } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { adviceOf } from '#lib/advice.ts'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { useMailState } from '../../records/campaigns.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useTotals } from '../parts/figureQueries.ts'
import { count, figureColumn, PeriodChoice, RateBadge } from '../parts/pieces.tsx'

const readBounces = (workspaceId: string, days: number) =>
  callDatabase('heraldo_bounces', { p_workspace_id: workspaceId, p_days: days })
/**
 * Taken from what the database function returns, so a change in its row type surfaces in the
 * columns below as a type error.
 */
type Bounce = Awaited<ReturnType<typeof readBounces>>[number]

/**
 * The key carries the workspace and the days, so results for 30 and 90 days are kept apart.
 * Without a workspace the query is disabled, and the fallback in read only satisfies the string
 * type.
 */
const bouncesOf = (workspaceId: string | undefined, days: number) =>
  tableQuery({
    key: ['heraldo-bounce-analytics', workspaceId ?? null, days],
    tables: ['heraldo_sends', 'heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    read: () => readBounces(workspaceId ?? '', days),
  })

const kindOf = (kind: string) =>
  kind === 'hard' ? 'Hard Bounce' : kind === 'soft' ? 'Soft Bounce' : 'Other/Unknown'
const columns: Column<Bounce>[] = [
  {
    id: 'domain',
    header: 'Mailboxes at',
    minWidth: 160,
    sort: ({ domain }) => domain,
    cell: ({ domain }) => domain,
  },
  {
    id: 'kind',
    header: 'Kind',
    width: 130,
    // Sorts by the raw kind, not by the label that kindOf puts in the badge.
    sort: ({ kind }) => kind,
    cell: ({ kind }) => (
      <Badge tone={kind === 'hard' ? 'destructive' : 'warning'}>{kindOf(kind)}</Badge>
    ),
  },
  figureColumn('count', 'Came back', 110),
  {
    id: 'reason',
    header: 'What their server said',
    minWidth: 240,
    cell: ({ reason }) => reason ?? '—',
  },
]

/** Which mails came back, and why. */
export default function Bounces() {
  const { workspaceId } = useMarketing()
  const [days, setDays] = useState(90)
  const { counts, query: figures } = useTotals(days)
  const query = useQuery(bouncesOf(workspaceId, days))
  const { data: mail } = useMailState()
  // The hard bounces are summed from the same rows and period as counts. That matters because the
  // soft figure is the remainder: with 50 returned and 30 of them hard, it shows 20.
  const hard = sum((figures.data ?? []).map((each) => each.hard_bounced))
  const rate = percent(counts.bounced, counts.sent)
  // Takes the first row as it arrives, so the advice about a single domain depends on the order in
  // which the rows are returned. Sorting in the table doesn't change it.
  const worst = query.data?.[0]
  // The limits 2 and 5 stand in both the badge and the advice and should change together: above 5
  // warns, up to 2 praises, and between them neither speaks. A domain needs 10 bounces and more
  // than twice the overall rate, which counts as at least 1: at 3% overall it must pass 6%, at
  // 0.4% it must pass 2%. Advice texts are built even when their condition is false, hence the
  // optional access to worst.
  return (
    <>
      <PeriodChoice days={days} onChange={setDays} />
      {counts.sent > 0 && (
        <FigureRow>
          <Figure
            label="Came back"
            value={count(counts.bounced)}
            detail={<RateBadge rate={rate} good={2} fair={5} />}
          />
          <Figure label="Hard Bounce" value={count(hard)} detail="The address doesn’t exist" />
          <Figure
            label="Soft Bounce"
            value={count(counts.bounced - hard)}
            detail="It may work another time"
          />
        </FigureRow>
      )}
      <AdviceList
        advice={adviceOf([
          [
            mail !== undefined && !mail.knowsBounces,
            'info',
            undefined,
            'Only refusals on the spot are known. With a mailbox for returned mail, later ones are too.',
          ],
          [
            rate > 5,
            'warning',
            undefined,
            `${rate}% came back. Clean the list before the next mail, or receivers will distrust you.`,
          ],
          [
            // Where most readers are, most come back from.
            worst !== undefined &&
              worst.count >= 10 &&
              percent(worst.count, worst.sent) > 2 * Math.max(rate, 1),
            'warning',
            undefined,
            `${percent(worst?.count ?? 0, worst?.sent ?? 0)}% of the mails to ${worst?.domain} came back. Its server may be refusing you.`,
          ],
          [
            counts.sent > 0 && rate <= 2,
            'success',
            undefined,
            `Only ${rate}% bounces — your list hygiene is excellent.`,
          ],
        ])}
      />
      <DataTable
        label="Bounces"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ domain, kind }) => domain + kind}
        empty={
          <EmptyState
            icon={MailX}
            title="Nothing came back"
            description="Mails that can’t be delivered are listed here with the reason."
          />
        }
      />
    </>
  )
}
