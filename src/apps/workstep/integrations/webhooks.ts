/*
 * Defines how webhooks are read, added, changed and removed, which events they can hear of, and
 * the address of an incoming one. Dialogs and rows use these and don't query the table themselves.
 */
import type { Row } from '#core/data/client.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'

/**
 * Has to keep in step with the columns below, which leave out the secret as well.
 */
export type WorkstepWebhook = Omit<Row<'workstep_webhooks'>, 'secret'>

/**
 * The values are what a webhook stores in its events; the labels are only shown.
 */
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
