import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useNotation } from '#core/ui/notation.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { EquityCompany } from '../records/companies.ts'
import { useRegionFormatters } from './format/useRegionFormatters.ts'
import { useOpenPlace } from './navigation/useViewAddress.ts'
import type { EquitySettings } from './settings/equitySettings.ts'
import { type CompanyAccess, useCompanyAccess } from './settings/useCompanyAccess.ts'
import { useEquitySettings } from './settings/useEquitySettings.ts'

/** What every equity screen stands in: one company, how it writes figures, and what the user may do. */
export interface Equity {
  company: EquityCompany
  companyId: string
  companies: EquityCompany[]
  /** Opens another company, and a place in it where one is given. */
  selectCompany: (id: string, place?: string) => void
  settings: EquitySettings
  format: ReturnType<typeof useRegionFormatters>
  /** May change records. The database decides again; this only spares people a refusal. */
  canEdit: boolean
  /** Full access: the audit trail, undoing transactions, and who may see what. */
  hasFullAccess: boolean
  /** The level that the company holds this person to; none with full access. */
  restriction: CompanyAccess['restriction']
  /** Opens a place such as "grants/exercises". */
  navigate: (path: string) => void
}

const EquityContext = createContext<Equity | undefined>(undefined)

export function useEquity(): Equity {
  const equity = useContext(EquityContext)
  if (!equity) throw new Error('useEquity must be used within an EquityProvider')
  return equity
}

const liveTables = [
  'sharewick_shareholders',
  'sharewick_share_classes',
  'sharewick_funding_rounds',
  'sharewick_transactions',
  'sharewick_option_grants',
  'sharewick_safes',
  'sharewick_warrants',
  'sharewick_notifications',
  'sharewick_audit_log',
  'sharewick_safe_conversion_requests',
  'sharewick_board_consents',
  'sharewick_exercise_requests',
  'sharewick_valuations',
  'sharewick_snapshots',
  'sharewick_fmv_runs',
] as const

/** Kept by the workspace's HR records, which many companies may share. */
const liveStaff = ['crewden_employees'] as const

interface EquityProviderProps {
  company: EquityCompany
  companies: EquityCompany[]
  selectCompany: Equity['selectCompany']
  children: ReactNode
}

export function EquityProvider({
  company,
  companies,
  selectCompany,
  children,
}: EquityProviderProps) {
  const { currentWorkspace } = useWorkspace()
  const navigate = useOpenPlace()
  const { settings } = useEquitySettings(company.id)
  const { restriction } = useCompanyAccess(company.id)
  const regional = useRegionFormatters(settings)
  const { money } = useNotation()
  // Whole amounts stand as in the other apps; the short ones follow the region, with its lakhs and crores.
  const format = useMemo(
    () =>
      settings.display.compactNumbers
        ? regional
        : {
            ...regional,
            formatCurrency: (amount: number, own?: string | null) =>
              money(amount, own ?? settings.currency),
          },
    [regional, money, settings],
  )
  useLiveRows(liveTables, 'company_id', company.id)
  useLiveRows(liveStaff, 'workspace_id', company.workspace_id)

  const canEdit =
    reaches(currentWorkspace?.role, 'editor') && (!restriction || restriction === 'editor')
  const equity = useMemo(
    () => ({
      company,
      companyId: company.id,
      companies,
      selectCompany,
      settings,
      format,
      canEdit,
      hasFullAccess: !restriction,
      restriction,
      navigate,
    }),
    [company, companies, selectCompany, settings, format, canEdit, restriction, navigate],
  )
  return <EquityContext value={equity}>{children}</EquityContext>
}
