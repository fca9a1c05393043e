import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { completePreferences, type LauncherPreferences } from './launcherPreferences.ts'
import { mergeCloudCopy } from './mergeCloudCopy.ts'

export type SyncStatus = 'idle' | 'syncing' | 'synced' | 'offline' | 'error'

const syncDelay = 2000

async function readCopy(userId: string) {
  const row = dataOf(
    await supabase
      .from('choosel_preferences')
      .select('preferences_json, updated_at')
      .eq('user_id', userId)
      .maybeSingle(),
  )
  if (!row?.preferences_json) return undefined
  // A copy exists only where sync is on; taking it over must not turn it off.
  const copy = { ...completePreferences(row.preferences_json), cloudSyncEnabled: true }
  return { copy, updatedAt: row.updated_at }
}

async function writeCopy(userId: string, preferences: LauncherPreferences): Promise<string> {
  const row = {
    user_id: userId,
    preferences_json: preferences as unknown as Json,
    updated_at: new Date().toISOString(),
  }
  dataOf(await supabase.from('choosel_preferences').upsert(row, { onConflict: 'user_id' }))
  return row.updated_at
}

/** The date of the arrangement that this device and the cloud last had in common. */
const commonKey = (userId: string) => `orvane-launcher-common-${userId}`

interface Options {
  enabled: boolean
  preferences: LauncherPreferences
  /** Gets what this device goes on with, when the cloud copy brought something new. */
  onMerge: (preferences: LauncherPreferences) => void
}

/**
 * Keeps a copy of the launcher's preferences in the backend, one per person. Each round reads the
 * copy before it writes, so that no device overwrites an arrangement that it has never seen.
 */
export function useSwitcherPreferencesSync({ enabled, preferences, onMerge }: Options) {
  const { user } = useAuth()
  const userId = enabled ? user?.id : undefined
  const [syncStatus, setSyncStatus] = useState<SyncStatus>('idle')
  const [lastSyncedAt, setLastSyncedAt] = useState<string>()

  const latest = useRef({ userId, preferences, onMerge })
  useLayoutEffect(() => {
    latest.current = { userId, preferences, onMerge }
  })
  /** What both sides hold since the last round. */
  const settled = useRef<LauncherPreferences>(undefined)
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined)
  const rounds = useRef(Promise.resolve())

  const sync = useCallback(async (userId: string) => {
    setSyncStatus('syncing')
    const stored = await readCopy(userId).catch(() => null)
    if (latest.current.userId !== userId) return
    if (stored === null) return setSyncStatus('offline')

    const { preferences: local, onMerge } = latest.current
    const common = Number(localStorage.getItem(commonKey(userId)) ?? 0)
    const merged = stored ? mergeCloudCopy(local, stored.copy, common) : local
    settled.current = merged
    if (merged !== local) {
      latest.current.preferences = merged
      onMerge(merged)
    }
    try {
      const upToDate = merged === stored?.copy
      setLastSyncedAt(upToDate ? stored.updatedAt : await writeCopy(userId, merged))
      localStorage.setItem(commonKey(userId), String(merged.changedAt))
      setSyncStatus('synced')
    } catch {
      settled.current = undefined
      setSyncStatus('error')
    }
  }, [])

  /** One round after the other; none of them fails. */
  const syncNow = useCallback(() => {
    clearTimeout(waiting.current)
    if (userId) rounds.current = rounds.current.then(() => sync(userId))
    return rounds.current
  }, [userId, sync])

  useEffect(() => {
    void syncNow()
    return () => clearTimeout(waiting.current)
  }, [syncNow])

  /** Changes that come quickly after one another end in one round. */
  const scheduleSync = useCallback(
    (changed: LauncherPreferences) => {
      if (!userId) return
      clearTimeout(waiting.current)
      waiting.current = setTimeout(() => {
        if (changed !== settled.current) void syncNow()
      }, syncDelay)
    },
    [userId, syncNow],
  )

  return { syncStatus, lastSyncedAt, scheduleSync, syncNow }
}
