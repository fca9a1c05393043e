import { useQuery } from '@tanstack/react-query'
import { type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords, removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** What webhooks are told of; the database tells them (`dealwright_follow_deal`). */
export const dealwrightWebhookEvents = [
  { key: 'deal.created', label: 'Deal created' },
  { key: 'deal.stage_changed', label: 'Stage changed' },
  { key: 'deal.won', label: 'Deal won' },
  { key: 'deal.lost', label: 'Deal lost' },
] as const

/** Nobody reads the secret and the headers again. */
const columns = ['id', 'workspace_id', 'name', 'url', 'events', 'is_active', 'created_at'] as const

export const webhooks = defineRecords({
  table: 'dealwright_webhooks',
  key: 'dealwright-webhooks',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  columns,
})

export interface NewWebhook {
  name: string
  url: string
  secret?: string
  events: string[]
}

export const createWebhook = (workspaceId: string, { secret, ...values }: NewWebhook) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('dealwright_webhooks')
          .insert({ ...values, secret: secret || null, workspace_id: workspaceId })
          .select('id')
          .single(),
      ),
    changes: ['dealwright_webhooks'],
    success: 'Webhook created',
    failure: 'Failed to create webhook',
  })

export const updateWebhook = (id: string, values: RowChange<'dealwright_webhooks'>) =>
  write({
    run: async () =>
      dataOf(
        await supabase
          .from('dealwright_webhooks')
          .update(values)
          .eq('id', id)
          .select('id')
          .single(),
      ),
    changes: ['dealwright_webhooks'],
    success: 'Webhook updated',
    failure: 'Failed to update webhook',
  })

export const deleteWebhook = (id: string) =>
  write({
    run: () => removeRow('dealwright_webhooks', id),
    changes: ['dealwright_webhooks'],
    success: 'Webhook deleted',
    failure: 'Failed to delete webhook',
  })

/** Goes out like every message; the list of deliveries shows what became of it. */
export const testWebhook = (workspaceId: string, id: string) =>
  write({
    run: () =>
      callDatabase('test_webhook', {
        p_app: 'dealwright',
        p_workspace_id: workspaceId,
        p_webhook_id: id,
      }),
    changes: ['webhook_deliveries'],
    success: 'Test on its way',
    failure: 'Failed to send test webhook',
  })

const deliveriesOf = (webhookId: string) =>
  tableQuery({
    key: ['dealwright-webhook-deliveries', webhookId],
    tables: ['webhook_deliveries'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('webhook_deliveries')
          .select('id, event, status, status_code, attempts, error, created_at')
          .eq('webhook_id', webhookId)
          .order('created_at', { ascending: false })
          .limit(50)
          .abortSignal(signal),
      ) ?? [],
  })

/** The latest fifty; while one is on its way, they are looked at again. */
export const useWebhookDeliveries = (webhookId: string) =>
  useQuery({
    ...deliveriesOf(webhookId),
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'pending') ? 2000 : 30_000,
  })
