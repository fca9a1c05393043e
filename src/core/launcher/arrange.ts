import {
  COLLECTION_LIMIT,
  FOLDER_LIMIT,
  type LauncherCollection,
  type LauncherFolder,
  toggled,
} from './folders.ts'
import type { LauncherConfig } from './launcherConfig.ts'
import {
  completeConfig,
  defaultPreferences,
  type LauncherPreferences,
} from './launcherPreferences.ts'

/** From the present preferences to the next. */
export type Step = (now: LauncherPreferences) => LauncherPreferences

type Named = { id: string }

const changed = <Item extends Named>(list: Item[], id: string, change: Partial<Item>) =>
  list.map((item) => (item.id === id ? { ...item, ...change } : item))

const without = <Item extends Named>(list: Item[], id: string) =>
  list.filter((item) => item.id !== id)

const updateFolder =
  (id: string, change: Partial<LauncherFolder>): Step =>
  (now) => ({ ...now, folders: changed(now.folders, id, change) })

/** Everything that a person can arrange. */
export const arrange = {
  updateConfig: (change: Partial<LauncherConfig>) => (now) => ({
    ...now,
    config: { ...now.config, ...change },
  }),

  setFavorites: (favorites: string[]) => (now) => ({ ...now, favorites }),
  toggleFavorite: (appId: string) => (now) => ({
    ...now,
    favorites: toggled(now.favorites, appId),
  }),
  clearFavorites: () => (now) => ({ ...now, favorites: [] }),

  /** Forgets when apps were opened, but not how often. */
  clearRecents: () => (now) => {
    const usage = Object.entries(now.analytics.appUsage)
    const appUsage = Object.fromEntries(usage.map(([id, use]) => [id, { ...use, lastUsed: 0 }]))
    return { ...now, analytics: { ...now.analytics, appUsage } }
  },
  clearAnalytics: () => (now) => ({ ...now, analytics: defaultPreferences.analytics }),

  createFolder: (folder: Omit<LauncherFolder, 'id'>) => (now) =>
    now.folders.length >= FOLDER_LIMIT
      ? now
      : { ...now, folders: [...now.folders, { ...folder, id: crypto.randomUUID() }] },
  updateFolder,
  renameFolder: (id: string, name: string) => updateFolder(id, { name }),
  updateFolderIcon: (id: string, icon: string) => updateFolder(id, { icon }),
  updateFolderColor: (id: string, color: string) => updateFolder(id, { color }),
  deleteFolder: (id: string) => (now) => ({ ...now, folders: without(now.folders, id) }),

  createCollection:
    (collection: Omit<LauncherCollection, 'id' | 'isPreset' | 'createdAt'>) => (now) => {
      if (now.collections.length >= COLLECTION_LIMIT) return now
      const own = { id: crypto.randomUUID(), isPreset: false, createdAt: Date.now() }
      return { ...now, collections: [...now.collections, { ...collection, ...own }] }
    },
  updateCollection: (id: string, change: Partial<LauncherCollection>) => (now) => ({
    ...now,
    collections: changed(now.collections, id, change),
  }),
  deleteCollection: (id: string) => (now) => ({
    ...now,
    collections: without(now.collections, id),
  }),

  /** Keeps the present look under a name; an old one of the same name makes way. */
  saveCustomPreset: (name: string) => (now) => ({
    ...now,
    customPresets: [
      ...now.customPresets.filter((preset) => preset.name !== name),
      { id: crypto.randomUUID(), name, config: now.config, createdAt: Date.now() },
    ],
  }),
  deleteCustomPreset: (id: string) => (now) => ({
    ...now,
    customPresets: without(now.customPresets, id),
  }),
  loadCustomPreset: (id: string) => (now) => {
    const preset = now.customPresets.find((candidate) => candidate.id === id)
    return preset ? { ...now, config: completeConfig(preset.config) } : now
  },
} satisfies Record<string, (...args: never[]) => Step>

/** Counts an opened app. This is use, not arrangement, so the arrangement keeps its date. */
export const recordLaunch =
  (appId: string, at: number): Step =>
  (now) => {
    const { firstLaunchDate, appUsage } = now.analytics
    const count = (appUsage[appId]?.count ?? 0) + 1
    return {
      ...now,
      analytics: {
        firstLaunchDate: firstLaunchDate || at,
        appUsage: { ...appUsage, [appId]: { count, lastUsed: at } },
      },
    }
  }
