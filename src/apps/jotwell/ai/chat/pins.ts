import { useSyncExternalStore } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { readList } from '#lib/read.ts'

/** Pinned chats are kept on this device, so that they are known at once. */
const keyOf = (workspaceId: string) => `jotwell.ai.pins.${workspaceId}`
const cache = new Map<string, readonly string[]>()
const listeners = new Set<() => void>()
const none: readonly string[] = []

/** The ids of a workspace's pinned chats, in the order in which they were pinned. */
export function pinnedThreadIds(workspaceId: string | null | undefined): readonly string[] {
  if (!workspaceId) return none
  const known = cache.get(workspaceId)
  if (known) return known
  const ids = readList(readStored(keyOf(workspaceId))).filter((id) => typeof id === 'string')
  cache.set(workspaceId, ids)
  return ids
}

export function togglePin(workspaceId: string, threadId: string): void {
  const before = pinnedThreadIds(workspaceId)
  const isPinned = before.includes(threadId)
  const ids = isPinned ? before.filter((id) => id !== threadId) : [...before, threadId]
  cache.set(workspaceId, ids)
  try {
    localStorage.setItem(keyOf(workspaceId), JSON.stringify(ids))
  } catch {
    // Storage may be full or switched off; the pin then lasts as long as the page.
  }
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const usePins = (workspaceId: string | null | undefined): readonly string[] =>
  useSyncExternalStore(subscribe, () => pinnedThreadIds(workspaceId))
