import { useSyncExternalStore } from 'react'

const follow = (changed: () => void) => {
  const observer = new MutationObserver(changed)
  observer.observe(document.documentElement, { attributeFilter: ['class'] })
  return () => observer.disconnect()
}
const read = () => document.documentElement.classList.contains('dark')

/** Whether the page is in its dark colours now, also where no account has chosen them. */
export const useIsDark = (): boolean => useSyncExternalStore(follow, read)
