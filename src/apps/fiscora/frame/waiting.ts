import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Pending } from '#core/frame/PendingCount.tsx'
import { localToday } from '#lib/day.ts'
import { useCompanyContext } from './FinanceAppState.tsx'

const waitingIn = (companyId: string | null) =>
  tableQuery<Partial<Record<string, Pending>>>({
    key: ['fiscora-waiting', companyId],
    tables: ['ledgra_invoices', 'ledgra_bills', 'ledgra_approval_requests'],
    enabled: companyId !== null,
    read: async (signal) => {
      const today = localToday()
      const late = (table: 'ledgra_invoices' | 'ledgra_bills') =>
        supabase
          .from(table)
          .select('id', { count: 'exact', head: true })
          .eq('company_id', companyId!)
          .neq('status', 'draft')
          .gt('amount_due', 0)
          .lt('due_date', today)
          .abortSignal(signal)
      const answers = await Promise.all([
        late('ledgra_invoices'),
        late('ledgra_bills'),
        supabase
          .from('ledgra_approval_requests')
          .select('id', { count: 'exact', head: true })
          .match({ company_id: companyId!, status: 'pending' })
          .abortSignal(signal),
      ])
      const failed = answers.find(({ error }) => error)
      if (failed) throw toBackendError(failed.error)
      const [invoices = 0, bills = 0, approvals = 0] = answers.map(({ count }) => count ?? 0)
      return {
        invoices: { count: invoices, urgent: true },
        bills: { count: bills, urgent: true },
        approvals: { count: approvals },
      }
    },
  })

/** What is late or waits for someone, by the section where it is seen to. */
export const useWaiting = () => useQuery(waitingIn(useCompanyContext().companyId)).data
