import { useSyncExternalStore } from 'react'
import { type Day, localToday } from '#lib/day.ts'
import { dayIn } from '#lib/zone.ts'

function eachMinute(tell: () => void) {
  const timer = setInterval(tell, 60_000)
  // A device that slept has missed them.
  document.addEventListener('visibilitychange', tell)
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', tell)
  }
}

/** Today in a zone, or on this device: also the next morning, in a window that stood open all night. */
export const useToday = (zone?: string): Day =>
  useSyncExternalStore(eachMinute, () => (zone ? dayIn(zone) : localToday()))
