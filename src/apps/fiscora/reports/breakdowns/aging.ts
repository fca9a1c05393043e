import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'

export interface AgingRow {
  contactId: string | null
  contactName: string
  current: number
  days30: number
  days60: number
  days90: number
  over90: number
  total: number
}

export const agingKinds = { ledgra_invoices: 'invoice', ledgra_bills: 'bill' } as const
export type AgingTable = keyof typeof agingKinds

/** What was due on a day by contact, and for how many days: what fell due that day wasn't late. */
export const computeAgingBuckets = async (
  companyId: string,
  table: AgingTable,
  day: Day,
): Promise<AgingRow[]> =>
  (await callDatabase('ledgra_aging', {
    p_company_id: companyId,
    p_kind: agingKinds[table],
    p_today: day,
  })) as unknown as AgingRow[]

export function useAging(table: AgingTable, day: Day) {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery({
      key: ['fiscora-aging', companyId, table, day],
      tables: [table, 'ledgra_contacts'],
      enabled: companyId !== null,
      read: () => computeAgingBuckets(companyId!, table, day),
    }),
  )
}
