import type { EquityTransaction } from '#lib/equity/records.ts'
import { toNumber } from '#lib/number.ts'
import type { Client } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { Refusal } from '../_shared/reply.ts'
import type { Movement } from './index.ts'

/** Whether an entry says what is asked for now. */
function isSame(change: Movement, entry: EquityTransaction): boolean {
  const shares = toNumber(entry.instrument_shares ?? entry.shares)
  switch (change.type) {
    case 'transfer':
      return (
        entry.from_shareholder_id === change.sellerId &&
        entry.transaction_type === change.mode &&
        toNumber(entry.price_per_share) === change.pricePerShare &&
        shares === change.shares
      )
    case 'warrant_exercise':
      return entry.instrument_id === change.warrantId && shares === change.shares
    case 'reversal':
      return (
        entry.reversed_transaction_id === change.transactionId &&
        shares === (change.shares ?? shares)
      )
    default:
      return false
  }
}

/**
 * Whether the entry that a dialog makes is in the ledger already: the reply to the first press got lost, and a sale
 * must not count twice. Somebody who has changed the figures since is told.
 */
export async function recordedBefore(
  entryId: string,
  change: Movement,
  { db, companyId }: { db: Client; companyId: string },
): Promise<boolean> {
  const entry = dataOf(
    await db
      .from('sharewick_transactions')
      .select()
      .eq('company_id', companyId)
      .eq('id', entryId)
      .maybeSingle()
      .overrideTypes<EquityTransaction, { merge: false }>(),
  )
  if (!entry) return false
  if (isSame(change, entry)) return true
  throw new Refusal(
    409,
    'recorded_before',
    `The first try was recorded after all, with ${toNumber(entry.shares).toLocaleString('en-US')} shares. Look at the ledger before you enter more.`,
  )
}
