import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { toBackendError } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

const waitingFor = (companyId: string | null, userId: string | undefined, mayApprove: boolean) =>
  tableQuery({
    key: ['fiscora-waiting-timesheets', companyId, userId ?? null],
    tables: ['ledgra_timesheet_approvals'],
    enabled: mayApprove && companyId !== null && userId !== undefined,
    read: async (signal) => {
      const { count, error } = await supabase
        .from('ledgra_timesheet_approvals')
        .select('id', { count: 'exact', head: true })
        .match({ company_id: companyId, status: 'pending' })
        .neq('user_id', userId!)
        .abortSignal(signal)
      if (error) throw toBackendError(error)
      return count ?? 0
    },
  })

/** The timesheets of others that wait for the user's decision, by where they are decided about. */
export function useWaitingTimesheets() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const mayApprove = useMay('sales.approve')
  const { data: count = 0 } = useQuery(waitingFor(companyId, user?.id, mayApprove))
  return { 'time-tracking': { count }, 'time-tracking/timesheets': { count } }
}
