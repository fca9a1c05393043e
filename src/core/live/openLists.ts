import { supabase } from '#core/data/client.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import { rowPlaces } from '#lib/databases/model.ts'
import type { Refusal } from './asides.ts'
import { dropOthersCopies } from './deviceCopy.ts'
import { waitingLists, windowId } from './deviceQueue.ts'
import type { KeptRow } from './keptChange.ts'
import { openKeptList } from './keptList.ts'
import type { KeptListKind } from './listKind.ts'

export type KeptList<Row extends KeptRow> = ReturnType<typeof openKeptList<Row>>

interface Open {
  userId: string
  list: KeptList<never>
  users: number
  stop?: () => void
}

const open = new Map<string, Open>()
let isFollowed = false

/** What the backend refused in a list that nobody looks at: perhaps no screen leads there any more. */
interface LeftBehind {
  list: KeptList<never>
  refusals: readonly Refusal[]
}

let left: readonly LeftBehind[] = []
const watchers = new Set<() => void>()

/** The same array until something else is left behind, or less. */
export const leftBehind = () => left
export function watchLeftBehind(watcher: () => void): () => void {
  watchers.add(watcher)
  return () => {
    watchers.delete(watcher)
  }
}
function lookAround() {
  const next = [...open.values()].flatMap(({ list, users }) => {
    const { refusals } = list.state()
    // A screen whose list was closed to its reader shows nothing of it.
    return refusals.length > 0 && (users === 0 || !list.isRead()) ? [{ list, refusals }] : []
  })
  if (next.length === left.length && next.every((one, i) => one.refusals === left[i]?.refusals)) {
    return
  }
  left = next
  for (const watcher of watchers) watcher()
}

/**
 * What is sent carries the rights of whoever is signed in, so no list may outlast its person's session, and no copy
 * either: the page calls this at each start, since the person before may have left while no list was open.
 */
export function followSession(): void {
  if (isFollowed) return
  isFollowed = true
  supabase.auth.onAuthStateChange((_, session) => {
    // Without a connection an old session can't be renewed, but its person hasn't left.
    const userId = session?.user.id ?? userOnDevice()?.id
    const ended = [...open].filter(([, each]) => each.userId !== userId)
    const ends = ended.map(([key, each]) => {
      each.stop?.()
      open.delete(key)
      return each.list.end()
    })
    lookAround()
    Promise.all(ends)
      .then(() => dropOthersCopies(userId))
      .catch((error) => console.error('Copies of lists could not be removed:', error))
  })
}

const keyOf = (kind: { table: string }, userId: string, scope: string) =>
  `${userId}/${kind.table}/${scope}`

function openOf<Row extends KeptRow>(kind: KeptListKind<Row>, userId: string, scope: string): Open {
  followSession()
  const key = keyOf(kind, userId, scope)
  let found = open.get(key)
  if (!found) {
    const list = openKeptList(kind, userId, scope) as unknown as KeptList<never>
    found = { userId, list, users: 0 }
    open.set(key, found)
    list.subscribe(lookAround)
  }
  return found
}

/** A person's list, the same object for all who ask. It outlives the screen, so that leaving one loses nothing. */
export const keptListOf = <Row extends KeptRow>(
  kind: KeptListKind<Row>,
  userId: string,
  scope: string,
): KeptList<Row> => openOf(kind, userId, scope).list as unknown as KeptList<Row>

/** Sends what somebody wrote in lists of this kind on their last visit, and the window could not store. */
export function sendKept<Row extends KeptRow>(kind: KeptListKind<Row>, userId: string): void {
  for (const { table, scope } of waitingLists(userId)) {
    if (table === kind.table) keptListOf(kind, userId, scope).sendKept()
  }
}

/** In which of a person's open lists a row stands. */
export function scopeOf(kind: { table: string }, userId: string, id: string): string | undefined {
  const start = keyOf(kind, userId, '')
  const found = [...open].find(
    ([key, { list }]) => key.startsWith(start) && rowPlaces(list.rows()).has(id),
  )
  return found?.[0].slice(start.length)
}

/** Whether somebody looks at a list. */
export const isOnScreen = (kind: { table: string }, userId: string, scope: string): boolean =>
  (open.get(keyOf(kind, userId, scope))?.users ?? 0) > 0

/** Keeps a list in step with what others write, as long as somebody looks at it. */
export function followKeptList<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  userId: string,
  scope: string,
): () => void {
  const each = openOf(kind, userId, scope)
  each.users += 1
  lookAround()
  each.stop ??= listen(kind.table, scope, each.list, kind.isCompletedByServer ? '' : windowId)
  return () => {
    each.users -= 1
    if (each.users > 0) return
    lookAround()
    each.stop?.()
    each.stop = undefined
  }
}

interface Ear {
  table: string
  /** The window whose own changes it needn't hear of. */
  writer: string
  list: KeptList<never>
}

/** By scope. A screen's lists often have the same one, as a project's tasks and sections: they share one channel. */
const channels = new Map<string, { ears: Set<Ear>; isOpen: boolean; close: () => void }>()

// What happened before, or while the connection was lost, was told to nobody.
function catchUp({ list }: Ear) {
  if (list.isRead()) list.catchUpSoon()
  // Its first rows may be on their way already. Where they fail, the screen says so.
  else list.load().catch(() => {})
}

function openChannel(scope: string) {
  const ears = new Set<Ear>()
  const wish = {
    schema: 'public',
    table: 'kept_changes',
    filter: `scope_id=eq.${scope}`,
    select: ['id', 'list', 'writer'],
  }
  const live = supabase
    // A name of its own: the last one may still be closing.
    .channel(`kept-${scope}-${crypto.randomUUID()}`)
    .on<{ list: string; writer: string }>(
      'postgres_changes',
      { event: 'INSERT', ...wish },
      ({ new: change }) => {
        for (const { table, writer, list } of ears) {
          if (change.list === table && (!writer || change.writer !== writer)) list.catchUpSoon()
        }
      },
    )
  const channel = { ears, isOpen: false, close: () => void supabase.removeChannel(live) }
  live.subscribe((status) => {
    channel.isOpen = status === 'SUBSCRIBED'
    if (channel.isOpen) ears.forEach(catchUp)
  })
  return channel
}

function listen(table: string, scope: string, list: KeptList<never>, writer: string) {
  const channel = channels.get(scope) ?? openChannel(scope)
  channels.set(scope, channel)
  const ear = { table, writer, list }
  channel.ears.add(ear)
  if (channel.isOpen) catchUp(ear)
  return () => {
    channel.ears.delete(ear)
    if (channel.ears.size > 0) return
    channels.delete(scope)
    channel.close()
  }
}

addEventListener('online', () => {
  for (const { list } of open.values()) {
    void list.retry()
    if (list.isRead()) list.catchUpSoon()
  }
})
addEventListener('beforeunload', (event) => {
  if ([...open.values()].some(({ list }) => !list.isSafe())) event.preventDefault()
})
