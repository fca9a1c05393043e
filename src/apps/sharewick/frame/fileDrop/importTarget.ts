import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react'

/** Takes files that were dropped on the window or pasted, and opens the import with them. */
export type ImportTarget = (files: File[]) => void

let target: ImportTarget | undefined
const listeners = new Set<() => void>()

function setTarget(next: ImportTarget | undefined) {
  target = next
  for (const listener of listeners) listener()
}

/** Lets the mounted import flow receive files from anywhere in the window. */
export function useImportTarget(open: ImportTarget): void {
  const latest = useRef(open)
  useLayoutEffect(() => {
    latest.current = open
  })
  useEffect(() => {
    setTarget((files) => latest.current(files))
    return () => setTarget(undefined)
  }, [])
}

/** Where files go now; nothing while no import flow is there. */
export const useCurrentImportTarget = () =>
  useSyncExternalStore(
    (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    () => target,
  )
