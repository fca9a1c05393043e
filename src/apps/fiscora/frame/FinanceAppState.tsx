import { useQuery } from '@tanstack/react-query'
import { createContext, type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useAppPlace } from '#core/frame/useAppPlace.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useRequired } from '#core/ui/useRequired.ts'
import { companiesOf } from './companies.ts'

interface FinanceAppState {
  /** The company whose books are open; null while there is none. */
  companyId: string | null
  setCompanyId: (id: string | null) => void
  /** The key of the section in front, as the address names it. */
  activeSection: string
  setActiveSection: (section: string) => void
  /** The panel that the settings show. Set before the section "settings" is opened, or while it is. */
  settingsPanel: string
  setSettingsPanel: (panel: string) => void
  /** In place of the app, a first or a further company is being set up. */
  showOnboarding: boolean
  setShowOnboarding: (shown: boolean) => void
  /** The kind of record that is being created from anywhere. */
  quickCreateTarget: string | null
  setQuickCreateTarget: (kind: string | null) => void
  selectedBankAccountId: string | null
  setSelectedBankAccountId: (id: string | null) => void
  editingLoanId: string | null
  setEditingLoanId: (id: string | null) => void
}

const FinanceAppStateContext = createContext<FinanceAppState | undefined>(undefined)

/** What the finance screens share: the company that is open, the section and what is chosen in it. */
export const useCompanyContext = (): FinanceAppState =>
  useRequired(
    FinanceAppStateContext,
    'useCompanyContext must be used within a FinanceAppStateProvider',
  )

const rememberedKey = (userId: string | undefined) => `fiscora-active-company:${userId}`

/** The company that this device opened last for a user. */
export function rememberedCompany(userId: string | undefined): string | null {
  try {
    return localStorage.getItem(rememberedKey(userId))
  } catch {
    return null
  }
}

/** The company whose books open next. */
export function rememberCompany(userId: string | undefined, companyId: string): void {
  try {
    localStorage.setItem(rememberedKey(userId), companyId)
  } catch {
    // Without storage the choice lasts as long as the page.
  }
}

export function FinanceAppStateProvider({ children }: { children: ReactNode }) {
  const { user } = useAuth()
  const userId = user?.id
  const { data: companies = [] } = useQuery(companiesOf(userId))
  const [chosen, setCompanyId] = useState<string | null>(null)
  const known = (id: string | null) => companies.find((company) => company.id === id)
  // A company that the user has lost, or that was deleted elsewhere, is never the open one.
  // Letters name the company that they are about.
  const [search, setSearch] = useSearchParams()
  const asked = search.get('company')
  useEffect(() => {
    if (!asked || companies.length === 0) return
    if (companies.some(({ id }) => id === asked)) setCompanyId(asked)
    setSearch(
      (now) => {
        now.delete('company')
        return now
      },
      { replace: true },
    )
  }, [asked, companies, setSearch])
  const companyId =
    (known(asked) ?? known(chosen) ?? known(rememberedCompany(userId)) ?? companies[0])?.id ?? null

  useEffect(() => {
    if (companyId) rememberCompany(userId, companyId)
  }, [companyId, userId])

  const { place, open } = useAppPlace('/fiscora', undefined)
  const [activeSection = '', panel] = place.split('/')
  const settingsPanel = useRef('company-profile')
  const shownPanel = activeSection === 'settings' ? panel : undefined
  useEffect(() => {
    if (shownPanel) settingsPanel.current = shownPanel
  }, [shownPanel])

  const [showOnboarding, setShowOnboarding] = useState(false)
  const [quickCreateTarget, setQuickCreateTarget] = useState<string | null>(null)
  const [selectedBankAccountId, setSelectedBankAccountId] = useState<string | null>(null)
  const [editingLoanId, setEditingLoanId] = useState<string | null>(null)

  const state = useMemo(
    () => ({
      companyId,
      setCompanyId,
      activeSection: activeSection || 'dashboard',
      setActiveSection: (section: string) =>
        void open(section === 'settings' ? `settings/${settingsPanel.current}` : section),
      settingsPanel: shownPanel ?? settingsPanel.current,
      setSettingsPanel: (next: string) => {
        settingsPanel.current = next
        if (activeSection === 'settings') void open(`settings/${next}`)
      },
      showOnboarding,
      setShowOnboarding,
      quickCreateTarget,
      setQuickCreateTarget,
      selectedBankAccountId,
      setSelectedBankAccountId,
      editingLoanId,
      setEditingLoanId,
    }),
    [
      companyId,
      activeSection,
      shownPanel,
      open,
      showOnboarding,
      quickCreateTarget,
      selectedBankAccountId,
      editingLoanId,
    ],
  )
  return <FinanceAppStateContext value={state}>{children}</FinanceAppStateContext>
}
