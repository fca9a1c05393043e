import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { total } from '#lib/reports/balances.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

type CheckKey = 'balance' | 'receivables' | 'payables' | 'inventory'

interface CheckedPair {
  key: CheckKey
  /** What the ledger has, and what the documents or the stock say it should have. */
  booked: number
  expected: number
  account_ids: string[]
}

/** Whether the books agree with themselves, and where not: at the end of a day, or of all. */
export function useBooksCheck(day?: Day) {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery({
      key: ['fiscora-books-check', companyId, day ?? null],
      tables: [
        'ledgra_journal_entries',
        'ledgra_invoices',
        'ledgra_bills',
        'ledgra_stock_locations',
      ],
      enabled: companyId !== null,
      read: async () => {
        const pairs = (await callDatabase('ledgra_check_books', {
          p_company_id: companyId!,
          ...(day && { p_day: day }),
        })) as unknown as CheckedPair[]
        return pairs.map((pair) => ({ ...pair, difference: total([pair.booked, -pair.expected]) }))
      },
    }),
  )
}
