import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

/** What equity reads of people. Their pay is for payroll alone. */
const columns = [
  'id',
  'workspace_id',
  'first_name',
  'last_name',
  'email',
  'job_title',
  'employment_status',
  'hire_date',
  'termination_date',
  'sharewick_shareholder_id',
] as const
export type Employee = Pick<Row<'crewden_employees'>, (typeof columns)[number]>

export const employeeRecords = defineRecords({
  table: 'crewden_employees',
  key: 'crewden-employees',
  scope: 'workspace_id',
  order: [['first_name', 'asc']],
  columns,
  messages: { updated: 'Employee linked' },
})

export function useCrewdenEmployees(workspaceId: string | undefined) {
  const { rows: employees, isLoading: loading, query } = employeeRecords.useList(workspaceId)
  return { employees, loading, query, updateEmployee: employeeRecords.update }
}

/** Links an employee who holds only options: they become a holder on record, as yet without shares. */
export const linkOptionHolder = (employeeId: string, grantIds: string[]) =>
  write({
    run: () =>
      callDatabase('sharewick_link_option_holder', {
        p_employee_id: employeeId,
        p_grant_ids: grantIds,
      }),
    changes: [
      'crewden_employees',
      'sharewick_shareholders',
      'sharewick_option_grants',
      'sharewick_crewden_sync_events',
    ],
    success: 'Employee linked',
  })

export const fullName = ({ first_name, last_name }: Pick<Employee, 'first_name' | 'last_name'>) =>
  `${first_name} ${last_name}`
