import type { LauncherPreferences } from './launcherPreferences.ts'

type Preferences = LauncherPreferences

const united = <T extends { id: string }>(first: T[], second: T[]): T[] => [
  ...first,
  ...second.filter((item) => !first.some(({ id }) => id === item.id)),
]

/** The cloud copy with the apps that were opened here since. */
function withLaterUse(cloud: Preferences, local: Preferences): Preferences {
  const { appUsage: known, firstLaunchDate } = cloud.analytics
  const later = Object.entries(local.analytics.appUsage).filter(
    ([id, { lastUsed }]) => lastUsed > (known[id]?.lastUsed ?? 0),
  )
  if (later.length === 0) return cloud
  return {
    ...cloud,
    analytics: {
      firstLaunchDate: firstLaunchDate || local.analytics.firstLaunchDate,
      appUsage: { ...known, ...Object.fromEntries(later) },
    },
  }
}

/**
 * What both sides go on with. `common` is the date of the arrangement that this device and the cloud
 * last shared, 0 when they never did. If one side was rearranged since, it counts. If both were, the
 * later settings hold, and nothing that was made on either side is lost.
 */
export function mergeCloudCopy(
  local: Preferences,
  cloud: Preferences,
  common: number,
): Preferences {
  if (local.changedAt === common) {
    return cloud.changedAt === common ? withLaterUse(cloud, local) : cloud
  }
  if (cloud.changedAt === common) return local
  const [newer, older] = cloud.changedAt > local.changedAt ? [cloud, local] : [local, cloud]
  return {
    ...newer,
    favorites: [...new Set([...newer.favorites, ...older.favorites])],
    folders: united(newer.folders, older.folders),
    collections: united(newer.collections, older.collections),
    customPresets: united(newer.customPresets, older.customPresets),
    // An arrangement of its own: a third device that knows the newer side still has to take it over.
    changedAt: newer.changedAt + 1,
  }
}
