import { useCallback, useState } from 'react'

/** The JSON kept under a key on this device; nothing when there is none or it can't be read. */
export function readStored(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return undefined
  }
}

/** Keeps a value under a key on this device, or forgets it. Storage may be full or switched off. */
export function writeStored(key: string, value: unknown): void {
  try {
    if (value === undefined) localStorage.removeItem(key)
    else localStorage.setItem(key, JSON.stringify(value))
  } catch {
    // It lasts as long as the page.
  }
}

/** A choice that this device remembers. Without storage it lasts as long as the page. */
export function useStoredValue<T>(
  key: string,
  read: (stored: unknown) => T,
): [T, (next: T) => void] {
  const [value, setValue] = useState(() => read(readStored(key)))
  const store = useCallback(
    (next: T) => {
      setValue(next)
      writeStored(key, next)
    },
    [key],
  )
  return [value, store]
}
