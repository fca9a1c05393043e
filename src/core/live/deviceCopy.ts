import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import type { KeptRow } from './keptChange.ts'

interface Copies extends DBSchema {
  /** By list, with the server's mark up to which the copy knows everything. */
  lists: { key: string; value: string }
  /** Some hundred rows each, so that a typed word doesn't write a long list anew. As text, they open faster. */
  parts: { key: [list: string, part: string]; value: string }
  /** What the lists need beside their rows, by its reader and name. */
  answers: { key: string; value: string }
}

let opened: Promise<IDBPDatabase<Copies> | undefined> | undefined

/** Nothing where the browser keeps nothing: lists are then read anew each time. */
function open() {
  opened ??= (async () => {
    if (!('indexedDB' in globalThis)) return undefined
    try {
      return await openDB<Copies>('kept-lists', 2, {
        upgrade(db, before) {
          if (before < 1) {
            db.createObjectStore('lists')
            db.createObjectStore('parts')
          }
          db.createObjectStore('answers')
        },
        // A newer page wants to change it.
        blocking: (_, __, { target }) => (target as IDBDatabase).close(),
      })
    } catch (error) {
      console.error('This device keeps no copies of lists:', error)
      return undefined
    }
  })()
  return opened
}

const partsOf = (list: string) => IDBKeyRange.bound([list], [list, '\uffff'])

/** The part in which a row is kept. Ids are random, so the parts are of one size. */
export const partOf = (id: string): string => id.slice(0, 2)

export async function readCopy<Row extends KeptRow>(
  list: string,
): Promise<{ since: string; rows: Row[] } | undefined> {
  const db = await open()
  if (!db) return undefined
  const tx = db.transaction(['lists', 'parts'])
  const [since, parts] = await Promise.all([
    tx.objectStore('lists').get(list),
    tx.objectStore('parts').getAll(partsOf(list)),
  ])
  return since === undefined
    ? undefined
    : { since, rows: parts.flatMap((part) => JSON.parse(part) as Row[]) }
}

/** Writes some parts of a copy, or all of them, together with the mark. */
export async function writeCopy(
  list: string,
  since: string,
  parts: ReadonlyMap<string, readonly KeptRow[]>,
  isWhole: boolean,
  isOver: () => boolean,
): Promise<void> {
  const db = await open()
  if (!db) return
  if (isWhole) {
    await dropCopy(list)
    // One by one: writing a long list at once would hold up whoever types. Only the mark makes it a copy.
    for (const [part, rows] of parts) {
      if (isOver()) return
      await db.put('parts', JSON.stringify(rows), [list, part])
    }
    await db.put('lists', since, list)
    return
  }
  const tx = db.transaction(['lists', 'parts'], 'readwrite')
  if ((await tx.objectStore('lists').get(list)) === undefined) return
  for (const [part, rows] of parts) {
    void tx.objectStore('parts').put(JSON.stringify(rows), [list, part])
  }
  void tx.objectStore('lists').put(since, list)
  await tx.done
}

/** Where the first rows of a long list lie, which are seen before the others are there. */
export const firstOf = (list: string): string => `${list}/first`

export async function dropCopy(list: string): Promise<void> {
  const db = await open()
  if (!db) return
  const tx = db.transaction(['lists', 'parts', 'answers'], 'readwrite')
  void tx.objectStore('lists').delete(list)
  void tx.objectStore('parts').delete(partsOf(list))
  void tx.objectStore('answers').delete(firstOf(list))
  await tx.done
}

export async function readAnswer(key: string): Promise<unknown> {
  const found = await (await open())?.get('answers', key)
  return found === undefined ? undefined : JSON.parse(found)
}

export async function writeAnswer(key: string, answer: unknown): Promise<void> {
  await (await open())?.put('answers', JSON.stringify(answer), key)
}

/** Everything that is kept here for one person: lists, and what they need beside their rows. */
export async function copiesOf(userId: string): Promise<{ lists: string[]; answers: string[] }> {
  const db = await open()
  if (!db) return { lists: [], answers: [] }
  const own = IDBKeyRange.bound(`${userId}/`, `${userId}/\uffff`)
  const parts = await db.getAllKeys(
    'parts',
    IDBKeyRange.bound([`${userId}/`], [`${userId}/\uffff`]),
  )
  const lists = new Set([...(await db.getAllKeys('lists', own)), ...parts.map(([list]) => list)])
  return { lists: [...lists], answers: await db.getAllKeys('answers', own) }
}

export async function dropAnswer(key: string): Promise<void> {
  await (await open())?.delete('answers', key)
}

/** What one person could read is not there for the next one on this device. */
export async function dropOthersCopies(userId: string | undefined): Promise<void> {
  const db = await open()
  if (!db) return
  const all = await db.getAllKeys('parts')
  const lists = new Set([...(await db.getAllKeys('lists')), ...all.map(([list]) => list)])
  const isOthers = (key: string) => !userId || !key.startsWith(`${userId}/`)
  for (const list of lists) if (isOthers(list)) await dropCopy(list)
  for (const key of await db.getAllKeys('answers')) {
    if (isOthers(key)) await db.delete('answers', key)
  }
}
