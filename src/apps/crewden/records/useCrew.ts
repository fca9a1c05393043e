import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { payCurrency } from '#lib/payroll/countries.ts'
import { type Directory, directoryOf, type Me, meIn, type Person } from './people.ts'

const nobody: Directory = { people: [], byId: new Map(), choices: [], named: [] }
const noRights: Me = {
  person_ids: [],
  judged: [],
  has_left: false,
  is_hr: false,
  handles_cases: false,
  sees_pay: false,
  edits_pay: false,
  currency: 'USD',
  company_country: null,
  has_finance: false,
  runs_payroll: false,
  claims_expenses: false,
  pays_in: [],
}

/** Who is here, and what this person may do. The app's frame waits until the latter is known. */
export function useCrew() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  const directory = useQuery(directoryOf(workspaceId))
  const meQuery = useQuery(meIn(workspaceId))
  const me = meQuery.data ?? noRights
  /** In which currency payroll pays somebody, or whoever is new. */
  const paidIn = useCallback(
    (person?: Pick<Person, 'pay_country'>) =>
      payCurrency(person?.pay_country, me.company_country, me.currency),
    [me.company_country, me.currency],
  )
  return {
    workspaceId,
    directory,
    ...(directory.data ?? nobody),
    me,
    meQuery,
    paidIn,
  }
}
