import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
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
  pay_currency: 'USD',
  own_currency: null,
  company_country: null,
  has_finance: false,
  runs_payroll: false,
  claims_expenses: false,
  opens_expenses: false,
  hires: false,
  acknowledged: [],
  pays_in: [],
}

/** Who is here, and what this person may do. The app's frame waits until the latter is known. */
export function useCrew() {
  const { currentWorkspace } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  const directory = useQuery(directoryOf(workspaceId))
  const meQuery = useQuery(meIn(workspaceId))
  const me = meQuery.data ?? noRights
  /** In which currency somebody is paid, or whoever is new. */
  const paidIn = useCallback(
    (person?: Pick<Person, 'id' | 'pay_currency'>) =>
      person?.pay_currency ??
      (person && me.person_ids.includes(person.id) ? me.own_currency : undefined) ??
      me.pay_currency,
    [me],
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
