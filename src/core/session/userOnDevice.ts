import type { User } from '@supabase/supabase-js'
import { supabase } from '#core/data/client.ts'
import { readStored, writeStored } from '#core/frame/useStoredValue.ts'
import { isObject, readObject } from '#lib/read.ts'

/**
 * Who signed in on this device and hasn't left. The session itself may have ended: without a connection it can't be
 * renewed, and the client library tries for half a minute before it says so.
 */
export function userOnDevice(): User | undefined {
  // Pieces of the kit are also shown without a backend.
  const { storageKey = '' } = (supabase?.auth ?? {}) as unknown as { storageKey?: string }
  const { user } = readObject(readStored(storageKey))
  return isObject(user) && typeof user.id === 'string' ? (user as unknown as User) : undefined
}

/**
 * The key of what a person keeps on this device: whoever signs in after them finds their own there. What was kept
 * before keys had owners goes to the first who looks.
 */
export function ownKey(name: string): string {
  const { id } = userOnDevice() ?? {}
  if (!id) return name
  const own = `${name}/${id}`
  const before = readStored(name)
  if (before) {
    writeStored(name, undefined)
    if (!readStored(own)) writeStored(own, before)
  }
  return own
}
