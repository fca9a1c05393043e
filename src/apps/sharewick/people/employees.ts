import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type Employee = Row<'crewden_employees'>

export const employeeRecords = defineRecords({
  table: 'crewden_employees',
  key: 'crewden-employees',
  scope: 'workspace_id',
  order: [['first_name', 'asc']],
  atMost: 500,
  messages: { updated: 'Employee linked' },
})

export function useCrewdenEmployees(workspaceId: string | undefined) {
  const { rows: employees, isLoading: loading, query } = employeeRecords.useList(workspaceId)
  return { employees, loading, query, updateEmployee: employeeRecords.update }
}

export const fullName = ({ first_name, last_name }: Pick<Employee, 'first_name' | 'last_name'>) =>
  `${first_name} ${last_name}`
