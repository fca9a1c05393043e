import { type RefCallback, useCallback, useState } from 'react'

/**
 * Whether something has come near the screen, for what costs too much to be read or drawn for a whole long list. Once it has,
 * it stays.
 */
export function useNear(): [place: RefCallback<Element>, isNear: boolean] {
  const [isNear, setNear] = useState(false)
  const place = useCallback((element: Element | null) => {
    if (!element) return
    if (!globalThis.IntersectionObserver) return setNear(true)
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return
        setNear(true)
        observer.disconnect()
      },
      { rootMargin: '400px' },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return [place, isNear]
}
