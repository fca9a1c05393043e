import { useMutation, useQuery } from '@tanstack/react-query'
import { useAuth } from '#core/session/AuthProvider.tsx'
import {
  type CompanyChange,
  companiesOf,
  createCompany,
  deleteCompany,
  type FinanceCompany,
  type NewFinanceCompany,
  updateCompany,
} from './companies.ts'
import { useCompanyContext } from './FinanceAppState.tsx'

/** One and the same empty list, so that a screen without companies does not render again and again. */
const none: FinanceCompany[] = []

const useCompanyList = () => useQuery(companiesOf(useAuth().user?.id))

/** The company whose books are open; null while there is none. */
export function useActiveCompany(): FinanceCompany | null {
  const { companyId } = useCompanyContext()
  const { data = none } = useCompanyList()
  return data.find(({ id }) => id === companyId) ?? null
}

/** Changes columns of a company, and of its `settings` the keys that differ. */
export function useUpdateCompany() {
  const { data = none } = useCompanyList()
  return useMutation({
    mutationFn: (change: CompanyChange) =>
      updateCompany(
        data.find(({ id }) => id === change.id),
        change,
      ),
  })
}

/** The user's companies, and what can be done to them. Failures are told by themselves. */
export function useCompanies() {
  const { setCompanyId, setShowOnboarding } = useCompanyContext()
  const query = useCompanyList()
  return {
    companies: query.data ?? none,
    activeCompany: useActiveCompany(),
    isLoading: query.isLoading,
    /** For the faces of a screen: loading, failed, ready. */
    query,
    createCompany: useMutation({
      mutationFn: (company: NewFinanceCompany) => createCompany(company),
      onSuccess: ({ id }) => {
        setCompanyId(id)
        setShowOnboarding(false)
      },
    }),
    updateCompany: useUpdateCompany(),
    deleteCompany: useMutation({
      mutationFn: ({ id, name }: { id: string; name: string }) => deleteCompany(id, name),
    }),
  }
}
