import { Settings } from 'lucide-react'
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { appOf } from '#core/apps/suiteApps.ts'
import { CommandPalette } from '#core/ui/CommandPalette.tsx'
import { forgetOtherLists } from '#core/ui/keptInList.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import { ShownTitleContext } from '#core/ui/Page.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { ListSkeleton } from '#core/ui/Skeleton.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import { useOpenApps } from '#core/workspaces/useOpenApps.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { WorkspaceSwitcher } from '#core/workspaces/WorkspaceSwitcher.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { AppSidebar } from './AppSidebar.tsx'
import { type Access, type AppView, landOn, offeredGroups, type ViewGroup } from './appViews.ts'
import { ClosedDoor } from './ClosedDoor.tsx'
import { Drawer } from './Drawer.tsx'
import { FrameTitle } from './FrameTitle.tsx'
import { type AppKey, KeyList } from './KeyList.tsx'
import { NoticesMenu, type NoticesMenuProps } from './notices/NoticesMenu.tsx'
import { TitlePlaceContext } from './OwnTitle.tsx'
import type { Pending } from './PendingCount.tsx'
import { SearchButton } from './SearchButton.tsx'
import { SubTabBar } from './SubTabBar.tsx'
import type { SettingsGroup, SettingsPanel } from './settings/settingsPanels.ts'
import { UnsavedChangesGuard } from './UnsavedChangesGuard.tsx'
import { confirmLeave } from './unsavedChanges.ts'
import { type OwnPlace, useAppPlace } from './useAppPlace.ts'
import { useFocusAfterMoving } from './useFocusAfterMoving.ts'
import { FrameContext } from './useFrame.ts'
import { useFrameCommands } from './useFrameCommands.ts'
import { type SidebarControl, useSidebarMode } from './useSidebarMode.ts'
import { ViewContent } from './ViewContent.tsx'
import { WindowFrame } from './WindowFrame.tsx'

const SettingsPage = lazyView(() => import('./settings/SettingsPage.tsx'))

const settingsView: AppView = {
  key: 'settings',
  label: 'Settings',
  icon: Settings,
  isFull: true,
  isUnlisted: true,
}

interface AppFrameProps {
  /** The app's id; its name, icon and address come from its `app.ts`. */
  app: string
  groups: readonly ViewGroup[]
  /** Stands in the title bar while there is nothing that the views could show. */
  heading?: string
  /** Offered at the foot of the sidebar, each panel under an address of its own. */
  settings?: {
    groups: readonly SettingsGroup[]
    panels: readonly SettingsPanel[]
    search?: (query: string) => readonly { key: string }[]
    /** In the empty search field. */
    placeholder?: string
  }
  /** Answers for the rights that views and panels name; undefined while that isn't known. */
  may?: (right: string) => boolean | undefined
  /** What waits in each view, by its key, and in a tab by "view/tab". */
  badges?: Partial<Record<string, Pending>>
  notices?: NoticesMenuProps
  /** Above the views: a company to choose, or the one thing to begin with. */
  top?: ReactNode
  /** Below the views: the app's own tree of pages or folders. */
  tree?: ReactNode
  /** The app's own search field, in place of the palette's. */
  search?: ReactNode
  /** The app's own buttons in the title bar. */
  buttons?: ReactNode
  /** The app's own entries in the menu of the account. */
  accountItems?: ReactNode
  /** The app's own form to invite people; without one they get a role in the workspace. */
  invite?: ReactNode
  /** For an app with companies and its own way between them, in place of that between workspaces. */
  hasCompanies?: boolean
  /** A panel at the right edge that stays while the views change. */
  aside?: ReactNode
  /** At the lower edge of a narrow window. */
  bottomBar?: ReactNode
  /** For an app that keeps the open place in its own state, and not in the address. */
  at?: OwnPlace
  /** The app's own keys that belong to no command, for the list that "?" shows. */
  keys?: readonly AppKey[]
  /** For an app that keeps the sidebar's state itself. */
  sidebar?: SidebarControl
  /** What the app shows itself, in place of the view's screen. */
  children?: ReactNode
}

/**
 * The frame of an app: title bar, sidebar, palette, settings, and the view that its address names.
 * The app describes its views as data; their screens reach the frame with `useFrame`. So that views
 * have addresses, `app.ts` takes all paths below its route: `paths: ['*']`.
 */
