import { useQuery } from '@tanstack/react-query'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { type Directory, directoryOf, type Me, meIn } from './people.ts'

const nobody: Directory = { people: [], byId: new Map(), choices: [] }
const noRights: Me = {
  person_ids: [],
  judged: [],
  has_left: false,
  is_hr: false,
  handles_cases: false,
  sees_pay: false,
  edits_pay: false,
  currency: 'USD',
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
  const me = useQuery(meIn(workspaceId))
  return {
    workspaceId,
    directory,
    ...(directory.data ?? nobody),
    me: me.data ?? noRights,
    meQuery: me,
  }
}
