import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type EquityTransaction = Row<'sharewick_transactions'>

export const transactionRecords = defineRecords({
  table: 'sharewick_transactions',
  key: 'sharewick-transactions',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  alsoChanges: [
    'sharewick_shareholders',
    'sharewick_share_classes',
    'sharewick_funding_rounds',
    'sharewick_audit_log',
  ],
})

/** The SAFEs and notes that became shares: a few entries of a ledger that may be long. */
export const conversionRecords = defineRecords({
  table: 'sharewick_transactions',
  key: 'sharewick-conversions',
  scope: 'company_id',
  where: { transaction_type: 'conversion' },
  order: [['created_at', 'desc']],
})

export function useEquityTransactions(companyId: string | null | undefined) {
  const { rows: transactions, ...list } = transactionRecords.useList(companyId)
  return { transactions, ...list, addTransaction: transactionRecords.add }
}
