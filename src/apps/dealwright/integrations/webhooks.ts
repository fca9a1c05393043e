/*
 * Reads and writes the webhooks of a workspace. The record definition fetches a fixed list of
 * columns, newest first and scoped by workspace, while the three functions create, change and
 * delete single rows. They go through write with the table named under changes and a message for
 * success and failure, so a caller gives nothing but the data.
 */
import { type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords, removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** What webhooks are told of; the database tells them (`dealwright_follow_deal`). */
export const dealwrightWebhookEvents = [
  { value: 'deal.created', label: 'Deal created' },
  { value: 'deal.stage_changed', label: 'Stage changed' },
  { value: 'deal.won', label: 'Deal won' },
  { value: 'deal.lost', label: 'Deal lost' },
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

/**
 * The secret is split off from the other values so that a missing or empty one is stored as null
 * and not as empty text. Just the id is selected back, so the secret doesn't return to the browser
 * with the answer.
 */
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

/**
 * Asking for a single row back makes an id that matches nothing an error; a bare update would
 * change no row and still look like a success.
 */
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
