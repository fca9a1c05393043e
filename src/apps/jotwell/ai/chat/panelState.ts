import { useSyncExternalStore } from 'react'
import { readStored } from '#core/frame/useStoredValue.ts'
import { readBoolean, readObject } from '#lib/read.ts'

export type ChatScope = 'page' | 'workspace'

interface PanelState {
  isOpen: boolean
  /** Whether a chat is being looked for. */
  isSwitching: boolean
  scope: ChatScope
  /** The chat in front, by the id of its page or workspace. */
  threadAt: Readonly<Record<string, string>>
}

const key = 'jotwell.ai.panel'

/** Outside the screens, so that a chat can be chosen before the page that it belongs to opens. */
let state: PanelState = {
  isOpen: readBoolean(readObject(readStored(key)).isOpen, false),
  isSwitching: false,
  scope: 'page',
  threadAt: {},
}
const listeners = new Set<() => void>()

function change(changes: Partial<PanelState>) {
  state = { ...state, ...changes }
  try {
    localStorage.setItem(key, JSON.stringify({ isOpen: state.isOpen }))
  } catch {
    // Without storage it is closed at the next visit.
  }
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const usePanelState = (): PanelState => useSyncExternalStore(subscribe, () => state)

export const setPanelOpen = (isOpen: boolean) => change({ isOpen })
export const setSwitching = (isSwitching: boolean) => change({ isSwitching })
export const setScope = (scope: ChatScope) => change({ scope })

/** The chat of a place, a new one where none was begun or chosen. */
export function threadAt(placeId: string): string {
  const known = state.threadAt[placeId]
  if (known) return known
  const id = crypto.randomUUID()
  // Nobody needs to hear of it: whoever asks gets the same id from now on.
  state = { ...state, threadAt: { ...state.threadAt, [placeId]: id } }
  return id
}

export const beginThread = (placeId: string) =>
  change({ threadAt: { ...state.threadAt, [placeId]: crypto.randomUUID() } })

export function forgetThreads(): void {
  state = { ...state, threadAt: {} }
}

/** Shows a chat in the panel, as soon as its page is open. */
export function openThread(
  thread: { id: string; pageId: string | null },
  workspaceId: string,
): void {
  change({
    isOpen: true,
    scope: thread.pageId ? 'page' : 'workspace',
    threadAt: { ...state.threadAt, [thread.pageId ?? workspaceId]: thread.id },
  })
}
