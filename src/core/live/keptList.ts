/**
 * Lists that several people edit at the same time, and that go on without a connection.
 *
 * A list opens from its copy on this device and then reads only what changed since. What somebody does shows at once
 * and waits in a queue until it is stored: in order, whatever happens to the window, the connection or the session.
 * Nothing counts twice. Where somebody else changed the same field since, its author is asked. An undo leaves alone
 * what somebody else wrote.
 *
 * A new table joins in two places:
 *
 *     select app.keep_list('public.dealwright_deals', 'workspace_id');      -- in its migration
 *
 *     export const deals = keptTable({                                      // in the app
 *       table: 'dealwright_deals',
 *       scope: 'workspace_id',
 *       fields: ['title', 'value', 'stage_id', 'position'],
 *       latestWins: ['stage_id', 'position'],
 *       order: (a, b) => a.position - b.position,
 *     })
 *
 *     const { rows, query, change } = useKeptList(deals, workspace.id)
 *     change({ changed: new Map([[deal.id, { title: 'New roof' }]]) })
 *
 * `KeptNotices` tells what waits, and asks about conflicts.
 */
import { supabase, type TableName } from '#core/data/client.ts'
import { type BackendError, toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import { rowPlaces, sharePlaces } from '#lib/databases/model.ts'
import { openCopyKeeper } from './copyKeeper.ts'
import { dropFromDevice, keepOnDevice, takeFromDevice, windowId } from './deviceQueue.ts'
import { type Disputes, disputesOf, leftOver, withoutNewer } from './disputes.ts'
import { isPassing } from './isPassing.ts'
import {
  changedRow,
  type FieldAccess,
  type Fields,
  inverseOf,
  type KeptChange,
  type KeptRow,
  type Outcome,
  someFields,
  stepsOf,
  type Waiting,
  withoutOthers,
} from './keptChange.ts'

/** What the page has to know of a kind of list. `keptTable` makes one for a plain table. */
export interface KeptListKind<Row extends KeptRow> extends FieldAccess<Row> {
  table: TableName
  order: (a: Row, b: Row) => number
  /** Fields of which the later value stands, whoever wrote it, and nobody is asked. */
  latestWins: readonly string[]
  /** Whether the server adds to what is written here, so that it is read again. */
  isCompletedByServer: boolean
  /** Where more rows than these have changed, the whole list is read quicker. */
  mostByIds: number
  /** All rows of a list, or those that are named. */
  read: (scope: string, ids?: readonly string[]) => Promise<readonly Row[]>
  /** For long lists: the rows that are seen first, and whether these are all. */
  readFirst?: (scope: string) => Promise<{ rows: Row[]; isAll: boolean }>
  /** Stores a change whole or not at all, and once, however often it is sent. */
  send: (
    scope: string,
    waiting: Waiting<Row>,
    userId: string,
    onProgress: (rows: number) => void,
  ) => Promise<Outcome>
}

/** What a screen says of a list, beside its rows. */
export interface KeptState {
  /** Changes that aren't stored yet. */
  waitingCount: number
  /** Why they wait; nothing while all goes well. */
  failure?: string
  disputes: Disputes
  /** How many rows of a large change have arrived. */
  storedRows: number
}

type Along = KeptChange['along']

/** A change that was made, and the ways back and forth. */
export interface Step {
  /** Rejects where the change was refused; it is taken back then. */
  stored: Promise<void>
  undo: () => Promise<void>
  redo: () => Promise<void>
}

// Looking through 100,000 rows for the one that changed takes longer than all else together.
queryClient.setQueryDefaults(['kept'], { structuralSharing: false })

const tellSpared = (count: number) =>
  toast.info('Somebody changed this since', {
    description: `${count === 1 ? 'It stays as they left it.' : `${count} places stay as they left them.`}`,
  })

/** Whether the session is still that of whoever wrote here. */
async function isSignedIn(userId: string) {
  const { data } = await supabase.auth.getSession()
  return (data.session?.user.id ?? '') === userId
}

/** Changes by others that come close together are read and drawn once. */
const pause = 60
const retries = [1000, 2000, 5000, 10_000, 30_000]
const nothing: never[] = []
const noDisputes: Disputes = { changed: 0, deleted: 0 }

export function openKeptList<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  userId: string,
  scope: string,
) {
  const { table } = kind
  const name = `${userId}/${table}/${scope}`
  const queryKey = ['kept', table, scope]
  const writer = kind.isCompletedByServer ? '' : windowId
  const listeners = new Set<() => void>()

  /** The rows as the server is known to have them. */
  let stored = new Map<string, Row>()
  /** Up to where that is known. */
  let since: string | undefined
  /** Rows that somebody else removed while this window knew them. */
  const left = new Map<string, Row>()
  let waiting: readonly Waiting<Row>[] = []
  const settling = new Map<string, (error?: BackendError) => void>()
  let rows: readonly Row[] = nothing
  let isRead = false
  let state: KeptState = { waitingCount: 0, disputes: noDisputes, storedRows: 0 }
  let isSending = false
  let isOver = false
  let failures = 0
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  /** Changes that the device has no room for. */
  const unsafe = new Set<string>()

  const copy = openCopyKeeper(name, () => ({ rows: stored.values(), since }))

  const tell = (more: Partial<KeptState> = {}) => {
    const disputed = waiting.filter(({ isDisputed }) => isDisputed)
    const disputes = disputed.length ? disputesOf(disputed) : noDisputes
    state = { ...state, ...more, waitingCount: waiting.length - disputed.length, disputes }
    for (const listener of listeners) listener()
  }

  // ---------------------------------------------------------------- what is shown

  /** A row with what waits for it. */
  const shownRow = (id: string) =>
    waiting.reduce((row, { change }) => changedRow(row, id, change, kind), stored.get(id))
  const rowOf = (id: string) => rows[rowPlaces(rows).get(id) ?? -1]

  /** Draws some rows anew, or all. The others stay the same objects. */
  function show(ids?: Iterable<string>) {
    if (!isRead) return tell()
    const all =
      ids ??
      new Set([
        ...stored.keys(),
        ...waiting.flatMap(({ change }) => change.added?.map(({ id }) => id) ?? []),
      ])
    const places = rowPlaces(rows)
    const next = ids ? [...rows] : []
    let isMoved = !ids
    const gone = new Set<string>()
    for (const id of all) {
      const row = shownRow(id)
      const place = ids && places.get(id)
      if (place === undefined) {
        if (row) {
          next.push(row)
          isMoved = true
        }
      } else if (row) {
        isMoved ||= kind.order(next[place]!, row) !== 0
        next[place] = row
      } else gone.add(id)
    }
    const left = gone.size ? next.filter(({ id }) => !gone.has(id)) : next
    if (isMoved) left.sort(kind.order)
    else if (gone.size === 0) sharePlaces(rows, left)
    rows = left
    queryClient.setQueryData(queryKey, rows)
    tell()
  }

  // ---------------------------------------------------------------- what the server has

  const reads = new Set<Set<string>>()
  /** An answer on its way may not hold what is stored meanwhile: it is asked about those rows again. */
  async function whileReading<T>(
    read: () => Promise<T>,
    take: (answer: T, late: Set<string>) => void,
  ) {
    const late = new Set<string>()
    reads.add(late)
    try {
      take(await read(), late)
    } finally {
      reads.delete(late)
    }
    for (const id of late) again.add(id)
    if (late.size) catchUpSoon()
  }
  /** Rows to be read again, whatever the server says of changes. */
  const again = new Set<string>()
  /** What was read since the change on its way went out: somebody may have written there after it. */
  let readMeanwhile: Set<string> | 'all' = new Set()

  async function readFromStart() {
    const first = isRead ? undefined : await kind.readFirst?.(scope)
    if (first?.isAll) return first.rows
    if (first) {
      rows = first.rows
      tell()
    }
    return kind.read(scope)
  }
  const readAll = () =>
    whileReading(readFromStart, (found, late) => {
      const next = new Map(found.map((row) => [row.id, row]))
      for (const id of late) {
        const held = stored.get(id)
        if (held) next.set(id, held)
        else next.delete(id)
      }
      for (const [id, row] of stored) if (!next.has(id)) left.set(id, row)
      stored = next
      isRead = true
      readMeanwhile = 'all'
      show()
      copy.note()
    })

  const readSome = (ids: readonly string[]) =>
    whileReading(
      () => kind.read(scope, ids),
      (found, late) => {
        const now = new Map(found.map((row) => [row.id, row]))
        const fresh = ids.filter((id) => !late.has(id))
        for (const id of fresh) {
          const row = now.get(id)
          const held = stored.get(id)
          if (row) stored.set(id, row)
          else if (held) {
            left.set(id, held)
            stored.delete(id)
          }
        }
        if (readMeanwhile !== 'all') for (const id of fresh) readMeanwhile.add(id)
        show(fresh)
        copy.note(fresh)
      },
    )

  async function readChanges() {
    const asked = [...again]
    again.clear()
    try {
      const answer = await callDatabase('read_kept_changes', {
        p_list: table,
        p_scope: scope,
        p_since: since,
        p_writer: writer,
      })
      const changes = answer as { since: string; ids: string[] | null }
      const ids = changes.ids && [...new Set([...changes.ids, ...asked])]
      if (!ids || !isRead || ids.length > kind.mostByIds) await readAll()
      else if (ids.length) await readSome(ids)
      since = changes.since
    } catch (error) {
      for (const id of asked) again.add(id)
      throw error
    }
  }

  let reading: Promise<void> | undefined
  let isBehind = false
  let readTimer: ReturnType<typeof setTimeout> | undefined
  /** Brings the list up to what the server has now. */
  async function catchUp(): Promise<void> {
    clearTimeout(readTimer)
    readTimer = undefined
    if (reading) {
      // What it was asked may be older than what was told meanwhile.
      isBehind = true
      return reading
    }
    reading = (async () => {
      do {
        isBehind = false
        await readChanges()
      } while (isBehind)
    })()
    try {
      await reading
    } catch (cause) {
      const error = toBackendError(cause)
      if (error.kind === 'refused') forget()
      throw error
    } finally {
      reading = undefined
    }
  }
  /** The right to read it has ended. */
  function forget() {
    stored = new Map()
    left.clear()
    since = undefined
    rows = nothing
    isRead = false
    copy.drop().catch(() => {})
    tell()
  }
  function catchUpSoon() {
    if (isOver) return
    clearTimeout(retryRead)
    readTimer ??= setTimeout(() => {
      readTimer = undefined
      catchUp().catch((error) => {
        if (!isPassing(toBackendError(error))) {
          console.error(`Failed to read what changed in ${table}:`, error)
        }
        // Asked once more, the screen says why.
        if (!isRead) void queryClient.invalidateQueries({ queryKey })
        else catchUpLater()
      })
    }, pause)
  }
  let retryRead: ReturnType<typeof setTimeout> | undefined
  function catchUpLater() {
    clearTimeout(retryRead)
    if (!isOver) retryRead = setTimeout(catchUpSoon, 5000)
  }

  let isOpened: Promise<void> | undefined
  /** The copy on this device, and what waits here to be stored. */
  const openHere = async () => {
    const held = await copy.read().catch((error) => {
      console.error('The copy of a list could not be read:', error)
      return undefined
    })
    if (held && !isRead) {
      stored = new Map(held.rows.map((row) => [row.id, row]))
      since = held.since
      isRead = true
    }
    const isOpen = () => !isOver
    await takeFromDevice<Row>(name, isOpen, (found) => {
      const known = new Set(waiting.map(({ id }) => id))
      waiting = [...waiting, ...found.filter(({ id }) => !known.has(id))]
      show()
      void send()
    })
    show()
  }

  async function load(): Promise<readonly Row[]> {
    isOpened ??= openHere()
    await isOpened
    try {
      await catchUp()
    } catch (error) {
      if (!isRead) throw error
      // Without a connection the copy serves.
      catchUpLater()
    }
    return rows
  }

  // ---------------------------------------------------------------- the queue

  const keep = (one: Waiting<Row>) => {
    if (keepOnDevice(name, one)) unsafe.delete(one.id)
    else unsafe.add(one.id)
  }
  const drop = (one: Waiting<Row>) => {
    waiting = waiting.filter((each) => each !== one)
    unsafe.delete(one.id)
    dropFromDevice(name, one.id)
  }

  /** Takes what was stored for the server's, and looks at what others had changed meanwhile. */
  function settle(one: Waiting<Row>, outcome: Outcome) {
    const { disputed, gone, stayed } = outcome
    const steps = stepsOf(one.change)
    const kept = new Set(stayed)
    const lastKnown = new Map<string, Row>()
    for (const [id, { fields }] of steps) {
      for (const late of reads) late.add(id)
      const isReadMeanwhile = readMeanwhile === 'all' || readMeanwhile.has(id)
      if (kind.isCompletedByServer || isReadMeanwhile || kept.has(id)) again.add(id)
      if (kept.has(id)) continue
      const held = stored.get(id)
      if (held && gone.includes(id)) {
        lastKnown.set(id, held)
        stored.delete(id)
        continue
      }
      const row = changedRow(held, id, one.change, kind)
      const theirs = disputed.get(id)
      if (row) stored.set(id, fields && theirs ? kind.patch(row, theirs) : row)
      else stored.delete(id)
    }
    const more = leftOver(one, outcome, (id) => lastKnown.get(id) ?? left.get(id), kind)
    const typed = one.change.changed ?? new Map<string, Fields>()
    drop(one)
    for (const old of waiting) {
      const rest = withoutNewer(old, typed)
      if (rest === old) continue
      drop(old)
      if (rest) more.push(rest)
    }
    for (const each of more) keep(each)
    waiting = [...more, ...waiting]
    if (again.size) catchUpSoon()
    const spared = stayed.length + (one.givesWay ? disputed.size : 0)
    if (spared) tellSpared(spared)
    show(steps.keys())
    copy.note(steps.keys())
  }

  let sending = Promise.resolve()
  /** Settles when all that waits is stored, or a try has failed. */
  function send(): Promise<void> {
    clearTimeout(retryTimer)
    if (!isSending && !isOver) sending = sendAll()
    return sending
  }
  async function sendAll() {
    isSending = true
    const next = () => waiting.find(({ isDisputed }) => !isDisputed)
    for (let one = next(); one && !isOver; one = next()) {
      readMeanwhile = new Set()
      try {
        const outcome = await kind.send(scope, one, userId, (storedRows) => tell({ storedRows }))
        if (isOver) break
        if (failures > 0) catchUpSoon()
        failures = 0
        state = { ...state, failure: undefined, storedRows: 0 }
        settle(one, outcome)
        settling.get(one.id)?.()
        settling.delete(one.id)
      } catch (cause) {
        const error = toBackendError(cause)
        // Without its writer's rights everything is refused: it waits for them.
        if (isPassing(error, failures) || !(await isSignedIn(userId))) {
          if (isOver) break
          retryTimer = setTimeout(send, retries[Math.min(failures, retries.length - 1)])
          failures += 1
          tell({ failure: error.message })
          break
        }
        takeBack(one, error)
      }
    }
    isSending = false
  }

  function takeBack(one: Waiting<Row>, error: BackendError) {
    drop(one)
    for (const id of stepsOf(one.change).keys()) again.add(id)
    catchUpSoon()
    show(stepsOf(one.change).keys())
    console.error(`Failed to change ${table}:`, error)
    const settle = settling.get(one.id)
    settling.delete(one.id)
    settle?.(error)
    // In a later task: whoever waits for it may say so in its place.
    setTimeout(() => {
      if (!error.isShown) toast.error('This change was not saved', { description: error.message })
    })
  }

  function commit(change: KeptChange<Row>, seen: ReadonlyMap<string, Fields>, givesWay: boolean) {
    const one: Waiting<Row> = {
      id: crypto.randomUUID(),
      change,
      before: seen,
      ...(givesWay && { givesWay }),
    }
    const stored = new Promise<void>((resolve, reject) => {
      settling.set(one.id, (error) => (error ? reject(error) : resolve()))
    })
    stored.catch(() => {})
    waiting = [...waiting, one]
    keep(one)
    show(stepsOf(change).keys())
    void send()
    return stored
  }

  /** Shows a change and stores it. What it takes along has its own ways back and forth. */
  function change(wanted: KeptChange<Row>, along?: Record<'undo' | 'redo', () => Along>): Step {
    const known = (id: string) => rowOf(id) ?? left.get(id)
    const inverse = inverseOf(wanted, known, kind)
    const seen = someFields(
      inverse.changed ?? new Map(),
      (_, field) => !kind.latestWins.includes(field),
    )
    for (const row of inverse.added ?? []) seen.set(row.id, kind.fieldsOf(row))
    return { stored: commit(wanted, seen, false), ...waysBack(wanted, inverse, along) }
  }
  const waysBack = (
    forth: KeptChange<Row>,
    back: KeptChange<Row>,
    along?: Record<'undo' | 'redo', () => Along>,
  ) => ({
    undo: () => goBack(forth, back, along?.undo()),
    redo: () => goBack(back, forth, along?.redo()),
  })

  /** Does what a change did the other way round, but for what somebody else changed since. */
  function goBack(from: KeptChange<Row>, to: KeptChange<Row>, along: Along): Promise<void> {
    const { change: own, spared } = withoutOthers(to, from, rowOf, kind)
    if (spared) tellSpared(spared)
    const change = { ...own, along }
    if (stepsOf(change).size === 0 && !along) return Promise.resolve()
    // The server looks again at what somebody may be writing at this moment.
    const wrote = someFields(
      from.changed ?? new Map(),
      (id, field) => field in (change.changed?.get(id) ?? {}),
    )
    const added = new Map(from.added?.map((row) => [row.id, kind.fieldsOf(row)]))
    for (const id of change.removed ?? []) wrote.set(id, added.get(id) ?? {})
    return commit(change, wrote, true)
  }

  /** Ends disputes: the person's own words are stored, or those of the others stay. */
  function settleDisputes(isOwn: boolean) {
    const disputed = waiting.filter(({ isDisputed }) => isDisputed)
    for (const one of disputed) drop(one)
    if (isOwn) {
      const agreed = disputed.map(({ isDisputed: _, ...one }) => one)
      for (const one of agreed) keep(one)
      waiting = [...waiting, ...agreed]
    }
    show(disputed.flatMap(({ change }) => [...stepsOf(change).keys()]))
    void send()
  }

  return {
    queryKey,
    load,
    /** Sends what waits on this device, without reading the list. */
    sendKept: () => {
      isOpened ??= openHere()
    },
    /** As they are shown: what the server has, with what waits here. */
    rows: () => rows,
    /** False while there are none, or only the first of many. */
    isRead: () => isRead,
    state: () => state,
    waiting: () => waiting,
    change,
    /** For what the server wrote at somebody's wish: how they take it back. */
    waysBack,
    settleDisputes,
    retry: send,
    catchUpSoon,
    /** Gives up what isn't stored yet. */
    discard() {
      const all = waiting.filter(({ isDisputed }) => !isDisputed)
      for (const one of all) {
        drop(one)
        settling.get(one.id)?.()
      }
      state = { ...state, failure: undefined }
      show(all.flatMap(({ change }) => [...stepsOf(change).keys()]))
    },
    isSafe: () => unsafe.size === 0,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    /** Its person has left. What isn't stored waits on the device until they are back. */
    end() {
      isOver = true
      clearTimeout(retryTimer)
      clearTimeout(readTimer)
      clearTimeout(retryRead)
      return copy.end()
    },
  }
}
