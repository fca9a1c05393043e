import { useQuery } from '@tanstack/react-query'
import { type Row, type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { randomHex } from '#core/programs/secrets.ts'

export type GridmereWebhook = Row<'gridmere_webhooks'>

/** Nobody reads the secret again. */
const columns = [
  'id',
  'database_id',
  'workspace_id',
  'name',
  'url',
  'events',
  'headers',
  'enabled',
  'created_by',
  'created_at',
] as const

const records = defineRecords({
  table: 'gridmere_webhooks',
  key: 'gridmere-webhooks',
  scope: 'database_id',
  order: [['created_at', 'desc']],
  columns,
})

export interface NewWebhook {
  name: string
  url: string
  events: string[]
  secret?: string
  headers?: Record<string, string>
}

export const newSecret = (): string => randomHex(24)

const logsOf = (databaseId: string, webhookIds: readonly string[]) =>
  tableQuery({
    key: ['gridmere-webhook-logs', databaseId, webhookIds],
    tables: ['gridmere_webhook_logs', 'webhook_deliveries'] as never,
    enabled: webhookIds.length > 0,
    read: async (signal) => {
      const found = supabase
        .from('gridmere_webhook_logs')
        .select('id, webhook_id, event, status, status_code, error, created_at')
        .in('webhook_id', webhookIds as string[])
        .order('created_at', { ascending: false })
        .limit(100)
      return dataOf(await found.abortSignal(signal)) ?? []
    },
  })

/** A tab's webhooks, and how their latest messages went. */
export function useGridmereWebhooks(databaseId: string, workspaceId: string) {
  const { rows: webhooks, isLoading, query } = records.useList(databaseId)
  const logs = useQuery({
    ...logsOf(
      databaseId,
      webhooks.map(({ id }) => id),
    ),
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'pending') ? 3000 : false,
  })
  const change = <T>(run: () => Promise<T>, success: string, failure: string) =>
    write({
      run: () =>
        run().catch((error) => {
          console.error(`${failure}:`, error)
          throw error
        }),
      changes: ['gridmere_webhooks', 'webhook_deliveries'],
      success,
      failure,
    })
  const update = (id: string, values: RowChange<'gridmere_webhooks'>) => async () => {
    const changed = supabase.from('gridmere_webhooks').update(values).eq('id', id)
    return dataOf(await changed.select('id').single())
  }
  return {
    webhooks,
    logs: logs.data ?? [],
    isLoading,
    isLoadingLogs: logs.isLoading,
    query,
    refetchLogs: logs.refetch,
    createWebhook: ({ secret = newSecret(), headers = {}, ...values }: NewWebhook) =>
      change(
        async () => {
          const row = { ...values, secret, headers, database_id: databaseId }
          const added = supabase
            .from('gridmere_webhooks')
            .insert({ ...row, workspace_id: workspaceId })
          return dataOf(await added.select(columns.join() as 'id').single())
        },
        'Webhook created',
        'Failed to create webhook',
      ),
    updateWebhook: ({
      webhookId,
      updates,
    }: {
      webhookId: string
      updates: RowChange<'gridmere_webhooks'>
    }) => change(update(webhookId, updates), 'Webhook updated', 'Failed to update webhook'),
    toggleWebhook: ({ webhookId, enabled }: { webhookId: string; enabled: boolean }) =>
      change(
        update(webhookId, { enabled }),
        enabled ? 'Webhook enabled' : 'Webhook disabled',
        'Failed to toggle webhook',
      ),
    deleteWebhook: (webhookId: string) =>
      change(
        async () => {
          const gone = supabase.from('gridmere_webhooks').delete().eq('id', webhookId)
          return dataOf(await gone.select('id').single())
        },
        'Webhook deleted',
        'Failed to delete webhook',
      ),
    testWebhook: (webhookId: string) =>
      change(
        async () => {
          if (!webhooks.some(({ id }) => id === webhookId)) throw new Error('Webhook not found')
          const payload = {
            test: true,
            timestamp: new Date().toISOString(),
            message: 'This is a test webhook from Gridmere',
          }
          await callFunction('gridmere-webhook-trigger', { webhookId, event: 'test', payload })
        },
        'Test webhook sent',
        'Failed to send test webhook',
      ),
  }
}
