/*
 * Keeps whole icon collections in IndexedDB and offers them to components through a hook. On mount
 * the stored records are read into a map in React state, and the lookups answer from that map
 * without touching the database. A download gets the names, has the catalogue load the drawings,
 * writes the record, and only then updates the map. Each component that uses the hook has its own
 * map and progress, so a change made through one doesn't show in another that is already mounted.
 */
import { type DBSchema, openDB } from 'idb'
import { useCallback, useEffect, useState } from 'react'
import { loadCollection, readIconNames } from './catalogue.ts'

export interface CachedCollection {
  id: string
  /** Full names, such as "mdi:home". */
  icons: string[]
  /**
   * Milliseconds, from Date.now(); the age of the record is reckoned from it.
   */
  cachedAt: number
  totalCount: number
}
/**
 * Staleness is worked out when records are loaded and isn't stored with them.
 */
type HeldCollection = CachedCollection & { isStale: boolean }

export interface DownloadProgress {
  collectionId: string
  current: number
  total: number
  status: 'downloading' | 'complete' | 'error'
  error?: string
}

interface Store extends DBSchema {
  collections: { key: string; value: CachedCollection }
}

/**
 * Thirty days in milliseconds, 2,592,000,000. An older record is only marked as stale; it stays
 * usable.
 */
const staleAfter = 30 * 24 * 3600 * 1000

const open = () =>
  openDB<Store>('icon-collections', 1, {
    // Runs only when the browser has no database of this version yet. As the id is the key,
    // putting a collection again replaces its record.
    upgrade: (db) => void db.createObjectStore('collections', { keyPath: 'id' }),
  })

/** A collection's names, as they come along with the page. */
export async function fetchCollectionIcons(
  prefix: string,
  start = 0,
  limit = 64,
): Promise<string[]> {
  const names = (await readIconNames()).get(prefix)
  if (!names) throw new Error('Failed to get collection icons')
  // Past the end this gives a shorter or an empty list: with 100 names, start 64 and limit 64
  // bring the last 36.
  return names.slice(start, start + limit)
}

async function readCollection(prefix: string): Promise<string[]> {
  const names = (await readIconNames()).get(prefix)
  if (!names) throw new Error('Failed to fetch collection')
  // Its drawings, too: without them the names would be of no use away from the network.
  await loadCollection(prefix)
  // A copy of its own, since the catalogue's list is shared and read-only.
  return [...names]
}

/** The collections that this device keeps whole, for where there is no connection. */
export function useIconCache() {
  const [cachedCollections, setCached] = useState<ReadonlyMap<string, HeldCollection>>(new Map())
  const [isInitialized, setInitialized] = useState(false)
  const [downloadProgress, setProgress] = useState<DownloadProgress>()

  useEffect(() => {
    // Turned off on unmount, so that a late answer from the database sets no state.
    let isWanted = true
    const load = async () => {
      try {
        const records = await (await open()).getAll('collections')
        const held = records.map((record): [string, HeldCollection] => [
          record.id,
          { ...record, isStale: Date.now() - record.cachedAt > staleAfter },
        ])
        if (isWanted) setCached(new Map(held))
      } catch (error) {
        console.error('Failed to load icon cache:', error)
      }
      // Set after a failure too: it says that the attempt is over, not that it went well.
      if (isWanted) setInitialized(true)
    }
    void load()
    return () => {
      isWanted = false
    }
  }, [])

  // Shows a final state and takes it away after the delay. The object itself is compared, so every
  // call needs a fresh one.
  const clearLater = useCallback((shown: DownloadProgress, delay: number) => {
    setProgress(shown)
    // A download that began meanwhile goes on being shown.
    setTimeout(() => setProgress((held) => (held === shown ? undefined : held)), delay)
  }, [])

  const downloadCollection = useCallback(
    async (prefix: string): Promise<boolean> => {
      // The total isn't known yet, and no steps between are reported: progress goes from 0
      // straight to complete.
      setProgress({ collectionId: prefix, current: 0, total: 0, status: 'downloading' })
      try {
        const icons = await readCollection(prefix)
        const total = icons.length
        const record = { id: prefix, icons, cachedAt: Date.now(), totalCount: total }
        // Stored before the map changes, so a failed write never shows as a kept collection.
        await (await open()).put('collections', record)
        setCached((held) => new Map(held).set(prefix, { ...record, isStale: false }))
        clearLater({ collectionId: prefix, current: total, total, status: 'complete' }, 2000)
        return true
      } catch (cause) {
        console.error('Failed to download collection:', cause)
        const error = (cause instanceof Error && cause.message) || 'Unknown error'
        clearLater({ collectionId: prefix, current: 0, total: 0, status: 'error', error }, 3000)
        // Failure is told by false and by the progress state; the promise doesn't reject.
        return false
      }
    },
    [clearLater],
  )

  const deleteCollection = useCallback(async (prefix: string) => {
    try {
      await (await open()).delete('collections', prefix)
      // A new map, because React would take the same one, changed in place, for no change.
      setCached((held) => new Map([...held].filter(([id]) => id !== prefix)))
    } catch (error) {
      console.error('Failed to delete cached collection:', error)
    }
  }, [])

  const clearCache = useCallback(async () => {
    try {
      await (await open()).clear('collections')
      setCached(new Map())
    } catch (error) {
      console.error('Failed to clear cache:', error)
    }
  }, [])

  return {
    cachedCollections,
    isInitialized,
    downloadProgress,
    getCachedIcons: (prefix: string) => cachedCollections.get(prefix)?.icons,
    isCached: (prefix: string) => cachedCollections.has(prefix),
    isStale: (prefix: string) => cachedCollections.get(prefix)?.isStale ?? false,
    downloadCollection,
    refreshCollection: downloadCollection,
    deleteCollection,
    clearCache,
    getCacheStats: () => ({
      totalIcons: [...cachedCollections.values()].reduce((sum, held) => sum + held.totalCount, 0),
      collectionsCount: cachedCollections.size,
    }),
  }
}
