import { LayoutGrid } from 'lucide-react'
import {
  createContext,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react'
import { useNavigate } from 'react-router'
import { suiteApps, whenIdle } from '#core/apps/suiteApps.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { useAppOrder, useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { recordLaunch } from './arrange.ts'
import { allCollections, type LauncherCollection, type LauncherFolder } from './folders.ts'
import { buildCatalogue, type Catalogue, type LauncherApp } from './launcherApps.ts'
import type { LauncherPreferences } from './launcherPreferences.ts'
import { createSoundPlayer, tap } from './launcherSounds.ts'
import { bindOperations, type Operations } from './operations.ts'
import { type LauncherView, selectLauncherApps } from './selectLauncherApps.ts'
import { useLauncherPreferences } from './useLauncherPreferences.ts'
import { type SyncStatus, useSwitcherPreferencesSync } from './useSwitcherPreferencesSync.ts'

const loadOverlay = () => import('./LauncherOverlay.tsx')
const LauncherOverlay = lazy(loadOverlay)

export interface AppLauncherState extends Operations, LauncherPreferences {
  isOpen: boolean
  /** Shows the launcher over the page. */
  openLauncher: () => void
  closeLauncher: () => void
  /** Opens an app and counts it. */
  launch: (appId: string) => void

  catalogue: Catalogue
  /** How many apps stand behind each tab. */
  categoryCounts: Record<keyof Catalogue, number>
  view: LauncherView
  changeView: (change: Partial<LauncherView>) => void
  /** What the view narrows its apps to. */
  chosenFolder: LauncherFolder | undefined
  chosenCollection: LauncherCollection | undefined
  /** The apps that the view shows, in order. */
  visibleApps: LauncherApp[]
  favoriteApps: LauncherApp[]
  /** The apps opened last, the latest first. */
  recentApps: LauncherApp[]

  toggleCloudSync: () => void
  syncStatus: SyncStatus
  lastSyncedAt: string | undefined
  syncNow: () => Promise<void>
}

const AppLauncherContext = createContext<AppLauncherState | undefined>(undefined)

export function useAppLauncher(): AppLauncherState {
  const state = useContext(AppLauncherContext)
  if (!state) throw new Error('useAppLauncher must be used within an AppLauncherProvider')
  return state
}

/** What is shown of the preferences: the apps in their places. */
function useAppLists(preferences: LauncherPreferences, view: LauncherView) {
  const { appOrder } = useAppOrder()
  const { isSuperAdmin } = useSuperAdmin()
  const catalogue = useMemo(
    () => buildCatalogue(suiteApps(), appOrder, isSuperAdmin),
    [appOrder, isSuperAdmin],
  )
  return useMemo(() => {
    const { all } = catalogue
    const counts = Object.entries(catalogue).map(([tab, apps]) => [tab, apps.length])
    const { folders, collections, analytics } = preferences
    const { appUsage } = analytics
    const lastUsed = ({ id }: LauncherApp) => appUsage[id]?.lastUsed ?? 0
    return {
      catalogue,
      categoryCounts: Object.fromEntries(counts) as AppLauncherState['categoryCounts'],
      chosenFolder: folders.find(({ id }) => id === view.folderId),
      chosenCollection: allCollections(collections).find(({ id }) => id === view.collectionId),
      visibleApps: selectLauncherApps(
        catalogue,
        view,
        preferences.config.behaviorConfig.sortOrder,
        preferences,
      ),
      favoriteApps: preferences.favorites.flatMap((id) => all.find((app) => app.id === id) ?? []),
      recentApps: all
        .filter(lastUsed)
        .sort((a, b) => lastUsed(b) - lastUsed(a))
        .slice(0, 8),
    }
  }, [catalogue, view, preferences])
}

const startView: LauncherView = {
  tab: 'all',
  folderId: undefined,
  collectionId: undefined,
  search: '',
}

/** What the launcher changes of its view when it opens. */
export const openingView = (keepView: boolean): Partial<LauncherView> =>
  keepView ? { search: '' } : startView

/** The launcher's state for the whole page, and the launcher itself, which any screen can open. */
export function AppLauncherProvider({ children }: { children: ReactNode }) {
  const { user } = useAuth()
  const navigate = useNavigate()
  const [preferences, change] = useLauncherPreferences(user?.id)
  const [view, setView] = useState(startView)
  /** Undefined until the launcher is first asked for: its code loads then. */
  const [open, setOpen] = useState<boolean>()
  const isOpen = open === true
  const lists = useAppLists(preferences, view)

  const changeView = useCallback(
    (next: Partial<LauncherView>) => setView((now) => ({ ...now, ...next })),
    [],
  )
  const onMerge = useCallback((merged: LauncherPreferences) => change(() => merged), [change])
  const { scheduleSync, syncNow, syncStatus, lastSyncedAt } = useSwitcherPreferencesSync({
    enabled: preferences.cloudSyncEnabled === true,
    preferences,
    onMerge,
  })
  useEffect(() => scheduleSync(preferences), [scheduleSync, preferences])

  const { feedbackConfig, behaviorConfig } = preferences.config
  const hasChoice = lists.catalogue.all.length > 1 && Boolean(user)
  const actions = useMemo(() => {
    const play = createSoundPlayer(feedbackConfig)
    return {
      ...bindOperations(change),
      openLauncher: () => {
        // Where the launcher is already on the page, a second one would only hide it.
        const search = document.querySelector<HTMLElement>('[data-launcher] input')
        if (search) return search.focus()
        changeView(openingView(behaviorConfig.keepView))
        setOpen(true)
        play('open')
      },
      closeLauncher: () => {
        setOpen(false)
        play('close')
      },
      launch: (appId: string) => {
        const app = suiteApps().find(({ id }) => id === appId)
        if (!app) return
        change(recordLaunch(appId, Date.now()))
        play('select')
        tap(feedbackConfig)
        setOpen((now) => now && false)
        navigate(app.route)
      },
      toggleCloudSync: () => change((now) => ({ ...now, cloudSyncEnabled: !now.cloudSyncEnabled })),
    }
  }, [change, changeView, navigate, feedbackConfig, behaviorConfig])

  // The overlay is at hand when its shortcut is pressed, but never in the way of the first screen.
  useEffect(() => {
    if (hasChoice) whenIdle(() => loadOverlay().catch(() => {}))
  }, [hasChoice])

  useCommands([
    {
      id: 'launcher.open',
      label: 'Open another app',
      icon: LayoutGrid,
      shortcut: '⌘J',
      group: 'Apps',
      available: hasChoice,
      run: actions.openLauncher,
    },
  ])

  const state = useMemo(
    () => ({
      ...preferences,
      ...lists,
      ...actions,
      view,
      changeView,
      isOpen,
      syncNow,
      syncStatus,
      lastSyncedAt,
    }),
    [preferences, lists, actions, view, changeView, isOpen, syncNow, syncStatus, lastSyncedAt],
  )
  return (
    <AppLauncherContext value={state}>
      {children}
      <Suspense>{open !== undefined && <LauncherOverlay />}</Suspense>
    </AppLauncherContext>
  )
}
