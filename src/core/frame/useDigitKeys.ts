import { useEffect } from 'react'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'
import type { AppKey } from './KeyList.tsx'

/** The places that a digit leads to: the digit, the place, and what the list of keys says of it. */
export type DigitPlaces = readonly (readonly [digit: string, place: string, label: string])[]

/** For the list that "?" shows. */
export const digitKeys = (places: DigitPlaces): AppKey[] =>
  places.map(([keys, , label]) => ({ label, keys }))

/** A digit opens a place, unless somebody is typing. The places stay the same list. */
export function useDigitKeys(places: DigitPlaces, open: (place: string) => void): void {
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      const { ctrlKey, metaKey, altKey, shiftKey, defaultPrevented, key, target } = event
      const isTaken = ctrlKey || metaKey || altKey || shiftKey || defaultPrevented
      if (isTaken || isEditable(target) || isOverlayOpen()) return
      const place = places.find(([digit]) => digit === key)
      if (!place) return
      event.preventDefault()
      open(place[1])
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [places, open])
}
