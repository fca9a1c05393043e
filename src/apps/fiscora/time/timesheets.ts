import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import type { Day } from '#lib/day.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { timeTables } from './timeEntries.ts'

type StoredTimesheet = Row<'ledgra_timesheet_approvals'>
export type TimesheetApproval = StoredTimesheet & { submitter_name: string }

const none: StoredTimesheet[] = []
const changes = [...timeTables, 'ledgra_timesheet_approvals'] as const

const timesheetsOf = (companyId: string | null) =>
  tableQuery<StoredTimesheet[]>({
    key: ['fiscora-timesheet-approvals', companyId],
    tables: ['ledgra_timesheet_approvals'],
    enabled: companyId !== null,
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('ledgra_timesheet_approvals')
          .select()
          .eq('company_id', companyId!)
          .order('period_end', { ascending: false })
          .order('submitted_at', { ascending: false })
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

export function useTimesheetApprovals() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const query = useQuery(timesheetsOf(companyId))
  const stored = query.data ?? none
  const person = usePeople(stored.flatMap(({ user_id, approved_by }) => [user_id, approved_by]))
  return {
    query,
    approvals: stored.map(
      (approval): TimesheetApproval => ({
        ...approval,
        submitter_name: person(approval.user_id).name,
      }),
    ),
    person,
    isLoading: query.isLoading,
    submitTimesheet: (sheet: { period_start: Day; period_end: Day; notes?: string }) =>
      write({
        run: async () => {
          if (!companyId || !user) throw new Error('Missing context')
          return callDatabase('ledgra_submit_timesheet', {
            p_company_id: companyId,
            p_start: sheet.period_start,
            p_end: sheet.period_end,
            ...(sheet.notes && { p_notes: sheet.notes }),
          })
        },
        changes,
        success: 'Timesheet submitted for approval',
      }),
    decide: (decision: { id: string; status: 'approved' | 'rejected'; notes?: string }) =>
      write({
        run: async () => {
          if (!user) throw new Error('Not authenticated')
          return callDatabase('ledgra_decide_timesheet', {
            p_id: decision.id,
            p_status: decision.status,
            ...(decision.notes && { p_notes: decision.notes }),
          })
        },
        changes,
        success: `Timesheet ${decision.status}`,
      }),
  }
}
