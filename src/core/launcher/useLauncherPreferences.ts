import { useCallback, useEffect, useState } from 'react'
import type { Step } from './arrange.ts'
import {
  loadLauncherPreferences,
  saveLauncherPreferences,
  storageKey,
} from './launcherPreferences.ts'

/** One person's preferences: read from this device at start, written back with every change. */
export function useLauncherPreferences(userId: string | undefined) {
  const load = () => ({ userId, preferences: loadLauncherPreferences(userId), changed: false })
  const [held, setHeld] = useState(load)
  if (held.userId !== userId) setHeld(load())

  const change = useCallback(
    (step: Step) =>
      setHeld((now) => ({ ...now, preferences: step(now.preferences), changed: true })),
    [],
  )

  useEffect(() => {
    if (held.changed) saveLauncherPreferences(held.preferences, held.userId)
  }, [held])

  // Another window of the same person has changed something.
  useEffect(() => {
    const follow = ({ key }: StorageEvent) => {
      if (key !== storageKey(userId)) return
      setHeld({ userId, preferences: loadLauncherPreferences(userId), changed: false })
    }
    window.addEventListener('storage', follow)
    return () => window.removeEventListener('storage', follow)
  }, [userId])

  return [held.preferences, change] as const
}
