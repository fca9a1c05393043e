import { useEffect } from 'react'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'

/**
 * Leads to a place with two keys: "g", and within a moment that of the place. Define the places outside the
 * component, so that they stay the same.
 */
export function useGoKeys(
  places: Readonly<Record<string, string>>,
  open: (place: string) => void,
  /** How long "g" waits for the second key, in milliseconds. */
  prefixLife = 800,
): void {
  useEffect(() => {
    let pending: ReturnType<typeof setTimeout> | undefined
    const end = () => {
      clearTimeout(pending)
      pending = undefined
    }
    const follow = (event: KeyboardEvent) => {
      const modified = event.ctrlKey || event.metaKey || event.altKey
      if (modified || event.defaultPrevented || isEditable(event.target) || isOverlayOpen()) return
      const key = event.key.toLowerCase()
      if (pending === undefined) {
        if (key === 'g') pending = setTimeout(end, prefixLife)
        return
      }
      end()
      const place = places[key]
      if (!place) return
      event.preventDefault()
      open(place)
    }
    window.addEventListener('keydown', follow)
    return () => {
      window.removeEventListener('keydown', follow)
      end()
    }
  }, [places, open, prefixLife])
}
