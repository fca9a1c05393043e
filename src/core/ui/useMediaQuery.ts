import { useSyncExternalStore } from 'react'

/** Whether a media query such as "(prefers-color-scheme: dark)" holds, now and after every change. */
export function useMediaQuery(query: string): boolean {
  return useSyncExternalStore(
    (changed) => {
      const list = matchMedia(query)
      list.addEventListener('change', changed)
      return () => list.removeEventListener('change', changed)
    },
    () => matchMedia(query).matches,
  )
}
