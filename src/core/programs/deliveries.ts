import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'

const deliveriesOf = (webhookId: string) =>
  tableQuery<Row<'webhook_deliveries'>[]>({
    key: ['webhook-deliveries', webhookId],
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
  })

/** When a message that didn't arrive is sent again: after one minute, and each time thrice as long. */
export const nextTry = ({
  status,
  attempts,
  error,
  updated_at,
}: Pick<Row<'webhook_deliveries'>, 'status' | 'attempts' | 'error' | 'updated_at'>) =>
  status === 'pending' && error
    ? new Date(Date.parse(updated_at) + 60_000 * 3 ** (attempts - 1)).toISOString()
    : undefined

/** How the latest messages of a webhook went; while one is on its way, they are looked at again. */
export const useDeliveries = (webhookId: string) =>
  useQuery({
    ...deliveriesOf(webhookId),
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'pending') ? 3000 : 30_000,
  })

/** Goes out like every message; the list of deliveries shows what became of it. */
export const testWebhook = (app: string, webhook: { id: string; workspace_id: string }) =>
  write({
    run: () =>
      callDatabase('test_webhook', {
        p_app: app,
        p_workspace_id: webhook.workspace_id,
        p_webhook_id: webhook.id,
      }),
    changes: ['webhook_deliveries'],
    success: 'A test is on its way',
    failure: 'Failed to send test webhook',
  })
