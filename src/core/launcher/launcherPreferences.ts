import { isObject, readList, readNumber, readObject } from '#lib/read.ts'
import type { LauncherCollection, LauncherFolder } from './folders.ts'
import { configGroups, defaultConfig, type LauncherConfig } from './launcherConfig.ts'

export interface SettingsPreset {
  id: string
  name: string
  config: LauncherConfig
  createdAt: number
}

export interface LauncherAnalytics {
  /** Milliseconds; 0 when no app has been opened yet. */
  firstLaunchDate: number
  appUsage: Record<string, { count: number; lastUsed: number }>
}

/** Everything that one person has arranged in the launcher. */
export interface LauncherPreferences {
  config: LauncherConfig
  /** App ids in the user's order. */
  favorites: string[]
  folders: LauncherFolder[]
  collections: LauncherCollection[]
  customPresets: SettingsPreset[]
  analytics: LauncherAnalytics
  cloudSyncEnabled: boolean
  /** When something was last arranged, in milliseconds; opening apps doesn't count. */
  changedAt: number
}

export const defaultPreferences: LauncherPreferences = {
  config: defaultConfig,
  favorites: [],
  folders: [],
  collections: [],
  customPresets: [],
  analytics: { firstLaunchDate: 0, appUsage: {} },
  cloudSyncEnabled: false,
  changedAt: 0,
}

const listOfGroups = (value: unknown) =>
  readList(value).filter((group) => isObject(group) && Array.isArray(group.appIds))

/** What is stored wins over a default, whatever its value; the groups are completed one by one. */
export function completeConfig(stored: unknown): LauncherConfig {
  const kept = readObject(stored)
  const groups = configGroups.map((group) => [
    group,
    { ...defaultConfig[group], ...readObject(kept[group]) },
  ])
  return { ...defaultConfig, ...kept, ...Object.fromEntries(groups) }
}

/** Stored preferences with every field that was added since they were written. */
export function completePreferences(stored: unknown): LauncherPreferences {
  const kept = readObject(stored)
  const analytics = readObject(kept.analytics)
  return {
    ...defaultPreferences,
    ...kept,
    config: completeConfig(kept.config),
    favorites: readList(kept.favorites),
    folders: listOfGroups(kept.folders),
    collections: listOfGroups(kept.collections),
    customPresets: readList(kept.customPresets),
    analytics: {
      ...defaultPreferences.analytics,
      ...analytics,
      appUsage: readObject(analytics.appUsage),
    },
    changedAt: readNumber(kept.changedAt, 0),
  } as LauncherPreferences
}

/** Each person who uses this machine has an arrangement of their own. */
export const storageKey = (userId = 'nobody') => `orvane-launcher-${userId}`

export function loadLauncherPreferences(userId?: string): LauncherPreferences {
  try {
    const stored = localStorage.getItem(storageKey(userId))
    return stored === null ? defaultPreferences : completePreferences(JSON.parse(stored))
  } catch {
    return defaultPreferences
  }
}

export function saveLauncherPreferences(preferences: LauncherPreferences, userId?: string): void {
  try {
    localStorage.setItem(storageKey(userId), JSON.stringify(preferences))
  } catch {
    // Without storage the arrangement lasts as long as the page.
  }
}
