import type { Json } from '#lib/database.generated.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { readFeed } from './bankFeed.ts'

/** Has a connection fetched at some moment, once a day at most. */
export async function planFeed(
  db: Client,
  { id, company_id }: { id: string; company_id: string },
  due: Date,
): Promise<void> {
  dataOf(
    await db.rpc('schedule_work', {
      p_kind: 'fiscora-bank-feed',
      p_payload: { connection_id: id, lane: company_id },
      p_due_at: due.toISOString(),
      p_occasion: `${id} ${due.toISOString().slice(0, 10)}`,
    }),
  )
}

/** Fetches what is new on a connection, and has it fetched again tomorrow. */
export async function syncBankFeed(
  host: FunctionHost,
  connectionId: string,
): Promise<{ added: number; errors: string[] }> {
  const db = asService(host)
  const connection = dataOf(
    await db
      .from('ledgra_bank_feed_connections')
      .select('*, bank:ledgra_bank_accounts (currency, iban, account_number)')
      .eq('id', connectionId)
      .maybeSingle(),
  )
  if (!connection?.consent_id || !connection.bank) return { added: 0, errors: [] }
  // The next time first: a bad day of the service doesn't end them. A permission that is over stays over.
  if (connection.status !== 'expired') {
    await planFeed(db, connection, new Date(Date.now() + 86_400_000))
  }

  const store = async (lines: object[], status: string, failure?: string) => {
    const stored = dataOf(
      await db.rpc('ledgra_store_feed_lines', {
        p_connection_id: connectionId,
        p_lines: lines as unknown as Json,
        p_status: status,
        ...(failure && { p_error: failure }),
      }),
    )
    return stored
  }
  try {
    const { state, lines } = await readFeed(host, connection.consent_id, connection.bank)
    const added = await store(lines, state)
    if (state !== 'connected') {
      const reason =
        state === 'pending'
          ? 'The bank is still waiting for your permission.'
          : 'The bank’s permission has ended. Connect it again.'
      return { added, errors: [reason] }
    }
    return { added, errors: [] }
  } catch (cause) {
    if (!(cause instanceof Refusal)) throw cause
    await store([], 'error', cause.message)
    return { added: 0, errors: [cause.message] }
  }
}
