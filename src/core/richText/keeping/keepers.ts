import { readStored } from '#core/frame/useStoredValue.ts'
import { isObject } from '#lib/read.ts'
import {
  type Draft,
  keepText,
  type StoredText,
  type TextKeeper,
  type TextStore,
} from './keepText.ts'

/** The record whose text is kept. */
interface Owner {
  id: string
  workspace_id: string
}

function readDraft(key: string): Draft | undefined {
  const stored = readStored(key)
  return isObject(stored) && isObject(stored.typed) ? (stored as unknown as Draft) : undefined
}

function writeDraft(key: string, draft: Draft | undefined) {
  try {
    if (draft) localStorage.setItem(key, JSON.stringify(draft))
    else localStorage.removeItem(key)
  } catch {
    // Storage may be full or switched off; the text is still here and is tried again.
  }
}

/**
 * The keepers of an app's texts: one for each that is open, or was left before it could be stored. What
 * could not be stored before the window closed waits on this device, under its writer's name, and is
 * sent when they are back. `place` is the app's own part of the key on the device.
 */
export function openKeepers(place: string, storeOf: (owner: Owner) => TextStore) {
  const keepers = new Map<string, TextKeeper>()
  const keyOf = (userId: string, { id, workspace_id }: Owner) =>
    `${place}/${userId}/${workspace_id}/${id}`

  function keeperOf(owner: Owner, stored: StoredText, userId: string): TextKeeper {
    const key = keyOf(userId, owner)
    const known = keepers.get(key)
    if (known) return known
    const keeper = keepText(readDraft(key) ?? stored, storeOf(owner))
    keepers.set(key, keeper)
    keeper.subscribe(() => {
      const { status } = keeper.state()
      if (status === 'failed') writeDraft(key, keeper.draft())
      if (status !== 'saved') return
      writeDraft(key, undefined)
      if (!keeper.isOpen()) keepers.delete(key)
    })
    return keeper
  }

  // The last request may not get out of a page that closes.
  window.addEventListener('pagehide', () => {
    for (const [key, keeper] of keepers) {
      const draft = keeper.draft()
      if (draft) writeDraft(key, draft)
      void keeper.flush()
    }
  })

  return {
    keeperOf,
    /** Sends what waits on this device since the last visit. */
    sendDrafts(workspaceId: string, userId: string): void {
      const start = keyOf(userId, { id: '', workspace_id: workspaceId })
      for (const key of Object.keys(localStorage).filter((name) => name.startsWith(start))) {
        const draft = readDraft(key)
        const owner = { id: key.slice(start.length), workspace_id: workspaceId }
        if (draft) void keeperOf(owner, draft, userId).flush()
      }
    },
  }
}
