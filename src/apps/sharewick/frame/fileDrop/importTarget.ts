import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'

/** Takes files that were dropped on the window or pasted, and opens the import with them. */
export type ImportTarget = (files: File[]) => void

/** The one that takes them first stands last. */
let targets: ImportTarget[] = []
const listeners = new Set<() => void>()

function setTargets(next: ImportTarget[]) {
  targets = next
  for (const listener of listeners) listener()
}

/**
 * Lets what is mounted receive files from anywhere in the window. A screen that keeps files itself takes
 * them before the import of lists does.
 */
export function useImportTarget(open: ImportTarget, isOfScreen = false): void {
  const latest = useRef(open)
  useLayoutEffect(() => {
    latest.current = open
  })
  useEffect(() => {
    const own: ImportTarget = (files) => latest.current(files)
    setTargets(isOfScreen ? [...targets, own] : [own, ...targets])
    return () => setTargets(targets.filter((one) => one !== own))
  }, [isOfScreen])
}

/** Where files go now; nothing while no import flow is there. */
export const useCurrentImportTarget = () =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    () => targets.at(-1),
  )
