import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { randomText } from '#core/programs/secrets.ts'
import { workflowEvents } from '#lib/signing/workflowSteps.ts'

/** Nobody reads the secret again. */
export type InksealWebhook = Row<'inkseal_webhooks'>
export type WebhookDelivery = Row<'webhook_deliveries'>

export const webhookEvents = Object.entries(workflowEvents).map(([event, label]) => ({
  value: `agreement.${event}`,
  label,
}))

export const webhookRecords = defineRecords({
  table: 'inkseal_webhooks',
  key: 'inkseal-webhooks',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  columns: [
    'id',
    'workspace_id',
    'name',
    'url',
    'events',
    'is_active',
    'created_by',
    'created_at',
    'updated_at',
  ],
  alsoChanges: ['webhook_deliveries'],
})

export const deliveryRecords = defineRecords({
  table: 'webhook_deliveries',
  key: 'inkseal-webhook-deliveries',
  scope: 'workspace_id',
  where: { app: 'inkseal' },
  order: [['created_at', 'desc']],
  atMost: 200,
})

/** The workspace's webhooks, with everything that can be done to them. */
export function useInksealWebhooks(workspaceId: string | undefined) {
  const { rows: webhooks, isLoading, query } = webhookRecords.useList(workspaceId)
  return {
    webhooks,
    isLoading,
    query,
    createWebhook: webhookRecords.add,
    updateWebhook: webhookRecords.update,
    deleteWebhook: webhookRecords.remove,
  }
}

/** With what a webhook's messages are signed. */
export const generateWebhookSecret = (): string => `inkwh_${randomText(32)}`

export const repeatDelivery = (id: string) =>
  write({
    run: () => callDatabase('repeat_delivery', { p_id: id }),
    changes: ['webhook_deliveries'],
    success: 'It is sent again',
  })
