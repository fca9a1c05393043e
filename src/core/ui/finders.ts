import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import type { Command } from './commands.ts'

/** Something that was found, to be opened. */
export interface Found extends Pick<Command, 'id' | 'label' | 'icon' | 'run'> {
  /** The words around those that were looked for. */
  detail?: string
  /** A day or moment that it is about. */
  date?: string
}

/** Looks for what the page doesn't hold, such as the words of all texts. */
export interface Finder {
  /** The heading of what it finds. */
  group: string
  find: (words: string[], signal: AbortSignal) => Promise<Found[]>
}

const offers = new Set<() => Finder>()
const listeners = new Set<() => void>()
const tellAll = () => {
  for (const listener of listeners) listener()
}

export const offeredFinders = (): Finder[] => [...offers].map((offer) => offer())

/** Lets the palette look there as well for as long as the screen is mounted. */
export function useFinder(finder: Finder): void {
  const latest = useRef(finder)
  useLayoutEffect(() => {
    latest.current = finder
  })
  useEffect(() => {
    const offer = () => latest.current
    offers.add(offer)
    tellAll()
    return () => {
      offers.delete(offer)
      tellAll()
    }
  }, [])
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Whether the palette finds anything beside places and commands. */
export const useHasFinders = (): boolean => useSyncExternalStore(subscribe, () => offers.size > 0)
