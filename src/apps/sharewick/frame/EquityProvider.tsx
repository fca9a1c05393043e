import { createContext, type ReactNode, useCallback, useContext, useMemo, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { NumberSystemContext } from '#core/ui/NumericInput.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import type { EquityCompany } from '../records/companies.ts'
import { useRegionFormatters } from './format/useRegionFormatters.ts'
import { useOpenPlace } from './navigation/useViewAddress.ts'
import { confirmLeave } from './settings/unsavedChanges.ts'
import { type CompanyAccess, useCompanyAccess } from './settings/useCompanyAccess.ts'
import { useEquitySettings } from './settings/useEquitySettings.ts'

/** What every equity screen stands in: one company, how it writes figures, and what the user may do. */
export interface Equity {
  company: EquityCompany
  companyId: string
  companies: EquityCompany[]
  /** Opens another company, and a place in it where one is given. */
  selectCompany: (id: string, place?: string) => void
  settings: ReturnType<typeof useEquitySettings>['settings']
  isFeatureEnabled: ReturnType<typeof useEquitySettings>['isFeatureEnabled']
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

const companyKey = (workspaceId: string | undefined) => `sharewick-company-${workspaceId}`

/** The company to open when its workspace is entered. */
export const rememberCompany = (workspaceId: string | undefined, companyId: string) =>
  localStorage.setItem(companyKey(workspaceId), companyId)

/** The company chosen last in this workspace on this device, else the first. */
export function useChosenCompany(companies: EquityCompany[]) {
  const { currentWorkspace } = useWorkspace()
  const openPlace = useOpenPlace()
  const [, setChanged] = useState(0)
  const workspaceId = currentWorkspace?.id
  const chosen = localStorage.getItem(companyKey(workspaceId))
  const selectCompany = useCallback(
    async (id: string, place?: string) => {
      if (!(await confirmLeave())) return
      rememberCompany(workspaceId, id)
      setChanged((count) => count + 1)
      if (place) openPlace(place)
    },
    [workspaceId, openPlace],
  )
  return { company: companies.find(({ id }) => id === chosen) ?? companies[0], selectCompany }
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
] as const

interface EquityProviderProps {
  company: EquityCompany
  companies: EquityCompany[]
  selectCompany: Equity['selectCompany']
  navigate: (path: string) => void
  children: ReactNode
}

export function EquityProvider({
  company,
  companies,
  selectCompany,
  navigate,
  children,
}: EquityProviderProps) {
  const companyId = company.id
  const { currentWorkspace } = useWorkspace()
  const { settings, isFeatureEnabled } = useEquitySettings(companyId)
  const { restriction } = useCompanyAccess(companyId)
  const format = useRegionFormatters(settings)
  useLiveRows('sharewick-', liveTables, 'company_id', companyId)

  const canEdit =
    reaches(currentWorkspace?.role, 'editor') && (!restriction || restriction === 'editor')
  const hasFullAccess = !restriction
  const equity = useMemo(
    () => ({
      company,
      companyId,
      companies,
      selectCompany,
      settings,
      isFeatureEnabled,
      format,
      canEdit,
      hasFullAccess,
      restriction,
      navigate,
    }),
    [
      company,
      companyId,
      companies,
      selectCompany,
      settings,
      isFeatureEnabled,
      format,
      canEdit,
      hasFullAccess,
      restriction,
      navigate,
    ],
  )
  return (
    <EquityContext value={equity}>
      <NumberSystemContext value={format.profile.numberSystem}>{children}</NumberSystemContext>
    </EquityContext>
  )
}
