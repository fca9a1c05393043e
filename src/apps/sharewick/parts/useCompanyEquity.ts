import { useMemo } from 'react'
import type { QueryState } from '#core/ui/QueryView.tsx'
import type { Capital } from '#lib/equity/capital.ts'
import type { Numeric } from '#lib/equity/records.ts'
import { useCompanyAccess } from '../frame/settings/useCompanyAccess.ts'
import { useEquitySettings } from '../frame/settings/useEquitySettings.ts'
import { useEquityCompanies } from '../records/companies.ts'
import { useCapital } from './useCapTable.ts'

/** What other apps learn of a company: its holders, their SAFEs, notes and grants, and no other record. */
export interface CompanyEquity {
  id: string
  name: string
  currency: string
  capital: Capital
  /** The pool's size in the company's profile, for companies without a class for it. */
  poolInProfile: Numeric
}

export interface CompanyEquityAnswer {
  /** The companies of this workspace that the person knows of. */
  companies: readonly { id: string; name: string }[]
  /** This person may see a part of the cap table alone, from which nothing can be worked out. */
  isClosed: boolean
  /** Null where the workspace has no company. */
  query: QueryState<CompanyEquity | null>
}

/** A company's equity for whoever may see all of it; the first company's where none is named. */
export function useCompanyEquity(wanted?: string | null): CompanyEquityAnswer {
  const { companies, isLoading, query: listed } = useEquityCompanies()
  const company = companies.find(({ id }) => id === wanted) ?? companies[0]
  const access = useCompanyAccess(company?.id)
  const { settings } = useEquitySettings(company?.id)
  const { restriction } = access
  const isClosed = restriction === 'investor' || restriction === 'employee'
  const isKnown = company && !access.isLoading && !access.error && !isClosed
  const { data: capital, ...read } = useCapital({
    company: isKnown ? company : undefined,
    restriction,
  })
  const { currency } = settings
  const data = useMemo(() => {
    if (!company) return isLoading || listed.error ? undefined : null
    if (!capital) return undefined
    const { id, name, option_pool_authorized: poolInProfile } = company
    return { id, name, currency, capital, poolInProfile }
  }, [company, capital, currency, isLoading, listed.error])
  const error = listed.error ?? access.error ?? read.error
  const refetch = () => Promise.all([listed.refetch(), read.refetch()])
  return { companies, isClosed, query: { data, error, refetch } }
}
