import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { readObject } from '#lib/read.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import {
  accessKey,
  isGuest,
  normalizeAccessConfig,
  resolveAccessRole,
} from '../../frame/settings/access.ts'
import { normalizeEquitySettings } from '../../frame/settings/equitySettings.ts'
import type { EquityCompany } from '../../records/companies.ts'
import type { PortfolioCompany } from './portfolioStats.ts'

/** Who sees what of each company, in which currency it counts, and the logo on its public pages. */
const looksOf = (companyIds: string[]) =>
  tableQuery({
    key: ['sharewick-portfolio-companies', companyIds.join(',')],
    tables: ['sharewick_settings', 'sharewick_investor_portals'],
    read: async (signal) => {
      const portals = supabase.from('sharewick_investor_portals').select('company_id, logo_url')
      const [stored, { data: logos }] = await Promise.all([
        callDatabase('sharewick_read_settings', { p_company_ids: companyIds }),
        portals.in('company_id', companyIds).abortSignal(signal),
      ])
      return {
        settings: new Map(
          stored.map(({ company_id, settings }) => [company_id, readObject(settings)]),
        ),
        // Without its logo a company shows its first letter.
        logos: new Map(logos?.map(({ company_id, logo_url }) => [company_id, logo_url])),
      }
    },
  })

export interface PortfolioScope {
  companies: PortfolioCompany[]
  currencyOf: (companyId: string) => string
}

/**
 * The companies that can be set side by side. One that shows this person only a part of its records is
 * left out: its figures would be wrong.
 */
export function usePortfolioCompanies(): QueryState<PortfolioScope> {
  const { companies } = useEquity()
  const { user } = useAuth()
  const { currentWorkspace } = useWorkspace()
  const { data, error, refetch } = useQuery(looksOf(companies.map(({ id }) => id).sort()))
  const seesAll = reaches(currentWorkspace?.role, 'admin')
  const scope = useMemo(() => {
    if (!data) return undefined
    const isWhole = ({ id }: EquityCompany) => {
      const config = normalizeAccessConfig(data.settings.get(id)?.[accessKey])
      const role = resolveAccessRole(config, user?.email)?.role
      return seesAll || !role || !(isGuest(role) || role === 'none')
    }
    return {
      companies: companies
        .filter(isWhole)
        .map((company) => ({ ...company, logo_url: data.logos.get(company.id) ?? null })),
      currencyOf: (id: string) => normalizeEquitySettings(data.settings.get(id)).currency,
    }
  }, [data, companies, seesAll, user?.email])
  return { data: scope, error, refetch }
}
