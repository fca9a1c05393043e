/*
 * Shows the request log as a sortable table. Entries and keys come from two separate queries and
 * are joined by key_id as the cells are drawn, so a renamed key also shows its new name on old
 * entries. Sorting works on the raw values, not on the text in the cells.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { useCrm } from '../records/crm.ts'
import { apiKeys, useApiLog } from './apiKeys.ts'
import { SectionFrame } from './cards.tsx'

/**
 * Derived from the hook, so the columns follow its row type.
 */
type Entry = NonNullable<ReturnType<typeof useApiLog>['data']>[number]

/** The last hundred requests of programs and forms. */
export function ApiLogPanel() {
  const { workspaceId } = useCrm()
  const log = useApiLog(workspaceId)
  const { rows: keys } = apiKeys.useList(workspaceId)
  // One moment for the whole table, so all ages are measured alike.
  const now = new Date()
  const columns: Column<Entry>[] = [
    {
      id: 'action',
      header: 'Action',
      sort: ({ action }) => action,
      cell: ({ action }) => <code className="font-mono text-xs">{action || '—'}</code>,
    },
    {
      id: 'key',
      header: 'Key',
      // Groups the requests of one key together, in the order of ids and not of the names shown.
      sort: ({ key_id }) => key_id,
      // An id that matches none of the listed keys is shown as a revoked key.
      cell: ({ key_id }) => keys.find(({ id }) => id === key_id)?.name ?? 'a revoked key',
    },
    {
      id: 'status',
      header: 'Answer',
      width: 88,
      sort: ({ status_code }) => status_code,
      // 201 is marked as success, 400 and 422 as failures.
      cell: ({ status_code }) => (
        <Badge tone={status_code >= 400 ? 'destructive' : 'success'}>{status_code}</Badge>
      ),
    },
    {
      id: 'error',
      header: 'Reason',
      width: 320,
      sort: ({ error }) => error,
      cell: ({ error }) => <span title={error ?? undefined}>{error}</span>,
    },
    {
      id: 'duration',
      header: 'Took',
      align: 'right',
      width: 80,
      sort: ({ duration_ms }) => duration_ms,
      // Compared with null, since a measured 0 should still read 0ms.
      cell: ({ duration_ms }) => (duration_ms === null ? '' : `${duration_ms}ms`),
    },
    {
      id: 'at',
      header: 'When',
      width: 128,
      // The time itself is sorted, as texts about age wouldn't fall in order.
      sort: ({ created_at }) => created_at,
      cell: ({ created_at }) => timeAgo(created_at, now),
    },
  ]
  return (
    <SectionFrame title="API log" description="The last hundred requests of programs and forms.">
      <DataTable
        label="API requests"
        columns={columns}
        rows={log.data}
        query={log}
        rowId={({ id }) => id}
        empty={<p className="p-6 text-center text-muted-foreground">No requests yet.</p>}
      />
    </SectionFrame>
  )
}
