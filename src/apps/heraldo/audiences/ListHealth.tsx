/*
 * Shows the state of a workspace's list: health figures, charts of growth, sign-ups and
 * engagement, and the hygiene scans made so far. The figures come from the list's shape and its
 * last 30 days. A scan reads every reader into the browser, judges them there and stores counts
 * and findings as one row. The scan list loads only the counts; the findings of a scan are fetched
 * when it is opened.
 */
import { useQuery } from '@tanstack/react-query'
import { ScanSearch, Trash } from 'lucide-react'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { formatDay } from '#core/views/spans.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { listDaysOf, listShapeOf } from '../records/audiences.ts'
import { scanReaders, scanScore } from './hygiene.ts'
import {
  audienceGrowth,
  engagementHistogram,
  isJudged,
  listHealth,
  monthlySignups,
} from './listFigures.ts'

// Every list has a chart, so their library needn't wait for the figures. Whoever draws one tells of a failure.
import('#core/ui/ChartCardInner.tsx').catch(() => {})

type Scan = Row<'heraldo_hygiene_scans'>

/**
 * Newest first and at most 30. A column used in the scan list has to be named here too, or it
 * won't be loaded.
 */
const scans = defineRecords({
  table: 'heraldo_hygiene_scans',
  key: 'heraldo-hygiene-scans',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  // Without what each found: that can be a line for every reader.
  columns: [
    'id',
    'workspace_id',
    'created_at',
    'total_scanned',
    'invalid_count',
    'risky_count',
    'inactive_count',
    'role_based_count',
    'duplicate_count',
  ],
  atMost: 30,
  messages: { removed: 'Scan deleted' },
})

/**
 * Fetches the one column that the scan list leaves out. The key starts like that of the scans, and
 * TanStack Query matches keys by their beginning, so invalidating that first part reaches the
 * findings as well.
 */
const findingsOf = (id: string) =>
  tableQuery({
    key: ['heraldo-hygiene-scans', 'findings', id],
    tables: ['heraldo_hygiene_scans'],
    // Asking for a single row makes a scan deleted in the meantime an error instead of an empty
    // result. Entries that aren't objects are dropped, so the dialog can take fields out of each
    // one.
    read: async () =>
      readList(
        dataOf(await supabase.from('heraldo_hygiene_scans').select('results').eq('id', id).single())
          ?.results,
      ).filter(isObject),
  })

/**
 * The last part embeds the related figures row under the name "figures", which saves a second
 * query for the grades.
 */
const scanned =
  'id, email, engagement_score, created_at, unsubscribed_at, bounce_type, figures:heraldo_reader_figures(grade)'

/**
 * Reads page by page. The id settles the order among readers created at the same moment; without
 * it, a reader could turn up on two pages or on none.
 */
const readReaders = async (workspaceId: string) => {
  const rows = await readAll((from, to) =>
    supabase
      .from('heraldo_subscribers')
      .select(scanned)
      .eq('workspace_id', workspaceId)
      .order('created_at')
      .order('id')
      .range(from, to),
  )
  // The scan needs to know only whether there is a grade, so the embedded figures shrink to a
  // boolean. No figures row or an empty grade both give false.
  return rows.map(({ figures, ...row }) => ({ ...row, is_judged: Boolean(figures?.grade) }))
}

const scan = (workspaceId: string) =>
  write({
    // Reading, judging and storing form one write, so the success message and the refresh of the
    // scans wait for the insert.
    run: async () => {
      const readers = await readReaders(workspaceId)
      // Thrown before anything is stored, so an empty list leaves no scan with a total of 0
      // behind.
      if (readers.length === 0) throw new Error('No subscribers to scan')
      const { total, counts, results } = scanReaders(readers)
      // The counts are stored beside the results so that the list of scans can show them without
      // loading the findings.
      const row = {
        workspace_id: workspaceId,
        total_scanned: total,
        invalid_count: counts.invalid,
        risky_count: counts.risky,
        inactive_count: counts.inactive,
        role_based_count: counts.role_based,
        duplicate_count: counts.duplicate,
        results: results as never,
      }
      // The Supabase client reports a failed query in its result and doesn't throw by default, so
      // the answer goes through dataOf.
      dataOf(await supabase.from('heraldo_hygiene_scans').insert(row))
    },
    changes: ['heraldo_hygiene_scans'],
    success: 'Hygiene scan completed',
  })

