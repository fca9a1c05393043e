import { type RefObject, useEffect, useRef } from 'react'

/**
 * Goes on in the new screen where the button that opened it went with the old one: else the keyboard would
 * start over at the top of the window.
 */
export function useFocusAfterMoving(main: RefObject<HTMLElement | null>, place: string) {
  const former = useRef(place)
  useEffect(() => {
    if (former.current === place) return
    former.current = place
    const takeLost = () => {
      if (document.activeElement === document.body) main.current?.focus({ preventScroll: true })
    }
    takeLost()
    // The old screen may stay until the code of the new one is there.
    const later = setTimeout(takeLost, 200)
    return () => clearTimeout(later)
  }, [main, place])
}
