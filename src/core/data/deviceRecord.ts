import { useSyncExternalStore } from 'react'

interface DeviceRecordOptions<T> {
  /** Its key in the local storage. With `ownKey`, everybody on this device has a record of their own. */
  key: string | (() => string)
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
  let held: { key: string; stored: string | null; value: T } | undefined
  const keyNow = () => (typeof key === 'string' ? key : key())

  const tell = () => {
    for (const listener of listeners) listener()
  }
  const get = () => {
    let stored: string | null = null
    const key = keyNow()
    if (held?.key !== key) held = undefined
    try {
      stored = localStorage.getItem(key)
      if (held?.stored === stored) return held.value
      held = { key, stored, value: read(stored === null ? undefined : JSON.parse(stored)) }
    } catch (error) {
      if (!held || held.stored !== stored) {
        onLoadFailure?.(error, stored)
        held = { key, stored, value: read(undefined) }
      }
    }
    return held.value
  }
  return {
    get,
    set(value) {
      const text = JSON.stringify(value)
      const key = keyNow()
      let stored = held?.key === key ? held.stored : null
      try {
        localStorage.setItem(key, text)
        stored = text
      } catch (error) {
        onSaveFailure?.(error)
      }
      held = { key, stored, value }
      tell()
    },
    subscribe(listener) {
      const follow = (event: StorageEvent) => {
        if (event.key === keyNow() || event.key === null) listener()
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
