import { type ReactNode, useMemo, useState } from 'react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { useLiveRows } from '#core/data/liveRows.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { SearchButton } from '#core/frame/SearchButton.tsx'
import { WindowFrame } from '#core/frame/WindowFrame.tsx'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { useWorkspaceOf } from '#core/workspaces/useWorkspaceOf.ts'
import { fullCapability } from '../access/capabilities.ts'
import { useFinanceRole } from '../access/financeRole.ts'
import { FinanceLoadingState } from '../kit/states.tsx'
import { useLoanLink } from '../lending/useLoanLink.ts'
import { useModulePrefs } from '../modules/modulePrefs.ts'
import { useListDensity } from '../modules/uiPreferences.ts'
import { FinanceNotices } from '../notices/FinanceNotices.tsx'
import { InviteToBooks } from '../security/InviteToBooks.tsx'
import { settingsGroups } from '../settings/FinancePanel.ts'
import { scoreSettingsSearch } from '../settings/scoreSettingsSearch.ts'
import { useSettingsFragment } from '../settings/settingsFragment.ts'
import { settingsPanels } from '../settings/settingsPanels.ts'
import { OnboardingWizard } from '../setup/OnboardingWizard.tsx'
import { RunningTimer } from '../time/RunningTimer.tsx'
import { useWaitingTimesheets } from '../time/useWaitingTimesheets.ts'
import { type Appearance, useAppearance } from './appearance.ts'
import { CompanySwitcher } from './CompanySwitcher.tsx'
import { useCompanyContext } from './FinanceAppState.tsx'
import { useFinanceFormats } from './formats.ts'
import { readAhead } from './readAhead.ts'
import { sectionGroups } from './sectionGroups.ts'
import { appKeys, useFinanceShortcuts } from './shortcuts.ts'
import { useActiveCompany, useCompanies } from './useCompanies.ts'
import { useWaiting } from './waiting.ts'

const liveCompanies = ['ledgra_companies'] as const
const livePreferences = ['ledgra_module_prefs'] as const

const settings = {
  groups: settingsGroups,
  panels: settingsPanels,
  search: (query: string) => scoreSettingsSearch(settingsPanels, query),
  placeholder: 'Search settings...',
}

/** Opens on the user's company; whoever has none sets one up. */
export function FinanceAppRoot() {
  const { activeCompany, query } = useCompanies()
  const { showOnboarding, activeSection } = useCompanyContext()
  const { user } = useAuth()
  useState(() => readAhead(user?.id, activeSection))
  const role = useFinanceRole()
  const appearance = useAppearance(activeCompany)
  useListDensity()
  useSettingsFragment()
  useLiveRows(liveCompanies, 'workspace_id', activeCompany?.workspace_id)
  useLiveRows(livePreferences, 'user_id', user?.id)

  // What was read once stays on screen while it can't be read again.
  const failed = !query.data ? query : !role.capabilities ? role : undefined
  if (failed?.error) {
    return (
      <Waiting>
        <LoadFailure
          title="Your companies could not be loaded."
          error={failed.error}
          onRetry={failed.refetch}
          className="m-auto"
        />
      </Waiting>
    )
  }
  if (!query.data) {
    return (
      <Waiting isPassing>
        <FinanceLoadingState tone="brand" label="Opening your books" />
      </Waiting>
    )
  }
  if (showOnboarding || !activeCompany) return <OnboardingWizard />
  return <FinanceFrame appearance={appearance} />
}

const Waiting = ({ children, ...props }: { isPassing?: boolean; children: ReactNode }) => (
  <WindowFrame {...props} name="Fiscora" mark={<AppIcon appId="fiscora" className="size-5" />}>
    <div className="m-auto">{children}</div>
  </WindowFrame>
)

function FinanceFrame({ appearance }: { appearance: Appearance }) {
  const { companyId } = useCompanyContext()
  const { capabilities } = useFinanceRole()
  const { isVisible, isLoading } = useModulePrefs()
  const formats = useFinanceFormats()
  const waiting = useWaiting()
  const groups = useMemo(() => sectionGroups(isVisible), [isVisible])
  useFinanceShortcuts()
  // Colleagues and rights are those of the company's own workspace.
  useWorkspaceOf(useActiveCompany()?.workspace_id)
  useLoanLink()
  const timesheets = useWaitingTimesheets()
  return (
    <AppFrame
      app="fiscora"
      hasCompanies
      groups={groups}
      settings={settings}
      // Until both are known, nothing shows that would go away again.
      may={(right) =>
        isLoading ? undefined : capabilities?.has(fullCapability(right as 'edit', 'accounting'))
      }
      sidebar={useSidebar(`${companyId} ${appearance.sidebar_default}`, appearance)}
      badges={appearance.sidebar_show_numbers ? { ...waiting, ...timesheets } : undefined}
      keys={appKeys}
      top={<CompanySwitcher />}
      invite={<InviteToBooks />}
      buttons={
        <>
          <span
            title="The currency of these books"
            className="fiscora-topbar-currency mr-2 text-muted-foreground text-xs max-sm:hidden"
          >
            {formats.currency}
          </span>
          <RunningTimer />
          <div className="fiscora-topbar-notifications">
            <FinanceNotices key={companyId} />
          </div>
        </>
      }
      search={
        <div className="fiscora-topbar-search">
          <SearchButton onClick={() => runOffered('palette.open')} />
        </div>
      }
    />
  )
}

/** Begins as the company's appearance says, and stays as the user puts it until that changes. */
function useSidebar(subject: string, { sidebar_default }: Appearance) {
  const [chosen, setChosen] = useState<{ subject: string; isCollapsed: boolean }>()
  const isCollapsed =
    chosen?.subject === subject ? chosen.isCollapsed : sidebar_default === 'collapsed'
  return useMemo(
    () => ({
      mode: isCollapsed ? ('collapsed' as const) : ('expanded' as const),
      label: isCollapsed ? 'Expand sidebar' : 'Collapse sidebar',
      toggle: () => setChosen({ subject, isCollapsed: !isCollapsed }),
    }),
    [subject, isCollapsed],
  )
}
