import { LayoutGrid } from 'lucide-react'
import {
  createContext,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useEffect,
  useMemo,
  useState,
} from 'react'
import { useNavigate } from 'react-router'
import { suiteApps, whenIdle } from '#core/apps/suiteApps.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { useCommands } from '#core/ui/commands.ts'
import { useRequired } from '#core/ui/useRequired.ts'
import { useAppOrder, useSuperAdmin } from '#core/workspaces/suiteFlags.ts'
import { useOpenApps } from '#core/workspaces/useOpenApps.ts'
import { recordLaunch } from './arrange.ts'
import { buildCatalogue } from './launcherApps.ts'
import { type LauncherLists, launcherLists } from './launcherLists.ts'
import type { LauncherPreferences } from './launcherPreferences.ts'
import { createSoundPlayer, tap } from './launcherSounds.ts'
import { bindOperations, type Operations } from './operations.ts'
import type { LauncherView } from './selectLauncherApps.ts'
import { useLauncherPreferences } from './useLauncherPreferences.ts'
import { type SyncStatus, useSwitcherPreferencesSync } from './useSwitcherPreferencesSync.ts'

const loadOverlay = () => import('./LauncherOverlay.tsx')
const LauncherOverlay = lazy(loadOverlay)

export interface AppLauncherState extends Operations, LauncherPreferences, LauncherLists {
  isOpen: boolean
  /** Shows the launcher over the page. */
  openLauncher: () => void
  closeLauncher: () => void
  /** Opens an app and counts it. */
  launch: (appId: string) => void

  view: LauncherView
  changeView: (change: Partial<LauncherView>) => void

  toggleCloudSync: () => void
  syncStatus: SyncStatus
  lastSyncedAt: string | undefined
  syncNow: () => Promise<void>
}

const AppLauncherContext = createContext<AppLauncherState | undefined>(undefined)

export const useAppLauncher = (): AppLauncherState =>
  useRequired(AppLauncherContext, 'useAppLauncher must be used within an AppLauncherProvider')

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
  const { appOrder } = useAppOrder()
  const { isSuperAdmin } = useSuperAdmin()
  const openApps = useOpenApps()
  const catalogue = useMemo(
    () => buildCatalogue(openApps, appOrder, isSuperAdmin),
    [openApps, appOrder, isSuperAdmin],
  )
  const lists = useMemo(
    () => launcherLists(catalogue, view, preferences),
    [catalogue, view, preferences],
  )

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
  const hasChoice = catalogue.all.length > 1 && Boolean(user)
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
    if (!hasChoice) return
    // A page that waits for its first answers counts as idle, too.
    const timer = setTimeout(() => whenIdle(() => loadOverlay().catch(() => {})), 2000)
    return () => clearTimeout(timer)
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
