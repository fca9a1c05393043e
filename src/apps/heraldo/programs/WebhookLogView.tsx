/*
 * Shows the newest delivery attempts of a workspace in a table, with notes on their health above
 * it. Two queries feed it: up to 200 log rows for the table, and figures counted over a longer
 * stretch of the log. `webhookHealthNotes` joins both into the notes, which appear only while
 * there are rows. The clear command empties the log for all endpoints of the workspace at once.
 */
import { Eraser, Webhook } from 'lucide-react'
import { useMemo } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { webhookHealthNotes } from './webhookHealth.ts'
import {
  clearWebhookLogs,
  useWebhookLogStats,
  useWebhookLogs,
  type WebhookLog,
} from './webhooks.ts'

/**
 * `retrying` shares its tone with `pending`, just as `webhookStats` counts the two together. A
 * status without an entry here yields undefined as its tone.
 */
const tones: Record<string, Tone> = {
  success: 'success',
  failed: 'destructive',
  pending: 'warning',
  retrying: 'warning',
}

const columns: Column<WebhookLog>[] = [
  { id: 'event', header: 'Event', width: 200, cell: ({ event_type }) => event_type },
  {
    id: 'status',
    header: 'Status',
    width: 110,
    cell: ({ status }) => <StatusBadge tone={tones[status]}>{status}</StatusBadge>,
  },
  { id: 'url', header: 'Address', minWidth: 200, cell: ({ request_url }) => request_url },
  {
    id: 'answer',
    header: 'Answer',
    width: 90,
    align: 'right',
    cell: ({ response_status }) => response_status ?? '—',
  },
  {
    id: 'time',
    header: 'Took',
    width: 90,
    align: 'right',
    // Only null becomes a dash. A time of 0 still reads `0ms`, which a plain truthiness test would
    // hide.
    cell: ({ response_time_ms }) => (response_time_ms === null ? '—' : `${response_time_ms}ms`),
  },
  {
    id: 'attempt',
    header: 'Attempt',
    width: 80,
    align: 'right',
    cell: ({ attempt_number }) => attempt_number,
  },
  { id: 'error', header: 'Error', minWidth: 140, cell: ({ error_message }) => error_message },
  { id: 'at', header: 'When', width: 100, cell: ({ created_at }) => relativeTime(created_at) },
]

/** Every attempt to tell other systems, and what stands out in them. */
export default function WebhookLogView() {
  const { workspaceId } = useMarketing()
  // Undefined in place of an endpoint id asks for the rows of all endpoints, and 200 replaces the
  // default limit of 50.
  const query = useWebhookLogs(workspaceId, undefined, 200)
  const { data: stats } = useWebhookLogStats(workspaceId)
  // The rate and the average come from `stats`, the failures per address from the rows. Until
  // `stats` has arrived the notes are an empty list, even if rows are there.
  const notes = useMemo(() => webhookHealthNotes(query.data ?? [], stats), [query.data, stats])
  const clear: Command = {
    id: 'webhook.clear',
    label: 'Clear the log',
    icon: Eraser,
    available: Boolean(query.data?.length),
    // Deletes by workspace, so attempts older than the 200 on show go too. Without a workspace id
    // the question isn't even asked.
    run: async () => {
      const question = { title: 'Clear the whole log?', confirmLabel: 'Clear', destructive: true }
      if (workspaceId && (await confirm(question))) await clearWebhookLogs(workspaceId)
    },
  }
  return (
    <>
      {Boolean(query.data?.length) && (
        <div className="flex flex-col gap-2">
          {notes.map(({ text, tone }) => (
            <Notice key={text} tone={tone}>
              {text}
            </Notice>
          ))}
        </div>
      )}
      <Toolbar className="justify-end">
        <CommandButton command={clear} variant="outline" />
      </Toolbar>
      <DataTable
        label="Webhook log"
        columns={columns}
        rows={query.data}
        query={query}
        fill
        rowId={({ id }) => id}
        empty={
          <EmptyState
            icon={Webhook}
            title="No deliveries yet"
            description="Each message to another system stands here for thirty days, with its answer."
          />
        }
      />
    </>
  )
}
