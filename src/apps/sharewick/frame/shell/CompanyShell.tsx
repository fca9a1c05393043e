import { GraduationCap, Settings } from 'lucide-react'
import { useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { Drawer } from '#core/frame/Drawer.tsx'
import { NoticesMenu } from '#core/frame/notices/NoticesMenu.tsx'
import { SearchButton } from '#core/frame/SearchButton.tsx'
import { SubTabBar } from '#core/frame/SubTabBar.tsx'
import { UnsavedChangesGuard } from '#core/frame/UnsavedChangesGuard.tsx'
import { confirmLeave } from '#core/frame/unsavedChanges.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { ViewContent } from '#core/frame/ViewContent.tsx'
import { CommandPalette } from '#core/ui/CommandPalette.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { readBoolean } from '#lib/read.ts'
import { RosterDropTarget } from '../../intake/people/RosterDropTarget.tsx'
import { screenAt } from '../../views.ts'
import { AccountArea } from '../account/AccountArea.tsx'
import { useCompanyNotices } from '../account/useCompanyNotices.ts'
import { useEquity } from '../EquityProvider.tsx'
import { WindowFileDrop } from '../fileDrop/WindowFileDrop.tsx'
import { ShortcutsDialog } from '../keyboard/ShortcutsDialog.tsx'
import { useCommandAnywhere } from '../keyboard/useCommandAnywhere.tsx'
import { useEquityShortcuts } from '../keyboard/useEquityShortcuts.ts'
import { isLearningPath, learningPath } from '../navigation/learningPath.ts'
import { placeOf } from '../navigation/offeredViews.ts'
import { useOfferedViews } from '../navigation/useOfferedViews.ts'
import { usePendingCounts } from '../navigation/usePendingCounts.ts'
import { useViewAddress } from '../navigation/useViewAddress.ts'
import { viewIcons } from '../navigation/viewIcons.ts'
import { AddCompanyDialog } from '../onboarding/AddCompanyDialog.tsx'
import type { CreatedCompany } from '../onboarding/CompanySetup.tsx'
import { InviteToCompany } from '../settings/people/InviteToCompany.tsx'
import { TourBubble } from '../tour/TourBubble.tsx'
import { useTour } from '../tour/TourProvider.tsx'
import { CompanySwitcher } from './CompanySwitcher.tsx'
import { EquityTabBar } from './EquityTabBar.tsx'
import { usePinnedViews } from './pinnedViews.ts'
import { ShellFrame } from './ShellFrame.tsx'
import { Sidebar } from './Sidebar.tsx'
import { groupViews } from './sidebarGroups.ts'
import { useEquityFinders } from './useEquityFinders.ts'
import { useShellCommands } from './useShellCommands.ts'
import { ViewTitle } from './ViewTitle.tsx'

const SettingsPage = lazyView(() => import('../settings/page/EquitySettingsPage.tsx'))
const LearningCentre = screenAt('learn')

const ownTitles: Partial<Record<string, string>> = {
  settings: 'Settings',
  account: 'Your account',
}

interface CompanyShellProps {
  onCompanyCreated: (company: CreatedCompany) => void
}

/** One company's views, each under its address, and everything that leads to them. */
export function CompanyShell({ onCompanyCreated }: CompanyShellProps) {
  const { companyId, companies, selectCompany, navigate, canEdit, format } = useEquity()
  const { startTour } = useTour()
  const followPath = useNavigate()
  const { pathname, key: visit } = useLocation()
  const isLearning = isLearningPath(pathname) && Boolean(LearningCentre)

  const views = useOfferedViews()
  const here = useViewAddress(views, !isLearning)
  const view = isLearning ? undefined : views.find(({ key }) => key === here.view)
  const place = placeOf(here.view, here.subTab)
  const Screen = isLearning ? LearningCentre : screenAt(place)
  const badges = usePendingCounts(view)
  const openIn = (path: string, company: string) => selectCompany(company, path)
  const { notices, open: openNotice, markAllRead } = useCompanyNotices(companies, openIn)

  const { pins, pinOf, unpin } = usePinnedViews(views)
  const [wantsSidebar, setWantsSidebar] = useStoredValue('sharewick-sidebar-open', (stored) =>
    readBoolean(stored, true),
  )
  // In a narrow window it would leave no room for the page: there it opens over it.
  const isNarrow = useMediaQuery('(max-width: 768px)')
  const sidebarIsOpen = wantsSidebar && !isNarrow
  /** The visit over which it was opened: going anywhere closes it. */
  const [drawerAt, setDrawerAt] = useState<string>()
  const toggleSidebar = () => (isNarrow ? setDrawerAt(visit) : setWantsSidebar(!sidebarIsOpen))
  const [layer, setLayer] = useState<'palette' | 'shortcuts' | 'company'>()
  const layerProps = (name: typeof layer) => ({
    open: layer === name,
    onOpenChange: (open: boolean) => setLayer(open ? name : undefined),
  })
  const openShortcuts = () => setLayer('shortcuts')
  const addCompany = async () => {
    if (await confirmLeave()) setLayer('company')
  }

  const { runAnywhere, arrival } = useCommandAnywhere(views, place)
  useEquityFinders(companyId, views)
  const openLearning = () => LearningCentre && followPath(learningPath)
  useShellCommands(views, {
    view: here.view,
    runAnywhere,
    addCompany,
    startTour,
    toggleSidebar,
    openShortcuts,
    openLearning,
  })
  useEquityShortcuts({
    navigateTab: (key) => views.some((offered) => offered.key === key) && navigate(key),
    openAddShareholder: () => runAnywhere('shareholder.add', 'stakeholders'),
    openAddRound: () => runAnywhere('round.add', 'rounds'),
    openAddGrant: () => runAnywhere('grant.add', 'grants'),
    openSettings: () => navigate('settings'),
    openLearning,
    startTour,
    openShortcuts,
  })

  const content = () => {
    if (Screen) return <Screen />
    if (here.view === 'account') {
      return (
        <AccountArea
          panel={here.panel}
          onPanelChange={(panel) => navigate(`account/${panel}`)}
          companies={companies}
          onNavigateTab={openIn}
        />
      )
    }
    return (
      <SettingsPage
        host={{ companyId, onOpenShortcuts: openShortcuts }}
        panel={here.panel}
        onPanelChange={(panel) => navigate(`settings/${panel}`)}
      />
    )
  }

  const sidebar = (
    <Sidebar
      views={views}
      current={isLearning ? 'learn' : here.view}
      top={<CompanySwitcher />}
      pins={pins}
      onOpenPin={navigate}
      onUnpin={unpin}
    />
  )
  const part = view?.subTabs.find(({ slug }) => slug === here.subTab)?.label
  return (
    <ShellFrame
      invite={<InviteToCompany companyId={companyId} />}
      title={
        <ViewTitle
          title={isLearning ? 'Learning center' : (view?.label ?? ownTitles[here.view] ?? '')}
          part={part === view?.label ? undefined : part}
          showsPart={view?.subTabs.length === 1}
          showsCompany={!sidebarIsOpen && !isNarrow}
          pin={view && pinOf(view, here.subTab)}
        />
      }
      sidebar={{
        isOpen: sidebarIsOpen,
        label: isNarrow ? 'Open menu' : undefined,
        toggle: toggleSidebar,
      }}
      search={<SearchButton onClick={() => setLayer('palette')} />}
      buttons={
        <NoticesMenu
          notices={notices}
          onOpen={openNotice}
          onMarkAllRead={markAllRead}
          onShowAll={() => navigate('account/notifications')}
        />
      }
    >
      {sidebarIsOpen && sidebar}
      <Drawer
        label="Sharewick menu"
        open={isNarrow && drawerAt === visit}
        onOpenChange={() => setDrawerAt(undefined)}
      >
        {sidebar}
      </Drawer>
      <main className="flex min-w-0 flex-1 flex-col">
        {!sidebarIsOpen && (
          <EquityTabBar
            view={isLearning ? 'learn' : here.view}
            onViewChange={(key) => (key === 'learn' ? openLearning() : navigate(key))}
            tabs={[
              ...groupViews(views)
                .flatMap((group) => group.views)
                .map(({ key, label }) => ({ key, label, icon: viewIcons[key] })),
              { key: 'learn', label: 'Learning center', icon: GraduationCap },
              { key: 'settings', label: 'Settings', icon: Settings },
            ]}
          />
        )}
        <UnsavedChangesGuard>
          {view && (
            <div className="shrink-0 px-6 pt-4 not-empty:pb-3">
              <SubTabBar
                subTabs={view.subTabs}
                activeSlug={here.subTab}
                onSelect={(slug) => navigate(placeOf(view.key, slug))}
                badges={badges}
                labelOverrides={
                  format.profile.code === 'us' ? {} : { valuations: format.profile.valuationLabel }
                }
              />
            </div>
          )}
          <ViewContent place={isLearning ? learningPath : place} hasMargins={view !== undefined}>
            {content()}
            {arrival}
          </ViewContent>
        </UnsavedChangesGuard>
      </main>
      <CommandPalette {...layerProps('palette')} />
      <ShortcutsDialog {...layerProps('shortcuts')} />
      <AddCompanyDialog {...layerProps('company')} onCreated={onCompanyCreated} />
      {canEdit && <RosterDropTarget />}
      <WindowFileDrop isBlocked={!canEdit || layer !== undefined} />
      <TourBubble />
    </ShellFrame>
  )
}
