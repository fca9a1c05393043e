/*
 * Shows how many people unsubscribed in a chosen period, by which route and after which campaign.
 * The rows of leaversOf carry a count with a source and a campaign, and sumBy folds them along
 * either of the two for the figures, the advice and the bars. Rates against mail sent come from
 * useTotals instead, which is given the same days so that both cover one period. Campaign names
 * are looked up in the campaign results by id.
 */
import { useQuery } from '@tanstack/react-query'
import { DoorOpen } from 'lucide-react'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { adviceOf } from '#lib/advice.ts'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useCampaignResults, useTotals } from '../parts/figureQueries.ts'
import { BarList, count, PeriodChoice } from '../parts/pieces.tsx'

/**
 * Keyed by the source value found in the rows. A source that isn't listed here borrows the label
 * of manual but gets no color, so a new route needs its own entry to be told apart in the bars.
 */
const sources: Record<string, { label: string; color: string }> = {
  one_click: { label: 'One-Click', color: 'var(--chart-1)' },
  preference_center: { label: 'Preference Center', color: 'var(--chart-2)' },
  manual: { label: 'Manual', color: 'var(--chart-3)' },
  api: { label: 'API', color: 'var(--chart-4)' },
  complaint: { label: 'Complaint', color: 'var(--destructive)' },
  admin: { label: 'Admin', color: 'var(--muted-foreground)' },
}

/**
 * Days and workspace are both in the key, so changing the period asks for new rows instead of
 * reusing those of another period. The query stays disabled until a workspace is known.
 */
const leaversOf = (workspaceId: string | undefined, days: number) =>
  tableQuery({
    key: ['heraldo-unsubscribes', workspaceId ?? null, days],
    tables: ['heraldo_sends', 'heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    read: () =>
      callDatabase('heraldo_leavers', { p_workspace_id: workspaceId ?? '', p_days: days }),
  })

/** How people leave, and after which mail. */
export default function Leavers() {
  const { workspaceId } = useMarketing()
  const [days, setDays] = useState(90)
  const query = useQuery(leaversOf(workspaceId, days))
  const { counts } = useTotals(days)
  // Defaults to an empty list so that nameOf can search before the campaigns have loaded.
  const { data: all = [] } = useCampaignResults()
  return (
    <>
      <PeriodChoice days={days} onChange={setDays} />
      <QueryView
        query={query}
        empty={
          <EmptyState
            icon={DoorOpen}
            title="Nobody left"
            description="Whoever unsubscribes is counted here, with the mail that made them go."
          />
        }
      >
        {(rows) => {
          // Adds up the counts instead of counting rows, because one row can stand for several
          // people.
          const total = sum(rows.map((row) => row.count))
          // Groups the rows by one field, adds up each group's counts and puts the largest first.
          // Rows of 4 and 3 for one campaign and 5 for another give 7, then 5. The sort works in
          // place, but on the array freshly made by map, so the query's rows keep their order.
          const sumBy = (key: 'source' | 'campaign_id') =>
            [...Map.groupBy(rows, (row) => row[key] ?? '')]
              .map(([id, own]) => ({ id, value: sum(own.map((row) => row.count)) }))
              .sort((a, b) => b.value - a.value)
          // Groups with an empty id are left out, so people who left without a known campaign
          // aren't blamed on one. They still count in total, and the advice on half the leavers
          // measures against that full number.
          const after = sumBy('campaign_id').filter(({ id }) => id)
          const nameOf = (id: string) =>
            all.find((campaign) => campaign.id === id)?.name ?? 'A campaign that was deleted'
          const rate = percent(counts.unsubscribed, counts.sent)
          // No complaints means no such group, which reads as 0.
          const complaints = sumBy('source').find(({ id }) => id === 'complaint')?.value ?? 0
          // Small numbers are kept from raising alarms. Complaints must exceed both 2 and a
          // quarter of all leavers: 3 of 8 qualifies, 3 of 12 doesn't. One campaign is singled out
          // only when at least three have leavers and it has more than half of the total, so 6 of
          // 10 qualifies and 5 of 10 doesn't. Between a rate of 0.5 and 1, neither the warning nor
          // the praise appears.
          return (
            <>
              <FigureRow>
                <Figure label="Left" value={count(total)} />
                <Figure label="Of all mails sent" value={counts.sent ? `${rate}%` : '—'} />
                <Figure label="Reported as spam" value={count(complaints)} />
              </FigureRow>
              <AdviceList
                advice={adviceOf([
                  [
                    counts.sent > 0 && rate > 1,
                    'warning',
                    undefined,
                    `${rate}% of mails made somebody leave. Write less often, or let readers choose how often.`,
                  ],
                  [
                    complaints > total / 4 && complaints > 2,
                    'warning',
                    undefined,
                    'Many report your mail instead of leaving. Make the link to leave easier to find.',
                  ],
                  [
                    after.length > 2 && after[0]!.value > total / 2,
                    'info',
                    undefined,
                    `More than half left after “${nameOf(after[0]?.id ?? '')}”. Look at what was different there.`,
                  ],
                  [
                    counts.sent > 0 && rate <= 0.5,
                    'success',
                    undefined,
                    'Few leave: your readers get what they expect.',
                  ],
                ])}
              />
              <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
                <BarList
                  title="How they left"
                  items={sumBy('source').map(({ id, value }) => ({
                    id,
                    value,
                    label: sources[id]?.label ?? sources.manual!.label,
                    color: sources[id]?.color,
                    text: `${count(value)} (${percent(value, total)}%)`,
                  }))}
                />
                <BarList
                  title="After which campaign"
                  items={after
                    .slice(0, 8)
                    .map(({ id, value }) => ({ id, value, label: nameOf(id) }))}
                />
              </div>
            </>
          )
        }}
      </QueryView>
    </>
  )
}
