import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { randomHex } from '#core/programs/secrets.ts'

/** Nobody reads the secret again. */
export type FinanceWebhook = Row<'ledgra_webhooks'>

export const webhooks = defineRecords({
  table: 'ledgra_webhooks',
  key: 'fiscora-webhooks',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  columns: [
    'id',
    'company_id',
    'name',
    'url',
    'events',
    'is_active',
    'created_by',
    'created_at',
    'updated_at',
  ],
  messages: { added: 'Webhook added', updated: 'Webhook saved', removed: 'Webhook deleted' },
  alsoChanges: ['webhook_deliveries', 'ledgra_audit_log'],
})

/** How the latest messages went. */
export const useWebhookLog = (companyId: string | null) =>
  useQuery({
    ...tableQuery({
      key: ['fiscora-webhook-log', companyId],
      tables: ['webhook_deliveries', 'ledgra_webhooks'],
      enabled: companyId !== null,
      read: () => callDatabase('ledgra_webhook_log', { p_company_id: companyId ?? '' }),
    }),
    // Answers arrive within seconds, and only admins of the workspace hear of them live.
    refetchInterval: ({ state }) =>
      state.data?.some(({ status }) => status === 'pending') ? 3000 : false,
  })

export const testWebhook = (id: string) =>
  write({
    run: () => callDatabase('ledgra_test_webhook', { p_id: id }),
    changes: ['webhook_deliveries'],
    success: 'A test is on its way',
  })

/** With what a webhook's messages are signed. */
export const newWebhookSecret = (): string => `finwh_${randomHex(24)}`
