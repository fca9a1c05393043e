import { allCollections } from './folders.ts'
import type { Catalogue, LauncherApp, LauncherTab } from './launcherApps.ts'
import type { SortOrder } from './launcherConfig.ts'
import type { LauncherPreferences } from './launcherPreferences.ts'
import { scoreAppMatch } from './scoreAppMatch.ts'

export interface LauncherView {
  tab: LauncherTab
  folderId?: string
  collectionId?: string
  search: string
}

function appsOfTab(
  catalogue: Catalogue,
  { tab, folderId }: LauncherView,
  { folders }: LauncherPreferences,
): LauncherApp[] {
  if (tab !== 'folders') return catalogue[tab] ?? catalogue.all
  const shown = folderId ? folders.filter(({ id }) => id === folderId) : folders
  const ids = new Set(shown.flatMap(({ appIds }) => appIds))
  return catalogue.all.filter(({ id }) => ids.has(id))
}

/** Highest first; equal ones keep their order. */
const byHighest = <T>(list: T[], rank: (item: T) => number): T[] =>
  list
    .map((item) => [item, rank(item)] as const)
    .sort((a, b) => b[1] - a[1])
    .map(([item]) => item)

/** The apps to show, in order. A search looks through the whole tab, whatever collection is chosen. */
export function selectLauncherApps(
  catalogue: Catalogue,
  view: LauncherView,
  sortOrder: SortOrder,
  preferences: LauncherPreferences,
): LauncherApp[] {
  const apps = appsOfTab(catalogue, view, preferences)
  if (view.search.trim()) {
    const words = view.search.trim().split(/\s+/)
    // "cap table" means the app that has both, and not the one whose name begins with "cap".
    const score = (app: LauncherApp) =>
      scoreAppMatch(view.search, app) +
      (words.every((word) => scoreAppMatch(word, app) > 0) ? 1000 : 0)
    return byHighest(apps.filter(score), score)
  }

  const { collections, favorites, analytics } = preferences
  const collection = allCollections(collections).find(({ id }) => id === view.collectionId)
  const listed = collection ? apps.filter(({ id }) => collection.appIds.includes(id)) : apps
  const usage = ({ id }: LauncherApp) => analytics.appUsage[id]
  switch (sortOrder) {
    case 'frequency':
      return byHighest(listed, (app) => usage(app)?.count ?? 0)
    case 'recent':
      return byHighest(listed, (app) => usage(app)?.lastUsed ?? 0)
    case 'alphabetical':
      return listed.toSorted((a, b) => a.name.localeCompare(b.name))
    default: {
      const place = new Map(favorites.map((id, i) => [id, favorites.length - i]))
      return byHighest(listed, ({ id }) => place.get(id) ?? 0)
    }
  }
}
