import { allCollections, type LauncherCollection, type LauncherFolder } from './folders.ts'
import type { Catalogue, LauncherApp } from './launcherApps.ts'
import type { LauncherPreferences } from './launcherPreferences.ts'
import { type LauncherView, selectLauncherApps } from './selectLauncherApps.ts'

/** The apps in the places that a person's arrangement gives them. */
export interface LauncherLists {
  catalogue: Catalogue
  /** How many apps stand behind each tab. */
  categoryCounts: Record<keyof Catalogue, number>
  /** What the view narrows its apps to. */
  chosenFolder: LauncherFolder | undefined
  chosenCollection: LauncherCollection | undefined
  /** The apps that the view shows, in order. */
  visibleApps: LauncherApp[]
  favoriteApps: LauncherApp[]
  /** The apps opened last, the latest first. */
  recentApps: LauncherApp[]
}

export function launcherLists(
  catalogue: Catalogue,
  view: LauncherView,
  preferences: LauncherPreferences,
): LauncherLists {
  const { analytics, collections, config, favorites, folders } = preferences
  const counts = Object.entries(catalogue).map(([tab, apps]) => [tab, apps.length])
  const lastUsed = ({ id }: LauncherApp) => analytics.appUsage[id]?.lastUsed ?? 0
  return {
    catalogue,
    categoryCounts: Object.fromEntries(counts) as LauncherLists['categoryCounts'],
    chosenFolder: folders.find(({ id }) => id === view.folderId),
    chosenCollection: allCollections(collections).find(({ id }) => id === view.collectionId),
    visibleApps: selectLauncherApps(catalogue, view, config.behaviorConfig.sortOrder, preferences),
    favoriteApps: favorites.flatMap((id) => catalogue.all.find((app) => app.id === id) ?? []),
    recentApps: catalogue.all
      .filter(lastUsed)
      .sort((a, b) => lastUsed(b) - lastUsed(a))
      .slice(0, 8),
  }
}
