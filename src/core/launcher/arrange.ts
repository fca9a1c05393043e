import {
  COLLECTION_LIMIT,
  FOLDER_LIMIT,
  type LauncherCollection,
  type LauncherFolder,
} from './folders.ts'
import type { LauncherConfig } from './launcherConfig.ts'
import {
  completeConfig,
  defaultPreferences,
  type LauncherPreferences,
} from './launcherPreferences.ts'

type Preferences = LauncherPreferences

const toggled = (ids: string[], id: string) =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]

const withFolder = (preferences: Preferences, id: string, change: Partial<LauncherFolder>) => ({
  ...preferences,
  folders: preferences.folders.map((folder) =>
    folder.id === id ? { ...folder, ...change } : folder,
  ),
})

/** Everything that a person can arrange: each gives the next preferences, and changes nothing itself. */
export const arrange = {
  updateConfig: (preferences: Preferences, change: Partial<LauncherConfig>) => ({
    ...preferences,
    config: { ...preferences.config, ...change },
  }),

  setFavorites: (preferences: Preferences, favorites: string[]) => ({ ...preferences, favorites }),
  toggleFavorite: (preferences: Preferences, appId: string) => ({
    ...preferences,
    favorites: toggled(preferences.favorites, appId),
  }),
  clearFavorites: (preferences: Preferences) => ({ ...preferences, favorites: [] }),

  /** Forgets when apps were opened, but not how often. */
  clearRecents: (preferences: Preferences) => ({
    ...preferences,
    analytics: {
      ...preferences.analytics,
      appUsage: Object.fromEntries(
        Object.entries(preferences.analytics.appUsage).map(([id, usage]) => [
          id,
          { ...usage, lastUsed: 0 },
        ]),
      ),
    },
  }),
  clearAnalytics: (preferences: Preferences) => ({
    ...preferences,
    analytics: defaultPreferences.analytics,
  }),

  createFolder: (preferences: Preferences, folder: Omit<LauncherFolder, 'id'>) =>
    preferences.folders.length >= FOLDER_LIMIT
      ? preferences
      : {
          ...preferences,
          folders: [...preferences.folders, { ...folder, id: crypto.randomUUID() }],
        },
  deleteFolder: (preferences: Preferences, id: string) => ({
    ...preferences,
    folders: preferences.folders.filter((folder) => folder.id !== id),
  }),
  updateFolder: withFolder,
  renameFolder: (preferences: Preferences, id: string, name: string) =>
    withFolder(preferences, id, { name }),
  updateFolderIcon: (preferences: Preferences, id: string, icon: string) =>
    withFolder(preferences, id, { icon }),
  updateFolderColor: (preferences: Preferences, id: string, color: string) =>
    withFolder(preferences, id, { color }),
  toggleInFolder: (preferences: Preferences, id: string, appId: string) => ({
    ...preferences,
    folders: preferences.folders.map((folder) =>
      folder.id === id ? { ...folder, appIds: toggled(folder.appIds, appId) } : folder,
    ),
  }),

  createCollection: (
    preferences: Preferences,
    collection: Omit<LauncherCollection, 'id' | 'isPreset' | 'createdAt'>,
  ) =>
    preferences.collections.length >= COLLECTION_LIMIT
      ? preferences
      : {
          ...preferences,
          collections: [
            ...preferences.collections,
            { ...collection, id: crypto.randomUUID(), isPreset: false, createdAt: Date.now() },
          ],
        },
  updateCollection: (
    preferences: Preferences,
    id: string,
    change: Partial<LauncherCollection>,
  ) => ({
    ...preferences,
    collections: preferences.collections.map((collection) =>
      collection.id === id ? { ...collection, ...change } : collection,
    ),
  }),
  deleteCollection: (preferences: Preferences, id: string) => ({
    ...preferences,
    collections: preferences.collections.filter((collection) => collection.id !== id),
  }),

  /** Keeps the present look under a name; an old one of the same name makes way. */
  saveCustomPreset: (preferences: Preferences, name: string) => ({
    ...preferences,
    customPresets: [
      ...preferences.customPresets.filter((preset) => preset.name !== name),
      { id: crypto.randomUUID(), name, config: preferences.config, createdAt: Date.now() },
    ],
  }),
  deleteCustomPreset: (preferences: Preferences, id: string) => ({
    ...preferences,
    customPresets: preferences.customPresets.filter((preset) => preset.id !== id),
  }),
  loadCustomPreset: (preferences: Preferences, id: string) => {
    const preset = preferences.customPresets.find((candidate) => candidate.id === id)
    return preset ? { ...preferences, config: completeConfig(preset.config) } : preferences
  },
}

/** Counts an opened app. This is use, not arrangement, so the arrangement keeps its date. */
export function recordLaunch(preferences: Preferences, appId: string, now: number): Preferences {
  const { firstLaunchDate, appUsage } = preferences.analytics
  return {
    ...preferences,
    analytics: {
      firstLaunchDate: firstLaunchDate || now,
      appUsage: {
        ...appUsage,
        [appId]: { count: (appUsage[appId]?.count ?? 0) + 1, lastUsed: now },
      },
    },
  }
}
