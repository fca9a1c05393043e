import { useSyncExternalStore } from 'react'

interface DeviceRecordOptions<T> {
  /** Its key in the local storage. */
  key: string
  /** Makes a whole record of what was stored; of nothing, too. */
  read: (stored: unknown) => T
  onLoadFailure?: (error: unknown, stored: string | null) => void
  onSaveFailure?: (error: unknown) => void
}

export interface DeviceRecord<T> {
  get: () => T
  set: (next: T) => void
  subscribe: (listener: () => void) => () => void
}

/**
 * A record that this device keeps and several screens share: what one changes, the others show, in other
 * windows, too. Without storage it lasts as long as the page.
 */
export function deviceRecord<T>({
  key,
  read,
  onLoadFailure,
  onSaveFailure,
}: DeviceRecordOptions<T>): DeviceRecord<T> {
  const listeners = new Set<() => void>()
  let held: { stored: string | null; value: T } | undefined

  const tell = () => {
    for (const listener of listeners) listener()
  }
  const get = () => {
    let stored: string | null = null
    try {
      stored = localStorage.getItem(key)
      if (held?.stored === stored) return held.value
      held = { stored, value: read(stored === null ? undefined : JSON.parse(stored)) }
    } catch (error) {
      if (!held || held.stored !== stored) {
        onLoadFailure?.(error, stored)
        held = { stored, value: read(undefined) }
      }
    }
    return held.value
  }
  return {
    get,
    set(value) {
      const text = JSON.stringify(value)
      let stored = held?.stored ?? null
      try {
        localStorage.setItem(key, text)
        stored = text
      } catch (error) {
        onSaveFailure?.(error)
      }
      held = { stored, value }
      tell()
    },
    subscribe(listener) {
      const follow = (event: StorageEvent) => {
        if (event.key === key || event.key === null) listener()
      }
      listeners.add(listener)
      addEventListener('storage', follow)
      return () => {
        listeners.delete(listener)
        removeEventListener('storage', follow)
      }
    },
  }
}

export const useDeviceRecord = <T>(record: DeviceRecord<T>): T =>
  useSyncExternalStore(record.subscribe, record.get)
