import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import { useSyncExternalStore } from 'react'
import { toBackendError } from '#core/data/errors.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import { handOver, type LetterFields, uploadFile } from './sendMail.ts'

/**
 * Letters that were written without a connection. They wait on this device, files included, and stay there when their
 * writer signs out: until they have left they are nowhere else.
 */
export interface OutboxItem extends LetterFields {
  id: string
  userId: string
  /** Those that could not be uploaded yet. */
  files: File[]
  /** When it shall leave, if not as soon as it can. */
  sendAt?: Date
  status: 'pending' | 'failed'
  error?: string
  addedAt: number
}

interface Schema extends DBSchema {
  letters: { key: string; value: OutboxItem }
}

let database: Promise<IDBPDatabase<Schema>> | undefined
const open = () => {
  database ??= openDB<Schema>('postara-outbox', 1, {
    upgrade: (db) => void db.createObjectStore('letters', { keyPath: 'id' }),
  })
  return database
}

let items: readonly OutboxItem[] = []
const listeners = new Set<() => void>()
/** Other windows of the app hear of it, too. */
const channel =
  'BroadcastChannel' in globalThis ? new BroadcastChannel('postara-outbox') : undefined
channel?.addEventListener('message', () => void reload())

async function reload(): Promise<void> {
  const userId = userOnDevice()?.id
  const all = await (await open()).getAll('letters')
  items = all.filter((each) => each.userId === userId).sort((a, b) => a.addedAt - b.addedAt)
  for (const listener of listeners) listener()
  window.dispatchEvent(new Event('postara:outbox-changed'))
}

async function change(work: (db: IDBPDatabase<Schema>) => Promise<unknown>): Promise<void> {
  await work(await open())
  await reload()
  channel?.postMessage('changed')
}

export async function enqueue(
  letter: LetterFields,
  files: File[],
  sendAt?: Date,
): Promise<OutboxItem> {
  const item: OutboxItem = {
    ...letter,
    id: crypto.randomUUID(),
    userId: userOnDevice()?.id ?? '',
    files,
    sendAt,
    status: 'pending',
    addedAt: Date.now(),
  }
  await change((db) => db.put('letters', item))
  return item
}

export const removeFromOutbox = (id: string) => change((db) => db.delete('letters', id))
export const retryFromOutbox = async (item: OutboxItem) => {
  await change((db) => db.put('letters', { ...item, status: 'pending' }))
  await flush()
}

let flushing: Promise<{ sent: number; failed: number }> | undefined

/**
 * Hands over what waits, one letter after the other. Each keeps its key: a window that does the same at the same time
 * sends nothing twice. Without a connection all of it goes on waiting.
 */
export function flush(): Promise<{ sent: number; failed: number }> {
  flushing ??= flushAll().finally(() => {
    flushing = undefined
  })
  return flushing
}

async function flushAll() {
  const counts = { sent: 0, failed: 0 }
  await reload()
  for (const item of items.filter(({ status }) => status === 'pending')) {
    const { id, userId, files, sendAt, status: _, error: __, addedAt: ___, ...letter } = item
    try {
      const uploaded = []
      for (const file of files) uploaded.push(await uploadFile(userId, file))
      await handOver(
        { ...letter, attachments: [...letter.attachments, ...uploaded] },
        { later: sendAt },
      )
      await removeFromOutbox(id)
      counts.sent += 1
    } catch (cause) {
      const error = toBackendError(cause)
      if (error.kind === 'network') break
      await change((db) => db.put('letters', { ...item, status: 'failed', error: error.message }))
      counts.failed += 1
    }
  }
  return counts
}

/** Sends what waits as soon as there is a connection, for as long as the app is open. */
export function watchOutbox(
  onDone: (counts: { sent: number; failed: number }) => void,
): () => void {
  const send = () =>
    void flush().then(
      (counts) => counts.sent + counts.failed > 0 && onDone(counts),
      () => {},
    )
  send()
  // A connection may come back without a word.
  const timer = setInterval(
    () => items.some(({ status }) => status === 'pending') && send(),
    20_000,
  )
  window.addEventListener('online', send)
  return () => {
    clearInterval(timer)
    window.removeEventListener('online', send)
  }
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function useOutbox() {
  const held = useSyncExternalStore(subscribe, () => items)
  return {
    items: held,
    pendingCount: held.filter(({ status }) => status === 'pending').length,
    failedCount: held.filter(({ status }) => status === 'failed').length,
  }
}
