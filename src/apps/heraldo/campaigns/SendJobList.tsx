/*
 * Lists the latest sendings of a workspace with their results, under a row of summary figures. One
 * query feeds both: the table shows its rows, and summarizeSendJobs works out the figures from the
 * same rows on each render. The figures appear only once there is a job to count. Opening a row
 * leads to its campaign.
 */
import { useQuery } from '@tanstack/react-query'
import { Send } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { capitalize } from '#lib/text.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import type { SendJob } from '../records/campaigns.ts'
import { summarizeSendJobs } from './sendJobs.ts'

/**
 * A job along with the name of its campaign, in the shape the joined select below returns.
 */
type ListedJob = SendJob & { heraldo_campaigns: { name: string } }

/**
 * The workspace is part of the key, so each one has its own cached list. Without a workspace the
 * query is disabled, and null takes its place in the key.
 */
const jobsOf = (workspaceId: string | undefined) =>
  tableQuery<ListedJob[]>({
    key: ['heraldo-send-jobs', workspaceId ?? null],
    tables: ['heraldo_send_jobs'],
    enabled: Boolean(workspaceId),
    // The inner join leaves out jobs without a readable campaign, so the name column can rely on
    // there being one. Sorting by id as well settles the order of jobs created at the same moment;
    // otherwise the cut at 100 could fall differently from one load to the next.
    read: async () =>
      dataOf(
        await supabase
          .from('heraldo_send_jobs')
          .select('*, heraldo_campaigns!inner(name)')
          .eq('workspace_id', workspaceId ?? '')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(100),
      ) ?? [],
  })

/**
 * Statuses that aren't listed, such as "queued", get the primary tone.
 */
const tones: Record<string, Tone> = {
  completed: 'success',
  failed: 'destructive',
  cancelled: 'neutral',
  paused: 'warning',
}

const columns: Column<ListedJob>[] = [
  {
    id: 'campaign',
    header: 'Campaign',
    minWidth: 180,
    cell: (job) => job.heraldo_campaigns.name,
  },
  {
    id: 'status',
    header: 'Status',
    width: 120,
    // The error message appears only as a tooltip on the status. The ?? turns null into undefined,
    // so a job without an error has no title at all.
    cell: ({ status, error_message }) => (
      <StatusBadge tone={tones[status] ?? 'primary'}>
        <span title={error_message ?? undefined}>{capitalize(status)}</span>
      </StatusBadge>
    ),
  },
  {
    id: 'sent',
    header: 'Sent',
    align: 'right',
    width: 90,
    cell: ({ sent }) => writeFigure(sent),
  },
  {
    id: 'failed',
    header: 'Failed',
    align: 'right',
    width: 80,
    cell: ({ failed }) => writeFigure(failed),
  },
  {
    id: 'bounced',
    header: 'Bounced',
    align: 'right',
    width: 90,
    cell: ({ bounced }) => writeFigure(bounced),
  },
  {
    id: 'when',
    header: 'When',
    width: 160,
    // A queued job with a set time shows that moment. All others, including a queued job without a
    // time, show how long ago they were created.
    cell: ({ scheduled_at, created_at, status }) =>
      status === 'queued' && scheduled_at ? writeMoment(scheduled_at) : relativeTime(created_at),
  },
]

/** What is on its way, what waits for its time, and how the last ones went. */
export default function SendJobList() {
  const { workspaceId } = useMarketing()
  const { open } = useFrame()
  const query = useQuery(jobsOf(workspaceId))
  // An empty list stands in while loading, which hides the figures. They cover the loaded rows,
  // thus 100 jobs at most.
  const stats = summarizeSendJobs(query.data ?? [])
  return (
    <>
      {stats.total > 0 && (
        <FigureRow>
          <Figure label="Waiting" value={stats.queued} />
          <Figure
            label="Being sent"
            value={stats.sending}
            detail={stats.sending ? `${writeFigure(stats.velocityPerMinute)} a minute` : undefined}
          />
          <Figure label="Sent in all" value={writeFigure(stats.totalSent)} />
          <Figure label="Reached" value={`${writeFigure(stats.avgDeliveryRate, 1)}%`} />
        </FigureRow>
      )}
      <DataTable
        label="Sendings"
        columns={columns}
        rows={query.data}
        query={query}
        fill
        rowId={({ id }) => id}
        onOpen={({ campaign_id }) => open(`campaign/${campaign_id}`)}
        empty={
          <EmptyState
            icon={Send}
            title="Nothing was sent yet"
            description="Each sending appears here, with what became of its letters."
          />
        }
      />
    </>
  )
}
