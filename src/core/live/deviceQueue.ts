import { readStored } from '#core/frame/useStoredValue.ts'
import { readObject } from '#lib/read.ts'
import { type KeptRow, type PackedWaiting, packed, unpacked, type Waiting } from './keptChange.ts'

/** Names this window. As long as it is open, it alone sends what was written in it. */
export const windowId = crypto.randomUUID()
// Held until the window closes, however it does.
void navigator.locks?.request(`kept-window/${windowId}`, () => new Promise(() => {}))

interface Kept extends PackedWaiting {
  windowId: string
  /** The order in which it was written. */
  at: number
}

const keyOf = (list: string, id: string) => `kept-change/${list}/${id}`
const places = new Map<string, number>()
let latest = 0

/**
 * Keeps a change on the device until it is stored. At once, since the window may be closing. False where there is
 * no room for it: the window then asks before it closes.
 */
export function keepOnDevice<Row extends KeptRow>(list: string, waiting: Waiting<Row>): boolean {
  latest = Math.max(latest + 1, Date.now() * 1000)
  const at = places.get(waiting.id) ?? latest
  places.set(waiting.id, at)
  try {
    const kept: Kept = { ...packed(waiting), windowId, at }
    localStorage.setItem(keyOf(list, waiting.id), JSON.stringify(kept))
    return true
  } catch {
    localStorage.removeItem(keyOf(list, waiting.id))
    return false
  }
}

/** A change that comes of another one is kept in its place. */
export function takePlaceOf(id: string, next: string): void {
  const at = places.get(id)
  if (at !== undefined) places.set(next, at)
}

export function dropFromDevice(list: string, id: string): void {
  places.delete(id)
  localStorage.removeItem(keyOf(list, id))
}

const keysOf = (list: string) =>
  Object.keys(localStorage).filter((key) => key.startsWith(keyOf(list, '')))
const keptOf = (list: string) =>
  keysOf(list)
    .map((key) => readObject(readStored(key)) as unknown as Kept)
    .filter(({ change }) => change)

/** What a window wrote, from now on this window's to send. */
function takeOver<Row extends KeptRow>(list: string, from: string): Waiting<Row>[] {
  const found = keptOf(list).filter((kept) => kept.windowId === from)
  return found
    .sort((a, b) => a.at - b.at)
    .map(({ windowId: _, at, ...kept }) => {
      places.set(kept.id, at)
      const waiting = unpacked<Row>(kept)
      keepOnDevice(list, waiting)
      return waiting
    })
}

/**
 * Hands over what waits for a list on this device: what this window wrote before its user left, what closed windows
 * left, and, whenever one of the others closes, what that one leaves. Settles once the first two are there.
 */
export async function takeFromDevice<Row extends KeptRow>(
  list: string,
  isOpen: () => boolean,
  take: (waiting: Waiting<Row>[]) => void,
): Promise<void> {
  const { locks } = navigator
  for (const writer of new Set(keptOf(list).map((kept) => kept.windowId))) {
    const takeOwn = () => {
      if (isOpen()) take(takeOver(list, writer))
    }
    if (writer === windowId || !locks) {
      takeOwn()
      continue
    }
    const name = `kept-window/${writer}`
    const isClosed = await locks.request(name, { ifAvailable: true }, (lock) => {
      if (lock) takeOwn()
      return lock !== null
    })
    if (!isClosed) void locks.request(name, takeOwn)
  }
}

/** The lists of which somebody's changes wait here. */
export function waitingLists(userId: string): { table: string; scope: string }[] {
  const lists = keysOf(userId).map((key) => key.split('/'))
  const known = new Map(lists.map(([, , table, scope]) => [`${table}/${scope}`, { table, scope }]))
  return [...known.values()] as { table: string; scope: string }[]
}
