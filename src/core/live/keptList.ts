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
 *     const { undo } = change({ changed: new Map([[deal.id, { title: 'New roof' }]]) })
 *
 * One change may touch some thousand rows, and is stored whole; `placesAt` finds room for rows that move. Where a
 * step has a server function of its own, the kind's `send` calls it. `KeptNotices` tells what waits, and asks about
 * conflicts. What a screen needs beside the rows has `isKept` in its query, so that it opens without a connection too.
 */
import { supabase } from '#core/data/client.ts'
import { type BackendError, toBackendError } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import { openCopyKeeper } from './copyKeeper.ts'
import { dropFromDevice, keepOnDevice, takeFromDevice, windowId } from './deviceQueue.ts'
import { type Disputes, disputesOf, leftOver, withoutNewer } from './disputes.ts'
import { isPassing } from './isPassing.ts'
import {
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
import type { KeptListKind } from './listKind.ts'
import { openListReader } from './listReader.ts'
import { openListRows } from './listRows.ts'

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
/** What a change takes along has its own ways back and forth. */
type AlongWays = Record<'undo' | 'redo', () => Along>

/** A change that was made, and the ways back and forth. */
export interface Step {
  /** Rejects where the change was refused; it is taken back then. */
  stored: Promise<void>
  undo: () => Promise<void>
  redo: () => Promise<void>
}

const retries = [1000, 2000, 5000, 10_000, 30_000]
const noDisputes: Disputes = { changed: 0, deleted: 0 }

const tellSpared = (count: number) =>
  toast.info('Somebody changed this since', {
    description:
      count === 1 ? 'It stays as they left it.' : `${count} places stay as they left them.`,
  })

/** Whether the session is still that of whoever wrote here. */
async function isSignedIn(userId: string) {
  const { data } = await supabase.auth.getSession()
  return (data.session?.user.id ?? '') === userId
}

export function openKeptList<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  userId: string,
  scope: string,
) {
  const { table } = kind
  const name = `${userId}/${table}/${scope}`
  const queryKey = ['kept', table, scope]
  const listeners = new Set<() => void>()
  let waiting: readonly Waiting<Row>[] = []
  let state: KeptState = { waitingCount: 0, disputes: noDisputes, storedRows: 0 }
  let isOver = false

  const rows = openListRows(kind, queryKey, () => waiting)
  const copy = openCopyKeeper(name, () => ({
    rows: rows.stored(),
    shown: rows.shown(),
    since: reader.since(),
  }))
  const reader = openListReader(kind, scope, kind.isCompletedByServer ? '' : windowId, rows, {
    onFirst: () => tell(),
    onRead(ids) {
      copy.note(ids)
      tell()
    },
    onRefused() {
      const wasRead = rows.isRead()
      rows.forget()
      copy.drop().catch(() => {})
      tell()
      // Asked once more, the screen says why. What it had would still count, and look like an empty list.
      if (wasRead) void queryClient.resetQueries({ queryKey })
    },
  })

  function tell(more: Partial<KeptState> = {}) {
    const disputed = waiting.filter(({ isDisputed }) => isDisputed)
    const disputes = disputed.length ? disputesOf(disputed) : noDisputes
    const next = { ...state, ...more, waitingCount: waiting.length - disputed.length, disputes }
    // Or whoever shows it would draw the same again.
    const isNew = (key: string) => next[key as keyof KeptState] !== state[key as keyof KeptState]
    if (Object.keys(next).some(isNew)) state = next
    for (const listener of listeners) listener()
  }
  const show = (ids?: Iterable<string>) => {
    rows.show(ids)
    tell()
  }

  let opened: Promise<void> | undefined
  /** The copy on this device, and what waits here to be stored. */
  async function open() {
    const showFirst = (first: Row[]) => {
      rows.showFirst(first)
      tell()
    }
    const held = await copy.read(showFirst).catch((error) => {
      console.error('The copy of a list could not be read:', error)
      return undefined
    })
    if (held && !rows.isRead()) {
      reader.goOn(held.since)
      rows.takeAll(held.rows)
    }
    const isOpen = () => !isOver
    await takeFromDevice<Row>(name, isOpen, (found) => {
      const known = new Set(waiting.map(({ id }) => id))
      waiting = [...waiting, ...found.filter(({ id }) => !known.has(id))]
      show()
      void send()
    })
    tell()
  }

  async function load(): Promise<readonly Row[]> {
    opened ??= open()
    await opened
    try {
      await reader.catchUp()
    } catch (error) {
      if (!rows.isRead()) throw error
      // Without a connection the copy serves.
      reader.later()
    }
    return rows.shown()
  }

  // ---------------------------------------------------------------- the queue

  const settling = new Map<string, (error?: BackendError) => void>()
  /** Changes that the device has no room for. */
  const unsafe = new Set<string>()
  let isSending = false
  let sending = Promise.resolve()
  let failures = 0
  let retryTimer: ReturnType<typeof setTimeout> | undefined

  const keep = (one: Waiting<Row>) => {
    if (keepOnDevice(name, one)) unsafe.delete(one.id)
    else unsafe.add(one.id)
  }
  const drop = (one: Waiting<Row>) => {
    waiting = waiting.filter((each) => each !== one)
    unsafe.delete(one.id)
    dropFromDevice(name, one.id)
  }
  const settle = (one: Waiting<Row>, error?: BackendError) => {
    settling.get(one.id)?.(error)
    settling.delete(one.id)
  }

  /** Settles when all that waits is stored, or a try has failed. */
  function send(): Promise<void> {
    clearTimeout(retryTimer)
    if (!isSending && !isOver) sending = sendAll()
    return sending
  }
  /**
   * Sends what waits, as the connection is said to be back. That is often a moment too early: the next try comes
   * soon, however long it has been gone.
   */
  function retry(): Promise<void> {
    failures = Math.min(failures, 1)
    return send()
  }
  async function sendAll() {
    isSending = true
    const next = () => waiting.find(({ isDisputed }) => !isDisputed)
    for (let one = next(); one && !isOver; one = next()) {
      reader.noteSent()
      try {
        const outcome = await kind.send(scope, one, userId, (storedRows) => tell({ storedRows }))
        if (isOver) break
        if (failures > 0) reader.soon()
        failures = 0
        state = { ...state, failure: undefined, storedRows: 0 }
        takeOutcome(one, outcome)
        settle(one)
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

  /** What is left of a change that was stored, where others had written too. */
  function takeOutcome(one: Waiting<Row>, outcome: Outcome) {
    const ids = [...stepsOf(one.change).keys()]
    rows.takeStored(one, outcome)
    reader.noteStored(ids)
    reader.readAgain(outcome.stayed)
    copy.note(ids)
    const more = leftOver(one, outcome, rows.lastKnown, kind)
    drop(one)
    for (const old of waiting) {
      const rest = withoutNewer(old, one.change.changed ?? new Map())
      if (rest === old) continue
      drop(old)
      if (rest) more.push(rest)
    }
    for (const each of more) keep(each)
    waiting = [...more, ...waiting]
    const spared = outcome.stayed.length + (one.givesWay ? outcome.disputed.size : 0)
    if (spared) tellSpared(spared)
    show(ids)
  }

  function takeBack(one: Waiting<Row>, error: BackendError) {
    const ids = [...stepsOf(one.change).keys()]
    drop(one)
    reader.readAgain(ids)
    show(ids)
    console.error(`Failed to change ${table}:`, error)
    settle(one, error)
    // In a later task: whoever waits for it may say so in its place.
    setTimeout(() => {
      if (!error.isShown) toast.error('This change was not saved', { description: error.message })
    })
  }

  // ---------------------------------------------------------------- what people do

  function commit(change: KeptChange<Row>, before: ReadonlyMap<string, Fields>, givesWay = false) {
    const id = crypto.randomUUID()
    const one = { id, change, before, ...(givesWay && { givesWay }) }
    const stored = new Promise<void>((resolve, reject) => {
      settling.set(id, (error) => (error ? reject(error) : resolve()))
    })
    stored.catch(() => {})
    waiting = [...waiting, one]
    keep(one)
    show(stepsOf(change).keys())
    void send()
    return stored
  }

  /**
   * Shows a change and stores it. `seen` is for what somebody began to type before others wrote in the same field:
   * what stood there then.
   */
  function change(
    wanted: KeptChange<Row>,
    along?: AlongWays,
    seen?: ReadonlyMap<string, Fields>,
  ): Step {
    const inverse = inverseOf(wanted, rows.lastKnown, kind)
    const isAsked = (_: string, field: string) => !kind.latestWins.includes(field)
    const before = someFields(inverse.changed ?? new Map(), isAsked)
    for (const [id, fields] of seen ?? []) before.set(id, { ...before.get(id), ...fields })
    for (const row of inverse.added ?? []) before.set(row.id, kind.fieldsOf(row))
    return { stored: commit(wanted, before), ...waysBack(wanted, inverse, along) }
  }

  const waysBack = (forth: KeptChange<Row>, back: KeptChange<Row>, along?: AlongWays) => ({
    undo: () => goBack(forth, back, along?.undo()),
    redo: () => goBack(back, forth, along?.redo()),
  })

  /** Does what a change did the other way round, but for what somebody else changed since. */
  function goBack(from: KeptChange<Row>, to: KeptChange<Row>, along: Along): Promise<void> {
    const { change: own, spared } = withoutOthers(to, from, rows.rowOf, kind)
    if (spared) tellSpared(spared)
    const change = { ...own, along }
    if (stepsOf(change).size === 0 && !along) return Promise.resolve()
    // The server looks again at what somebody may be writing at this moment.
    const isTaken = (id: string, field: string) => field in (change.changed?.get(id) ?? {})
    const wrote = someFields(from.changed ?? new Map(), isTaken)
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

  /** Gives up what isn't stored yet. */
  function discard() {
    const all = waiting.filter(({ isDisputed }) => !isDisputed)
    for (const one of all) {
      drop(one)
      settle(one)
    }
    state = { ...state, failure: undefined }
    show(all.flatMap(({ change }) => [...stepsOf(change).keys()]))
  }

  return {
    queryKey,
    load,
    /** As they are shown: what the server has, with what waits here. */
    rows: rows.shown,
    /** False while there are none, or only the first of many. */
    isRead: rows.isRead,
    state: () => state,
    waiting: () => waiting,
    change,
    /** For what the server wrote at somebody's wish: how they take it back. */
    waysBack,
    settleDisputes,
    discard,
    retry,
    catchUpSoon: reader.soon,
    /** Sends what waits on this device, without reading the list. */
    sendKept() {
      opened ??= open()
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
      reader.end()
      return copy.end()
    },
  }
}
