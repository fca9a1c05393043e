import { useQuery } from '@tanstack/react-query'
import type { NewRow, Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'

export type EquityCompany = Row<'sharewick_companies'>

export type NewCompany = Pick<NewRow<'sharewick_companies'>, 'name'> &
  Partial<
    Pick<
      EquityCompany,
      | 'authorized_shares'
      | 'jurisdiction'
      | 'incorporation_date'
      | 'par_value'
      | 'option_pool_authorized'
    >
  >

export const companyRecords = defineRecords({
  table: 'sharewick_companies',
  key: 'sharewick-companies',
  scope: 'workspace_id',
  order: [['created_at', 'asc']],
  messages: { added: 'Company created', updated: 'Company updated' },
})

/** Deletes a company with all of its records, and forgets every list of it that the page holds. */
const deleteCompany = (id: string) =>
  write({
    run: async () => {
      await callDatabase('sharewick_delete_company', { p_company_id: id })
      queryClient.removeQueries({
        predicate: ({ queryKey: [name, ...rest] }) =>
          typeof name === 'string' && name.startsWith('sharewick-') && rest.includes(id),
      })
      return id
    },
    changes: ['sharewick_companies'],
    success: 'Company deleted',
  })

const none: EquityCompany[] = []

export function useEquityCompanies() {
  const { user } = useAuth()
  const { currentWorkspace, loading } = useWorkspace()
  const workspaceId = currentWorkspace?.id
  const query = useQuery(companyRecords.list(workspaceId))
  const companies = query.data ?? none
  return {
    company: companies[0],
    companies,
    isLoading: loading || query.isLoading,
    query,
    createCompany: (company: NewCompany) =>
      workspaceId && user
        ? companyRecords.add({ ...company, workspace_id: workspaceId, created_by: user.id })
        : write<EquityCompany>({
            run: async () => {
              throw new Error('Missing workspace or user')
            },
            changes: [],
          }),
    updateCompany: companyRecords.update,
    deleteCompany,
  }
}
