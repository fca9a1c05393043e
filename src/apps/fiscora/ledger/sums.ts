import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'

export interface LedgerSum {
  account_id: string
  /** The first day of the month; like the others, null unless it was asked for. */
  month: Day | null
  class_id: string | null
  cost_center_id: string | null
  location_id: string | null
  project_id: string | null
  /** In the company's currency. */
  debit: number
  credit: number
}

interface SumsRequest {
  from?: Day
  /** Included. */
  to?: Day
  by?: readonly ('month' | 'class' | 'cost_center' | 'location' | 'project')[]
}

/** What was posted to each account, summed by the database: the ground of every report. */
export const ledgerSums = (companyId: string | null, { from, to, by = [] }: SumsRequest = {}) =>
  tableQuery<LedgerSum[]>({
    key: ['fiscora-account-balances', companyId, from ?? null, to ?? null, ...by],
    tables: ['ledgra_journal_entries'],
    enabled: companyId !== null,
    read: async () =>
      (await callDatabase('ledgra_sums', {
        p_company_id: companyId!,
        ...(from && { p_from: from }),
        ...(to && { p_to: to }),
        p_by: [...by],
      })) as unknown as LedgerSum[],
  })
