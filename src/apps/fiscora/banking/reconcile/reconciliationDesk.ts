import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { isOpenLine } from '#lib/banking/reconcile/deskSums.ts'
import type { Day } from '#lib/day.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'

type Transaction = Row<'ledgra_bank_transactions'>

/** A posting that no statement has told of. */
export type Posting = Pick<
  Transaction,
  | 'id'
  | 'bank_account_id'
  | 'date'
  | 'amount'
  | 'txn_type'
  | 'description'
  | 'reference'
  | 'category'
  | 'status'
  | 'journal_entry_id'
  | 'is_reconciled'
  | 'transfer_id'
>

/** A line as the bank tells it. */
export interface StatementLine
  extends Posting,
    Pick<Transaction, 'contra_account_id' | 'contact_id' | 'tax_rate_id' | 'classification_notes'> {
  /** The posting that it stands for. */
  pair: Pick<Posting, 'date' | 'description' | 'reference'> | null
}

export interface Desk {
  sealed_until: Day | null
  /** The period begins here, or with an earlier line where nothing is sealed yet. */
  start: Day
  is_first: boolean
  until: Day
  /** The last day that can be chosen, where a later month is sealed already. */
  latest: Day | null
  opening: number | null
  closing: number | null
  /** Lines before the first sealed month, which no later month takes along. */
  earlier: { count: number; from: Day } | null
  /** The number of the report that was opened again. */
  reopened: string | null
  lines: StatementLine[]
  postings: Posting[]
}

/** Everything that the next month of a bank account is reconciled with. */
export const reconciliationDesk = (
  accountId: string | undefined,
  until: Day | null,
  from: Day | null = null,
) =>
  tableQuery({
    key: ['fiscora-bank-txns', 'desk', accountId, until, from],
    tables: ['ledgra_bank_transactions', 'ledgra_bank_statements', 'ledgra_reconciliation_reports'],
    enabled: accountId !== undefined,
    read: async () =>
      (await callDatabase('ledgra_reconciliation_desk', {
        p_bank_account_id: accountId!,
        ...(until && { p_until: until }),
        ...(from && { p_from: from }),
      })) as unknown as Desk,
  })

/** Shows at once what was done with a line, while the desk is read anew. */
export function showSettled(lineId: string, status = 'posted', postingId?: string): void {
  queryClient.setQueriesData<Desk>({ queryKey: ['fiscora-bank-txns', 'desk'] }, (desk) =>
    desk
      ? {
          ...desk,
          lines: desk.lines.map((line) =>
            line.id === lineId && isOpenLine(line) ? { ...line, status } : line,
          ),
          postings: desk.postings.filter(({ id }) => id !== postingId),
        }
      : desk,
  )
}

/** How sure matches have to be, by the company's banking defaults. */
export function matchDefaults(settings: unknown) {
  const own = readFinanceSettings(settings, 'banking')
  return {
    isAutomatic: own.auto_match_enabled,
    threshold: own.match_confidence_threshold / 100,
    mostDays: own.reconciliation_tolerance_days,
    amountTolerance: Math.max(0.005, own.reconciliation_tolerance_amount),
  }
}
export type MatchDefaults = ReturnType<typeof matchDefaults>