/** How a list does: whom it holds, who reads, and which addresses should go. */
export default function ListHealth() {
  const { workspaceId, canEdit } = useMarketing()
  const shape = useQuery(listShapeOf(workspaceId))
  const { query } = scans.useList(workspaceId)
  const { data: growth } = useQuery(listDaysOf(workspaceId, 30))
  // Until the days have loaded the summary is made from an empty list. It is shown only with the
  // growth chart, which needs at least two days.
  const summary = audienceGrowth(growth ?? [])
  const [opened, setOpened] = useState<Scan>()
  return (
    <Page>
      <QueryView query={shape} empty={<EmptyState icon={ScanSearch} title="No readers yet" />}>
        {(list) => {
          // The health can be undefined, as can its score and its silent rate. Those two then show
          // a dash, while the bounce rate falls back to 0%.
          const health = listHealth(list)
          // Engagement is charted for judged readers only. With none, that chart is left out and
          // the health figure gets a note on when to expect a score.
          const judged = list.filter(isJudged)
          // Growth gets its plus sign here, while a loss brings its own minus: 12 reads "+12" and
          // -3 reads "-3". A month such as "2024-03" has "-01" added to make it a full day that
          // can be formatted.
          return (
            <>
              <FigureRow>
                <Figure
                  label="List health"
                  value={health?.score === undefined ? '—' : `${health.score}/100`}
                  detail={judged.length ? undefined : 'A month after the first mail'}
                />
                <Figure label="Bounced" value={`${health?.bounceRate ?? 0}%`} />
                <Figure
                  label="Silent"
                  value={health?.inactiveRate === undefined ? '—' : `${health.inactiveRate}%`}
                />
              </FigureRow>
              <div className="grid grid-cols-1 gap-5 lg:grid-cols-2">
                {growth && growth.length > 1 && (
                  <ChartCard
                    title="How the list grows"
                    description={`${summary.netGrowth >= 0 ? '+' : ''}${summary.netGrowth} in ${growth.length} days (${summary.growthRate}%)`}
                    kind="area"
                    data={growth.map((each) => ({
                      ...each,
                      date: formatDay(each.date, { month: 'short', day: 'numeric' }),
                    }))}
                    xKey="date"
                    series={[{ key: 'total_subscribers', label: 'Subscribed' }]}
                    hideLegend
                  />
                )}
                <ChartCard
                  title="When people joined"
                  kind="bar"
                  data={monthlySignups(list).map((each) => ({
                    ...each,
                    month: formatDay(`${each.month}-01`, { month: 'short', year: 'numeric' }),
                  }))}
                  xKey="month"
                  series={[{ key: 'total', label: 'Joined' }]}
                  hideLegend
                />
                {judged.length > 0 && (
                  <ChartCard
                    title="How engaged they are"
                    kind="bar"
                    data={engagementHistogram(judged)}
                    xKey="range"
                    series={[{ key: 'count', label: 'Readers' }]}
                    hideLegend
                  />
                )}
              </div>
            </>
          )
        }}
      </QueryView>
      <Section
        title="Hygiene scans"
        description="Finds addresses that should not be mailed."
        actions={
          canEdit &&
          workspaceId && (
            <Button onClick={() => scan(workspaceId)}>
              <ScanSearch aria-hidden /> Scan the list
            </Button>
          )
        }
      >
        <QueryView query={query}>
          {(list) => (
            <div className="flex flex-col gap-2">
              {list.map((row) => {
                // Adds up all five kinds: 3 invalid, 2 risky, 5 inactive, 1 role-based and 0
                // duplicate make 11. Only the first three have badges, so the sum can be higher
                // than the badges suggest.
                const issues =
                  row.invalid_count +
                  row.risky_count +
                  row.inactive_count +
                  row.role_based_count +
                  row.duplicate_count
                // The button that opens the findings and the one that deletes stand side by side,
                // as HTML allows no button within another. A click on delete therefore doesn't
                // open the scan.
                return (
                  <Card key={row.id} className="flex items-center gap-3 py-2">
                    <button
                      type="button"
                      className="min-w-0 flex-1 text-left hover:underline"
                      onClick={() => setOpened(row)}
                    >
                      Score: {scanScore(row.total_scanned, issues)}% ·{' '}
                      {writeFigure(row.total_scanned)} scanned · {issues} issues
                      <span className="ml-2 text-muted-foreground text-xs">
                        {relativeTime(row.created_at)}
                      </span>
                    </button>
                    {row.invalid_count > 0 && (
                      <Badge tone="destructive">{row.invalid_count} invalid</Badge>
                    )}
                    {row.risky_count > 0 && <Badge tone="warning">{row.risky_count} risky</Badge>}
                    {row.inactive_count > 0 && <Badge>{row.inactive_count} inactive</Badge>}
                    {canEdit && (
                      <IconButton
                        icon={Trash}
                        label="Delete"
                        variant="ghost"
                        size="icon-sm"
                        onClick={() => scans.remove(row.id)}
                      />
                    )}
                  </Card>
                )
              })}
            </div>
          )}
        </QueryView>
      </Section>
      {opened && <Findings scan={opened} onClose={() => setOpened(undefined)} />}
    </Page>
  )
}

/**
 * Mounted only while a scan is open, so its findings are fetched at that point. At most 500
 * readers are drawn, which keeps the dialog usable after a scan of a long list.
 */
function Findings({ scan, onClose }: { scan: Scan; onClose: () => void }) {
  // The findings are untyped JSON, so each value is read or converted before it is drawn, and an
  // issue without a text detail gives an empty line.
  const query = useQuery(findingsOf(scan.id))
  return (
    <Dialog open onOpenChange={onClose} size="lg" title="What the scan found">
      <DialogBody className="pb-5">
        <QueryView query={query} empty={<p>All addresses can be mailed.</p>}>
          {(list) => (
            <ul className="divide-y">
              {list.slice(0, 500).map(({ subscriber_id, email, issues }) => (
                <li key={String(subscriber_id)} className="py-2">
                  <p>{String(email)}</p>
                  {readList(issues).map((issue) => (
                    <p
                      key={readText(readObject(issue).detail, '')}
                      className="text-muted-foreground text-xs"
                    >
                      {readText(readObject(issue).detail, '')}
                    </p>
                  ))}
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
