import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { supabase } from '#core/data/client.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'

const taskNames = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-task-names', companyId],
    tables: ['ledgra_project_tasks'],
    enabled: companyId !== null,
    read: async (signal) => {
      const tasks = await readAll((from, to) =>
        supabase
          .from('ledgra_project_tasks')
          .select('id, name')
          .eq('company_id', companyId!)
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      )
      return new Map(tasks.map(({ id, name }) => [id, name]))
    },
  })

/** Gives the name of a task of the company by its id. */
export function useTaskNames() {
  const { companyId } = useCompanyContext()
  const { data } = useQuery(taskNames(companyId))
  return useCallback((id: string | null) => (id ? (data?.get(id) ?? '') : ''), [data])
}
