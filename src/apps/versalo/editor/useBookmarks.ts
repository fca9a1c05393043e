import { useMemo } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'

/** Segments that somebody marked to come back to. This device remembers them. */
export function useBookmarks(translationId: string) {
  const [marked, store] = useStoredValue(`versalo-bookmarks/${translationId}`, (stored) =>
    Array.isArray(stored) ? (stored as string[]) : [],
  )
  const bookmarked: ReadonlySet<string> = useMemo(() => new Set(marked), [marked])
  return {
    bookmarked,
    toggleBookmark: (id: string) =>
      store(bookmarked.has(id) ? marked.filter((each) => each !== id) : [...marked, id]),
    clearBookmarks: () => store([]),
  }
}
