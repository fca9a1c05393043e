import type { Row } from '#core/data/client.ts'
import { callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { plural } from '#lib/text.ts'
import { financeToast } from '../../kit/financeToast.ts'

export type FeedConnection = Row<'ledgra_bank_feed_connections'>

export const bankFeeds = defineRecords({
  table: 'ledgra_bank_feed_connections',
  key: 'fiscora-bank-feeds',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  messages: { removed: 'Feed disconnected' },
  alsoChanges: ['ledgra_audit_log'],
})

export const feedInstitutions = (country: string) =>
  callFunction('ledgra-bank-feed-connect', { country })

/** Asks the bank for permission to read an account. Answers where the bank asks its customer. */
export const connectFeed = (feed: {
  bank_account_id: string
  institution_id: string
  institution_name: string
  redirect: string
}) =>
  write({
    run: () => callFunction('ledgra-bank-feed-connect', feed),
    changes: ['ledgra_bank_feed_connections'],
    failure: false,
  })

export async function syncFeed(connectionId: string): Promise<void> {
  const { added, errors } = await write({
    run: () =>
      callFunction('ledgra-bank-feed-sync', {
        connection_id: connectionId,
      }),
    changes: ['ledgra_bank_feed_connections', 'ledgra_bank_transactions', 'ledgra_bank_accounts'],
    failure: 'Sync failed',
  })
  if (errors.length > 0) {
    financeToast.error(`Sync completed with ${errors.length} error(s)`, {
      description: errors.slice(0, 3).join('; '),
    })
  } else financeToast.success(`Synced — ${plural(added, 'new transaction')}`)
}
