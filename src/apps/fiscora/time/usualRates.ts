import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useProjects } from '../projects/projects.ts'

const ownRates = (companyId: string | null, userId: string | undefined) =>
  tableQuery({
    key: ['fiscora-own-rates', companyId, userId ?? null],
    tables: ['ledgra_project_members'],
    enabled: companyId !== null && userId !== undefined,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_project_members')
          .select('project_id, hourly_rate')
          .match({ company_id: companyId, user_id: userId })
          .abortSignal(signal),
      ) ?? [],
  })

/** The active projects on which the user may log time: all for whoever keeps the books, else those they work on. */
export function useOwnProjects() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const mayEdit = useMay('sales.edit')
  const { activeProjects } = useProjects()
  const { data: own } = useQuery(ownRates(companyId, user?.id))
  return mayEdit
    ? activeProjects
    : activeProjects.filter(({ id }) => own?.some(({ project_id }) => project_id === id))
}

/** What an hour of the user costs on a project: their own rate there, else the project's. */
export function useUsualRate() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const { projects } = useProjects()
  const { data: own } = useQuery(ownRates(companyId, user?.id))
  return (projectId: string | null | undefined) => {
    const project = projects.find(({ id }) => id === projectId)
    const mine = own?.find(({ project_id }) => project_id === projectId)
    return {
      rate: mine?.hourly_rate ?? project?.default_rate ?? 0,
      is_billable: project?.is_billable ?? true,
    }
  }
}
