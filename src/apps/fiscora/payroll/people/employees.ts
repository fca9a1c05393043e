/*
 * Brings together the two sources of people on the payroll and writes to one of them. People from
 * HR are read through a database function, those added here come from the company's own table, and
 * usePayrollEmployees merges the two into one list. Pay details of someone from HR are also kept
 * in the own table, in a row linked by crewden_id, so HR's data is never written here.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { NewRow } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { sortRows } from '#core/ui/sortRows.ts'
import { companyPayrollCountry, type PayrollCountryCode } from '#lib/payroll/countries.ts'
import {
  type HrEmployee,
  mergeEmployees,
  type OwnEmployee,
  type PayDetails,
  type PayrollEmployee,
} from '#lib/payroll/people.ts'
import { readObject } from '#lib/read.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useActiveCompany } from '../../frame/useCompanies.ts'

export const employees = defineRecords({
  table: 'ledgra_employees',
  key: 'fiscora-employees',
  scope: 'company_id',
  order: [['name', 'asc']],
  messages: { added: 'Employee added', updated: 'Employee updated', removed: 'Employee removed' },
  alsoChanges: ['ledgra_audit_log'],
})

/**
 * The company is part of the key, so each has its own cached list. Without a company the query is
 * disabled, because the call needs an id.
 */
const hrPeople = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-crewden-employees', companyId],
    tables: [
      'crewden_employees',
      'crewden_departments',
      'crewden_sabbaticals',
      'crewden_payroll_adjustments',
      'ledgra_pay_run_lines',
    ],
    enabled: companyId !== null,
    // Each round asks for the people after the last id received, until a part has fewer than 1000.
    // With 2300 people the parts are 1000, 1000 and 300; with exactly 2000, a third, empty part
    // ends the loop. A call that rejects fails the whole read, so no partial list is returned.
    read: async () => {
      const people: HrEmployee[] = []
      // Thousands of them come part by part, so that nobody waits for them.
      for (let isLast = false; !isLast; ) {
        // Undefined in the first round, which leaves p_after out of the call.
        const after = people.at(-1)?.id
        const part = (await callDatabase('ledgra_hr_people', {
          p_company_id: companyId!,
          ...(after && { p_after: after }),
        })) as unknown as HrEmployee[]
        people.push(...part)
        // Must agree with the part size of the database function: if that returned fewer at a
        // time, the loop would stop after the first part.
        isLast = part.length < 1000
      }
      // Sorted after the loop, since the last element has to remain the last one received while
      // its id marks the place to go on from.
      return sortRows(people, ({ first_name, last_name }) => `${first_name} ${last_name}`, 'asc')
    },
  })

/**
 * One shared array, so that the list keeps its identity while loading and memos depending on it do
 * not run again.
 */
const none: PayrollEmployee[] = []

/** Everyone whom the company may pay: the people of HR, then those added here. */
export function usePayrollEmployees() {
  const { companyId } = useCompanyContext()
  const own = useQuery(employees.list(companyId))
  const hr = useQuery(hrPeople(companyId))
  // Waits for both sources, so half a list is never passed off as the whole. An empty array counts
  // as loaded: a company without HR people still gets its own.
  const merged = useMemo(
    () =>
      companyId && own.data && hr.data
        ? mergeEmployees(companyId, hr.data, own.data as OwnEmployee[])
        : undefined,
    [companyId, own.data, hr.data],
  )
  // Looks like a single query to the table. If both sources fail, the error of the own table is
  // the one reported.
  return {
    employees: merged ?? none,
    query: {
      data: merged,
      error: own.error ?? hr.error,
      refetch: () => Promise.all([own.refetch(), hr.refetch()]),
    },
  }
}

/** Where the company's people are paid unless their own details say otherwise. */
export function useHomeCountry(): PayrollCountryCode | undefined {
  const company = useActiveCompany()
  return companyPayrollCountry(
    readObject(company?.address).country,
    company?.base_currency ?? 'USD',
  )
}

/** Keeps where the pay of someone from HR goes. HR's own record stays as it is. */
export async function saveHrDetails(person: PayrollEmployee, details: PayDetails): Promise<void> {
  // Spread after the details in both writes, so the link and the name win over them. The name is
  // copied again on every save; an empty one becomes 'Employee'.
  const link = { crewden_id: person.crewden_id, name: person.name || 'Employee' }
  // A details_id means that a row for this person exists already. The update leaves its e-mail and
  // is_active untouched.
  if (person.details_id) {
    await employees.update({ id: person.details_id, ...details, ...link })
  } else {
    // The first save creates the row. It is stored as inactive, whatever the person's own status
    // is, since it carries details for someone whose record is in HR.
    await employees.add({
      ...details,
      ...link,
      company_id: person.company_id,
      email: person.email,
      is_active: false,
    } satisfies NewRow<'ledgra_employees'>)
  }
}
