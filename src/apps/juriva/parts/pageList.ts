/*
 * Keeps lists in memory outside React and tells subscribed components to read again after each
 * write.
 */
import { useSyncExternalStore } from 'react'

/**
 * One shared array, because `useSyncExternalStore` compares snapshots by identity; a fresh `[]` at
 * each read would look like a change and render without end.
 */
const none: never[] = []

/** Small lists, one for each workspace, that outlive their screen and last as long as the page. */
export function pageList<Item extends { id: string }>() {
  const lists = new Map<string, readonly Item[]>()
  const listeners = new Set<() => void>()
  const write = (scope: string, items: readonly Item[]) => {
    lists.set(scope, items)
    for (const tell of listeners) tell()
  }
  const subscribe = (tell: () => void) => {
    listeners.add(tell)
    return () => listeners.delete(tell)
  }
  const of = (scope: string): readonly Item[] => lists.get(scope) ?? none
  return {
    useItems: (scope = '') => useSyncExternalStore(subscribe, () => of(scope)),
    add: (scope: string, item: Item) => write(scope, [...of(scope), item]),
    remove: (scope: string, id: string) =>
      write(
        scope,
        of(scope).filter((item) => item.id !== id),
      ),
  }
}
