import { type DBSchema, type IDBPDatabase, openDB } from 'idb'

/** A recording on this device, from its first second until it is stored. */
export interface Take {
  id: string
  userId: string
  workspaceId: string
  title: string
  meetingId: string | null
  bookingId?: string | null
  isPrivate: boolean
  mimeType: string
  startedAt: string
  /** Counted while it was recorded. */
  seconds: number
}

interface Takes extends DBSchema {
  takes: { key: string; value: Take }
  /** One second each. */
  chunks: { key: [take: string, place: number]; value: Blob }
}

let opened: Promise<IDBPDatabase<Takes>> | undefined

const open = () => {
  opened ??= openDB<Takes>('gatheron-takes', 1, {
    upgrade(db) {
      db.createObjectStore('takes', { keyPath: 'id' })
      db.createObjectStore('chunks')
    },
    blocking: (_, __, { target }) => (target as IDBDatabase).close(),
  })
  return opened
}

const chunksOf = (id: string) => IDBKeyRange.bound([id, 0], [id, Number.MAX_SAFE_INTEGER])

/** Keeps a take's next second, together with how long it is by now. */
export async function keepChunk(take: Take, place: number, chunk: Blob): Promise<void> {
  const tx = (await open()).transaction(['takes', 'chunks'], 'readwrite', { durability: 'strict' })
  await Promise.all([
    tx.objectStore('takes').put(take),
    tx.objectStore('chunks').put(chunk, [take.id, place]),
    tx.done,
  ])
}

/** What somebody has recorded here and not stored yet, the oldest first. */
export async function listTakes(userId: string): Promise<Take[]> {
  const takes = await (await open()).getAll('takes')
  return (
    takes
      .filter((take) => take.userId === userId)
      // Of older ones nobody knows who was to hear them.
      .map((take) => ({ ...take, isPrivate: take.isPrivate ?? true }))
      .sort((a, b) => a.startedAt.localeCompare(b.startedAt))
  )
}

/** All that was kept of a take, as one file. */
export async function readTake({ id, mimeType }: Take): Promise<Blob> {
  return new Blob(await (await open()).getAll('chunks', chunksOf(id)), { type: mimeType })
}

export async function forgetTake(id: string): Promise<void> {
  const tx = (await open()).transaction(['takes', 'chunks'], 'readwrite')
  await Promise.all([
    tx.objectStore('takes').delete(id),
    tx.objectStore('chunks').delete(chunksOf(id)),
    tx.done,
  ])
}

/** So that only one window stores a take, and none that is still being recorded is offered. */
export const lockOf = (id: string): string => `gatheron-take ${id}`

/** Does something with a take, unless another window has it in hand. */
export async function withTake<Result>(
  id: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  if (!navigator.locks) return work()
  return navigator.locks.request(lockOf(id), { ifAvailable: true }, (lock) =>
    lock ? work() : undefined,
  )
}

/** The takes that no window is busy with. */
export async function abandonedTakes(userId: string): Promise<Take[]> {
  const takes = await listTakes(userId)
  const held = new Set((await navigator.locks?.query())?.held?.map(({ name }) => name))
  return takes.filter(({ id }) => !held.has(lockOf(id)))
}