export function AppFrame({
  app: appId,
  groups,
  heading,
  settings,
  may,
  badges = {},
  notices,
  top,
  tree,
  search = <SearchButton onClick={() => runOffered('palette.open')} />,
  buttons,
  accountItems,
  invite,
  hasCompanies = false,
  aside,
  bottomBar,
  at,
  keys = [],
  sidebar: ownSidebar,
  children,
}: AppFrameProps) {
  const { title: name, route, opens } = appOf(appId)
  const { currentWorkspace, workspaces } = useWorkspace()
  /** Shows what a workspace shares. */
  const isShared = opens !== undefined && !hasCompanies
  const isOpen = useOpenApps().some(({ id }) => id === appId)
  const { place, addressOf, open } = useAppPlace(route, at)
  const navigate = useNavigate()
  const main = useRef<HTMLElement>(null)
  useFocusAfterMoving(main, place)
  const isNarrow = useMediaQuery('(max-width: 768px)')
  const storedSidebar = useSidebarMode(appId)
  const { mode, toggle, label } = ownSidebar ?? storedSidebar
  /** The place over which the drawer was opened: going elsewhere closes it. */
  const [drawerAt, setDrawerAt] = useState<string>()
  const [isPaletteOpen, setPaletteOpen] = useState(false)
  const [areKeysShown, setKeysShown] = useState(false)
  const [titlePlace, setTitlePlace] = useState<HTMLElement | null>(null)

  const allows: Access = ({ role, right }) => {
    if (role && !reaches(currentWorkspace?.role, role)) return false
    return right === undefined || (may ? may(right) : false)
  }
  const panels = settings?.panels.filter((panel) => allows(panel)) ?? []
  const offered = offeredGroups(groups, allows)

  const all = panels.length > 0 ? [...groups, { views: [settingsView] }] : groups
  const landing = landOn(all, place, allows)
  const found = typeof landing === 'object' && 'view' in landing ? landing : undefined
  const { view, tab, detail = '' } = found ?? {}
  const current = view?.key ?? ''
  const tabs = offered.flatMap(({ views }) => views).find(({ key }) => key === current)?.tabs ?? []

  const listInFront = view && !view.isUnlisted && !detail ? place : undefined
  useEffect(() => {
    if (listInFront !== undefined) forgetOtherLists()
  }, [listInFront])

  const title = heading ?? tab?.title ?? view?.title ?? view?.label ?? name

  const sidebar = useMemo(
    () => ({ mode, toggle: isNarrow ? () => setDrawerAt(place) : toggle }),
    [mode, toggle, isNarrow, place],
  )
  useFrameCommands({
    groups: offered,
    panels,
    open,
    toggleSidebar: sidebar.toggle,
    showKeys: () => setKeysShown(true),
  })
  const frame = useMemo(
    () => ({ view: current, detail, open, isNarrow, sidebar }),
    [current, detail, open, isNarrow, sidebar],
  )

  /** What is open belongs to the workspace that is left. */
  const leavePlace = async () => {
    if (!(await confirmLeave())) return false
    if (!at) void navigate(route)
    return true
  }

  const navigation = (isCollapsed: boolean) => (
    <AppSidebar
      appId={appId}
      groups={offered}
      current={current}
      badges={badges}
      hasSettings={panels.length > 0}
      addressOf={addressOf}
      onChoose={(to) => {
        setDrawerAt(undefined)
        if (!addressOf(to)) void open(to)
      }}
      isCollapsed={isCollapsed}
      top={
        isShared && workspaces.length > 1 ? (
          <>
            <WorkspaceSwitcher className="mb-1 w-full justify-between px-2" onLeave={leavePlace} />
            {top}
          </>
        ) : (
          top
        )
      }
      tree={tree}
    />
  )

  const screen = () => {
    // Without a workspace there are samples.
    if (isShared && currentWorkspace && !isOpen) return <ClosedDoor view={undefined} />
    if (landing === 'waiting') return <ListSkeleton items={6} showAvatar={false} />
    if (!view) return <ClosedDoor view={'refused' in landing ? landing.refused : undefined} />
    if (view === settingsView) {
      return (
        <SettingsPage
          label={`${name} settings categories`}
          groups={settings?.groups ?? []}
          panels={panels}
          search={settings?.search}
          placeholder={settings?.placeholder}
          panel={detail}
          onPanelChange={(panel) => open(`settings/${panel}`)}
        />
      )
    }
    const Screen = tab?.screen ?? view.screen
    return children ?? (Screen && <Screen />)
  }

  return (
    <FrameContext value={frame}>
      <WindowFrame
        name={name}
        mark={<AppIcon appId={appId} className="size-5" />}
        mainId={`${appId}-main-content`}
        title={<FrameTitle title={title} isShown={!view?.ownsTitle} placeRef={setTitlePlace} />}
        sidebar={{
          isOpen: mode === 'expanded' && !isNarrow,
          label: isNarrow ? 'Open menu' : label,
          toggle: sidebar.toggle,
        }}
        search={search}
        buttons={
          <>
            {buttons}
            {notices && <NoticesMenu {...notices} />}
          </>
        }
        accountItems={accountItems}
        invitingApp={opens && appId}
        invite={invite}
      >
        {isNarrow ? (
          <Drawer
            label={`${name} menu`}
            open={drawerAt === place}
            onOpenChange={() => setDrawerAt(undefined)}
          >
            {navigation(false)}
          </Drawer>
        ) : (
          mode !== 'hidden' && navigation(mode === 'collapsed')
        )}
        <main
          ref={main}
          id={`${appId}-main-content`}
          tabIndex={-1}
          aria-label={view?.label ?? name}
          className="flex min-w-0 flex-1 flex-col outline-none"
        >
          <UnsavedChangesGuard>
            {tabs.length > 1 && (
              <div className="shrink-0 px-6 pt-4 pb-3">
                <SubTabBar
                  subTabs={tabs.map(({ key, label }) => ({ slug: key, label }))}
                  activeSlug={tab?.key}
                  onSelect={(key) => open(`${current}/${key}`)}
                  onNear={(near) => tabs.find(({ key }) => key === near)?.screen.preload?.()}
                  badges={Object.fromEntries(
                    tabs.map(({ key }) => [key, badges[`${current}/${key}`]?.count ?? 0]),
                  )}
                />
              </div>
            )}
            <TitlePlaceContext value={titlePlace}>
              <ViewContent
                key={`${current}/${tab?.key}`}
                place={current}
                subject={detail}
                hasMargins={!view?.isFull}
                isTop={tabs.length <= 1}
                skeleton={view?.skeleton}
              >
                <ShownTitleContext value={view?.ownsTitle ? undefined : title}>
                  {screen()}
                </ShownTitleContext>
              </ViewContent>
            </TitlePlaceContext>
          </UnsavedChangesGuard>
          {isNarrow && bottomBar}
        </main>
        {aside}
      </WindowFrame>
      <CommandPalette open={isPaletteOpen} onOpenChange={setPaletteOpen} />
      <KeyList keys={keys} open={areKeysShown} onOpenChange={setKeysShown} />
    </FrameContext>
  )
}
