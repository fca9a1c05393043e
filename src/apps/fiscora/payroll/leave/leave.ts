import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import { underTodaysIds } from '#lib/payroll/people.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { usePayrollEmployees } from '../people/employees.ts'

export const leaveTypes = defineRecords({
  table: 'ledgra_leave_types',
  key: 'fiscora-leave-types',
  scope: 'company_id',
  order: [['name', 'asc']],
  messages: { added: 'Saved', updated: 'Saved', removed: 'Deleted' },
})

export const leaveRecords = defineRecords({
  table: 'ledgra_leave_records',
  key: 'fiscora-leave-records',
  scope: 'company_id',
  order: [['start_date', 'desc']],
  messages: { added: 'Leave recorded', updated: 'Leave recorded', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

/** Records a leave with what it leaves of others: a day belongs to one of them. */
export const saveLeave = (
  companyId: string,
  leave: readonly Partial<Row<'ledgra_leave_records'>>[],
) =>
  write({
    run: () =>
      callDatabase('ledgra_save_leave', {
        p_company_id: companyId,
        p_leave: leave as unknown as Json,
      }),
    changes: ['ledgra_leave_records', 'ledgra_audit_log'],
    success: 'Leave recorded',
  })

/** Where someone's days in a year differ from those of the type. */
export const leaveBalances = defineRecords({
  table: 'ledgra_leave_balances',
  key: 'fiscora-leave-balances',
  scope: 'company_id',
  order: [],
  messages: { added: 'Saved', updated: 'Saved', removed: 'Saved' },
})

/** All leave, each under the id that its person has today. */
export function useLeave() {
  const { companyId } = useCompanyContext()
  const { rows, query } = leaveRecords.useList(companyId)
  const { employees } = usePayrollEmployees()
  const records = useMemo(() => underTodaysIds(rows, employees), [rows, employees])
  return { records, query }
}
