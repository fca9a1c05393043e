import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type WorkstepWebhook = Omit<Row<'workstep_webhooks'>, 'secret'>

export const webhookEventOptions = [
  { value: 'task.created', label: 'Task Created' },
  { value: 'task.updated', label: 'Task Updated' },
  { value: 'task.completed', label: 'Task Completed' },
  { value: 'task.deleted', label: 'Task Deleted' },
  { value: 'comment.added', label: 'Comment Added' },
  { value: 'status.changed', label: 'Status Changed' },
]

/** Nobody reads the secret again. */
export const webhookRecords = defineRecords({
  table: 'workstep_webhooks',
  key: 'workstep-webhooks',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  columns: [
    'id',
    'workspace_id',
    'project_id',
    'name',
    'direction',
    'url',
    'events',
    'is_active',
    'failure_count',
    'created_at',
  ],
  messages: { added: 'Webhook created', removed: 'Webhook deleted' },
  alsoChanges: ['webhook_deliveries'],
})

/** What other programs call. Whoever knows it may add tasks. */
export const incomingWebhookUrl = (id: string): string =>
  `${pageSettings().url}/functions/v1/workstep-webhook?type=incoming&id=${id}`

/** How the latest messages of a webhook went. */
export const useWebhookLogs = (webhookId: string) =>
  useQuery({
    ...tableQuery<Row<'webhook_deliveries'>[]>({
      key: ['workstep-webhook-logs', webhookId],
      tables: ['webhook_deliveries'],
      read: async (signal) =>
        dataOf(
          await supabase
            .from('webhook_deliveries')
            .select()
            .eq('webhook_id', webhookId)
            .order('created_at', { ascending: false })
            .order('id')
            .limit(50)
            .abortSignal(signal),
        ) ?? [],
    }),
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'pending') ? 3000 : false,
  })

export const testWebhook = ({ id, workspace_id }: WorkstepWebhook) =>
  write({
    run: () =>
      callDatabase('test_webhook', {
        p_app: 'workstep',
        p_workspace_id: workspace_id,
        p_webhook_id: id,
      }),
    changes: ['webhook_deliveries'],
    success: 'A test is on its way',
  })
