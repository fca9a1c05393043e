/*
 * Ties the digits 1 to 9 to the places of the app, both as a list of keys to show and as a window
 * listener that calls the given function with the path of the place.
 */
import { useEffect } from 'react'
import type { AppKey } from '#core/frame/KeyList.tsx'
import { isEditable, isOverlayOpen } from '#core/ui/keyboardScope.ts'

/** The places that a digit leads to. */
const places = [
  ['dashboard', 'Dashboard'],
  ['pipeline/board', 'Board of investors'],
  ['pipeline/investors', 'List of investors'],
  ['outreach', 'Outreach'],
  ['updates', 'Investor updates'],
  ['dataroom', 'Data room'],
  ['termsheet', 'Term sheets'],
  ['closing', 'Closing'],
  ['settings', 'Settings'],
] as const

/**
 * Labels and listener count from the same array, so reordering it moves both: "3" stands for index
 * 2, pipeline/investors.
 */
export const viewKeys: readonly AppKey[] = places.map(([, label], i) => ({
  label,
  keys: String(i + 1),
}))

/** A digit opens a place, unless somebody is typing. */
export function useViewKeys(open: (place: string) => void): void {
  useEffect(() => {
    const follow = (event: KeyboardEvent) => {
      const { ctrlKey, metaKey, altKey, shiftKey, defaultPrevented, key, target } = event
      const isTaken = ctrlKey || metaKey || altKey || shiftKey || defaultPrevented
      if (isTaken || isEditable(target) || isOverlayOpen()) return
      // The pattern lets only a single digit from 1 to 9 through, so the index stays within the
      // nine places.
      const place = /^[1-9]$/.test(key) && places[Number(key) - 1]
      if (!place) return
      event.preventDefault()
      open(place[0])
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [open])
}
