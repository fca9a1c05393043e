/*
 * Reads and changes webhook endpoints and the log of their deliveries. Log rows and log statistics
 * are separate queries on the same table, with keys that share a first part; writes that touch the
 * log name that table in `changes`. The list of attempts also polls every ten seconds, while the
 * statistics set no interval of their own. A signing secret is made here, stored with the endpoint
 * and returned once to the caller.
 */
import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { randomHex } from '#core/programs/secrets.ts'
import { toast } from '#core/ui/toast.tsx'

export type WebhookLog = Row<'heraldo_webhook_logs'>

/** Nobody reads the secret again. */
const columns = [
  'id',
  'workspace_id',
  'url',
  'description',
  'events',
  'is_active',
  'created_by',
  'created_at',
  'updated_at',
] as const

/**
 * Reads just the columns above, which is what keeps `secret` out of the list. The log table is
 * named as well, so changes to endpoints count as changes to the log.
 */
export const webhookEndpoints = defineRecords({
  table: 'heraldo_webhook_endpoints',
  key: 'heraldo-webhook-endpoints',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  columns,
  messages: { added: 'Webhook endpoint created', removed: 'Webhook deleted' },
  alsoChanges: ['heraldo_webhook_logs'],
})

interface NewEndpoint {
  workspace_id: string
  url: string
  description?: string
  events: string[]
}

/** Adds an endpoint, and gives the secret that its messages are signed with. */
export async function createWebhookEndpoint({ description, ...values }: NewEndpoint) {
  const secret = `whsec_${randomHex(16)}`
  // An empty description is stored as null, so there is one way to say that none was given.
  await webhookEndpoints.add({ ...values, description: description || null, secret })
  return secret
}

/** The latest attempts to reach a workspace's endpoints, or one of them. */
export const useWebhookLogs = (workspaceId: string | undefined, webhookId?: string, limit = 50) =>
  useQuery({
    ...tableQuery<WebhookLog[]>({
      key: ['heraldo-webhook-logs', workspaceId ?? null, webhookId ?? null, limit],
      tables: ['heraldo_webhook_logs'],
      enabled: Boolean(workspaceId),
      read: async () => {
        let rows = supabase
          .from('heraldo_webhook_logs')
          .select()
          .eq('workspace_id', workspaceId ?? '')
        // Without an endpoint id the rows of the whole workspace remain.
        if (webhookId) rows = rows.eq('webhook_id', webhookId)
        // Sorting comes before the limit takes effect, so the newest attempts are kept and older
        // ones drop out.
        return dataOf(await rows.order('created_at', { ascending: false }).limit(limit)) ?? []
      },
    }),
    refetchInterval: 10_000,
  })

/**
 * Figures over the rows that were passed in, not over the whole log.
 */
export interface WebhookLogStats {
  total: number
  success: number
  failed: number
  /**
   * Includes attempts with the status `retrying`.
   */
  pending: number
  /**
   * Whole milliseconds, and 0 when no attempt has a time.
   */
  avgResponseMs: number
}

/**
 * Pure, so it can be reckoned without a database. A status other than the four named below counts
 * towards `total` alone.
 */
export function webhookStats(
  logs: readonly Pick<WebhookLog, 'status' | 'response_time_ms'>[],
): WebhookLogStats {
  const count = (...statuses: string[]) =>
    logs.filter(({ status }) => statuses.includes(status)).length
  // Null times become an empty array and vanish, while 0 stays in. Times of 100, null and 201
  // average over two values: 150.5, rounded to 151.
  const times = logs.flatMap(({ response_time_ms }) => response_time_ms ?? [])
  return {
    total: logs.length,
    success: count('success'),
    failed: count('failed'),
    pending: count('pending', 'retrying'),
    avgResponseMs: times.length ? Math.round(times.reduce((a, b) => a + b, 0) / times.length) : 0,
  }
}

/** How the newest five hundred attempts went. */
export const useWebhookLogStats = (workspaceId: string | undefined) =>
  useQuery(
    tableQuery({
      key: ['heraldo-webhook-logs', 'stats', workspaceId ?? null],
      tables: ['heraldo_webhook_logs'],
      enabled: Boolean(workspaceId),
      // Fetches only the two columns that `webhookStats` reads. With the limit, `total` never
      // exceeds 500.
      read: async () =>
        webhookStats(
          dataOf(
            await supabase
              .from('heraldo_webhook_logs')
              .select('status, response_time_ms')
              .eq('workspace_id', workspaceId ?? '')
              .order('created_at', { ascending: false })
              .limit(500),
          ) ?? [],
        ),
    }),
  )

/** Sends an endpoint a sample. One that fails is told and logged, and is no mistake of the page. */
export async function testWebhookDelivery(workspaceId: string, webhookId: string, event: string) {
  // No `success` message is given, because a call that went through may still report a failed
  // delivery. The toast is chosen from the result instead.
  const result = await write({
    run: () =>
      callFunction('test-webhook', {
        app: 'heraldo',
        workspace_id: workspaceId,
        webhook_id: webhookId,
        event,
        data: {
          test: true,
          subscriber: { email: 'test@example.com', name: 'Test User' },
          campaign: { id: 'test-123', name: 'Test Campaign' },
        },
      }),
    changes: ['heraldo_webhook_logs'],
  })
  if (result.status === 'success') toast.success(`Webhook delivered in ${result.elapsed}ms`)
  else toast.error(`Webhook failed: ${result.errorMessage}`)
  return result
}

/** Empties the log of a workspace, or of one endpoint. */
export const clearWebhookLogs = (workspaceId: string, webhookId?: string) =>
  write({
    run: async () => {
      // The workspace filter applies in both cases. The request isn't sent until it is awaited, so
      // the endpoint filter can still narrow it below.
      const rows = supabase.from('heraldo_webhook_logs').delete().eq('workspace_id', workspaceId)
      dataOf(await (webhookId ? rows.eq('webhook_id', webhookId) : rows))
    },
    changes: ['heraldo_webhook_logs'],
    success: 'Logs cleared',
  })
