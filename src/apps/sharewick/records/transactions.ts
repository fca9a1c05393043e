import { type Row, supabase } from '#core/data/client.ts'
import { dataOf, toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import { type Day, localToday } from '#lib/day.ts'
import { endOf } from '#lib/equity/capTableOn.ts'
import type { Shareholder } from './shareholders.ts'

export type EquityTransaction = Row<'sharewick_transactions'>

export const transactionRecords = defineRecords({
  table: 'sharewick_transactions',
  key: 'sharewick-transactions',
  scope: 'company_id',
  order: [
    ['created_at', 'desc'],
    ['recorded_at', 'desc'],
  ],
  alsoChanges: [
    'sharewick_shareholders',
    'sharewick_share_classes',
    'sharewick_funding_rounds',
    'sharewick_audit_log',
  ],
})

/** How many entries name a holder. Whoever stands in the ledger is archived, and never deleted. */
export async function countEntriesOf({ id, company_id }: Shareholder): Promise<number> {
  const { count, error } = await supabase
    .from('sharewick_transactions')
    .select('id', { count: 'exact', head: true })
    .eq('company_id', company_id)
    .or(
      ['shareholder_id', 'from_shareholder_id', 'to_shareholder_id']
        .map((column) => `${column}.eq.${id}`)
        .join(),
    )
  if (error) throw toBackendError(error)
  return count ?? 0
}

/** What rounds issued, and what of it was taken back: a few entries of a ledger that may be long. */
export const roundEntries = (companyId: string) =>
  tableQuery<EquityTransaction[]>({
    key: ['sharewick-round-entries', companyId],
    tables: ['sharewick_transactions'],
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('sharewick_transactions')
          .select()
          .eq('company_id', companyId)
          .not('round_id', 'is', null)
          .order('created_at', { ascending: false })
          .order('recorded_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** What has moved since a day, for a look back at how things stood then. */
export const ledgerSince = (companyId: string, day: Day) =>
  tableQuery<EquityTransaction[]>({
    key: ['sharewick-ledger-since', companyId, day],
    tables: ['sharewick_transactions'],
    read: async (signal) => {
      if (day >= localToday()) return []
      const ledger = () =>
        supabase.from('sharewick_transactions').select().eq('company_id', companyId)
      const entries = await readAll((from, to) =>
        ledger()
          .gte('created_at', endOf(day))
          .order('created_at')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      // What a later reversal took back may be older than the day.
      const known = new Set(entries.map(({ id }) => id))
      const older = entries.flatMap(({ reversed_transaction_id: id }) =>
        id && !known.has(id) ? [id] : [],
      )
      for (let start = 0; start < older.length; start += 100) {
        const part = ledger().in('id', older.slice(start, start + 100))
        entries.push(...(dataOf(await part.abortSignal(signal)) ?? []))
      }
      return entries
    },
  })

export function useEquityTransactions(companyId: string | null | undefined) {
  const { rows: transactions, ...list } = transactionRecords.useList(companyId)
  return { transactions, ...list, addTransaction: transactionRecords.add }
}
