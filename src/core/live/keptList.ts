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
 * Each field is merged by itself. `keptTable` says of which the later value stands, which give way to a colleague's,
 * which are only true together, which texts are merged word by word, and which JSON columns by their parts:
 *
 *       parts: { settings: 1, elements: 2 },             // keys; items by their id, and each of their fields
 *       givesWay: ['elements.*.x', 'elements.*.y'],
 *       texts: ['notes', 'elements.*.text'],
 *       together: [['text', 'status', 'verdict'], ['elements.*.options', 'elements.*.keys']],
 *
 * Such a column is written as a whole, and `change` finds the parts that changed; or a part alone, under its name
 * (`partName('elements', id, 'x')`). What somebody began to write from long ago goes along as `seen`.
 *
 * One change may touch some thousand rows, and is stored whole; `placesAt` finds room for rows that move. Where a
 * step has a server function of its own, the kind's `send` calls it. `SyncChip` in the title bar, or `KeptNotices` in
 * place, tells what waits, asks about conflicts, and has what the backend refused. What people do can be taken back by
 * keyboard (`useUndoKey`), each press as one step; `leaveOut` is for what is none. At its start an app sends what was
 * left over from the last visit (`sendKept`). What a screen needs beside the rows has `isKept` in its query, so that it
 * opens without a connection too.
 */
import { supabase } from '#core/data/client.ts'
import { type BackendError, toBackendError } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import {
  afterNewer,
  gathered,
  holdsWords,
  intoRestored,
  leftOver,
  type Question,
  questionsOf,
  type Refusal,
  refusalsOf,
  triedAgain,
} from './asides.ts'
import { openCopyKeeper } from './copyKeeper.ts'
import {
  dropFromDevice,
  keepOnDevice,
  takeFromDevice,
  takePlaceOf,
  windowId,
} from './deviceQueue.ts'
import { changeInParts, groupOf, isLatest, itemsAround, seenInParts } from './fieldRules.ts'
import { isPassing, isTooMuch } from './isPassing.ts'
import {
  type Fields,
  inverseOf,
  isAside,
  type KeptChange,
  type KeptRow,
  type Outcome,
  someFields,
  split,
  stepsOf,
  type Waiting,
  withHidden,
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
  /** Whose words stay, where somebody else was faster. */
  questions: readonly Question[]
  /** What the backend didn't take. */
  refusals: readonly Refusal[]
  /** How many rows of a large change have arrived. */
  storedRows: number
}

type Along = KeptChange['along']
/** What a change takes along has its own ways back and forth. */
type AlongWays = Record<'undo' | 'redo', () => Along>

export interface ChangeOptions {
  /** What the change takes along on its ways back and forth. */
  along?: AlongWays
  /**
   * For what somebody began to type before others wrote in the same field: what stood there then. Also the item of a
   * list in which it was typed, whole: it may be gone by now.
   */
  seen?: ReadonlyMap<string, Fields>
  /**
   * For what nobody types, such as the rows of a file or a command for many: it leaves alone what others wrote
   * since, and is taken back where it is refused.
   */
  givesWay?: boolean
  /** For a decision: of a row all of it is stored, or nothing where others changed any of this since, or what was `seen`. */
  isOne?: boolean
}

/** A change that was made, and the ways back and forth. */
export interface Step {
  /** Rejects where the change was refused. What was written then waits for its author (`refusals`). */
  stored: Promise<void>
  undo: () => Promise<void>
  redo: () => Promise<void>
  /** What it writes, by the parts of its columns. */
  change?: KeptChange
}

const retries = [1000, 2000, 5000, 10_000, 30_000]
const none: never[] = []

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
  let state: KeptState = { waitingCount: 0, questions: none, refusals: none, storedRows: 0 }
  /** The queue that `state` tells of. */
  let told: readonly Waiting<Row>[] = waiting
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
      // What waits aside is called by the names that were read.
      told = none
      rejoin()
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

  /** The name of a record, also of one that somebody deleted. */
  const nameOf = (id: string) => {
    const row = rows.lastKnown(id)
    return (row && kind.nameOf(row)) || 'Untitled'
  }
  /** What waits in the queue, and beside it. */
  function count(): Partial<KeptState> {
    if (told === waiting) return {}
    told = waiting
    const aside = waiting.filter(isAside)
    return {
      waitingCount: waiting.length - aside.length,
      questions: aside.length ? questionsOf(aside, nameOf, kind) : none,
      refusals: aside.length ? refusalsOf(aside, nameOf, kind) : none,
    }
  }
  function tell(more: Partial<KeptState> = {}) {
    const next = { ...state, ...more, ...count() }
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
  /** Puts other changes in the place of one, or none. */
  const replace = (one: Waiting<Row>, ...others: readonly Waiting<Row>[]) => {
    // Its author may have given it up while it was on its way.
    if (!waiting.includes(one)) return
    waiting = waiting.flatMap((each) => (each === one ? others : each))
    for (const other of others) {
      takePlaceOf(one.id, other.id)
      keep(other)
    }
    if (others.some(({ id }) => id === one.id)) return
    unsafe.delete(one.id)
    dropFromDevice(name, one.id)
  }
  /** Puts what is written in rows that wait aside into them. */
  const gather = (isNew: boolean) => {
    const next = gathered(waiting, kind, isNew)
    if (next.length === waiting.length && next.every((one, i) => one === waiting[i])) return
    const [before, now] = [new Set(waiting), new Set(next)]
    const ids = new Set(next.map(({ id }) => id))
    waiting = next
    for (const one of next) if (!before.has(one)) keep(one)
    for (const one of before) {
      if (now.has(one) || ids.has(one.id)) continue
      unsafe.delete(one.id)
      dropFromDevice(name, one.id)
      settle(one)
    }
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
    const next = () => waiting.find((one) => !isAside(one))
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
        const parts = isTooMuch(error) ? halvesOf(one) : []
        if (parts.length > 1) {
          settling.set(parts.at(-1)!.id, (failure) => settle(one, failure))
          replace(one, ...parts)
        } else refuse(one, error)
      }
    }
    isSending = false
  }

  /** What takes the server too long goes out in smaller parts. */
  function halvesOf(one: Waiting<Row>): Waiting<Row>[] {
    const ids = [...stepsOf(one.change).keys()]
    const first = new Set(ids.slice(0, ids.length / 2))
    return split(one, (id) => first.has(id)).flatMap((part, i) => {
      if (!part) return []
      const { along, ...change } = part.change
      const isTaken = along && !(kind.takesAlongOnce && i > 0)
      return { ...part, id: crypto.randomUUID(), change: { ...change, ...(isTaken && { along }) } }
    })
  }

  /** What is left of a change that was stored, where others had written too. */
  function takeOutcome(one: Waiting<Row>, outcome: Outcome) {
    const ids = [...stepsOf(one.change).keys()]
    rows.takeStored(one, outcome)
    reader.noteStored(ids)
    reader.readAgain(outcome.stayed)
    copy.note(ids)
    const more = leftOver(one, outcome, rows.lastKnown, kind)
    for (const { change, isDisputed } of [one, ...more]) {
      // An item that is asked about again brings what was written in it before.
      if (!change.changed || (change !== one.change && !isDisputed)) continue
      for (const old of waiting) {
        const rest = afterNewer(old, change.changed)
        if (rest !== old) replace(old, ...(rest ? [rest] : []))
      }
    }
    replace(one, ...more)
    gather(false)
    const spared = outcome.stayed.length + (one.givesWay ? outcome.disputed.size : 0)
    if (spared) tellSpared(spared)
    show(ids)
  }

  /** What was written in rows that somebody brought back goes there. */
  function rejoin() {
    for (const one of waiting) {
      const next = intoRestored(one, rows.isStored)
      if (next[0] === one) continue
      replace(one, ...next)
      void send()
    }
  }

  /** Words wait aside until their author tries again or gives them up; the rest is taken back. */
  function refuse(one: Waiting<Row>, error: BackendError) {
    const ids = [...stepsOf(one.change).keys()]
    const isHeld = !one.givesWay && holdsWords(one.change, kind)
    replace(one, ...(isHeld ? [{ ...one, refusal: error.message }] : []))
    gather(false)
    reader.readAgain(ids)
    state = { ...state, failure: undefined }
    show(ids)
    console.error(`Failed to change ${table}:`, error)
    settle(one, error)
    // In a later task: whoever waits for it may say so in its place.
    setTimeout(() => {
      if (error.isShown) return
      // Of many that are refused together, one message tells.
      const id = `refused ${name}`
      toast.error('This change was not saved', { id, description: error.message })
    })
  }

  // ---------------------------------------------------------------- what people do

  function commit(
    change: KeptChange<Row>,
    before: ReadonlyMap<string, Fields>,
    {
      givesWay,
      isUndo,
      isOne,
      items = {},
    }: Pick<Waiting, 'givesWay' | 'isUndo' | 'isOne' | 'items'>,
  ) {
    const id = crypto.randomUUID()
    const one = {
      id,
      change,
      before,
      ...(givesWay && { givesWay }),
      ...(isUndo && { isUndo }),
      ...(isOne && { isOne }),
      ...(Object.keys(items).length && { items }),
    }
    const stored = new Promise<void>((resolve, reject) => {
      settling.set(id, (error) => (error ? reject(error) : resolve()))
    })
    stored.catch(() => {})
    waiting = [...waiting, one]
    keep(one)
    gather(true)
    show(stepsOf(change).keys())
    void send()
    return stored
  }

  /** Shows a change and stores it. */
  function change(
    whole: KeptChange<Row>,
    { along, seen, givesWay, isOne }: ChangeOptions = {},
  ): Step {
    const wanted = changeInParts(kind, whole, rows.lastKnown, seen)
    const inverse = inverseOf(wanted, rows.lastKnown, kind)
    const before = someFields(inverse.changed ?? new Map(), (_, field) => !isLatest(kind, field))
    const items: Record<string, Fields> = {}
    for (const [id, fields] of wanted.changed ?? []) {
      const row = rows.lastKnown(id)
      if (!row) continue
      const around = itemsAround(kind, row, fields, seen?.get(id))
      if (Object.keys(around).length) items[id] = around
      // What stands or falls together is looked at together.
      const others = Object.keys(fields).flatMap((field) => groupOf(kind, field))
      const also = others.map((field) => [field, kind.fieldOf(row, field) ?? null])
      if (also.length) before.set(id, { ...Object.fromEntries(also), ...before.get(id) })
    }
    for (const [id, fields] of seen ?? []) {
      const parts = seenInParts(kind, fields, wanted.changed?.get(id) ?? {})
      const isItem = (name: string) => name in (items[id] ?? {})
      const own = Object.entries(parts).filter(([name]) => !isItem(name))
      before.set(id, { ...before.get(id), ...Object.fromEntries(own) })
    }
    for (const row of inverse.added ?? []) before.set(row.id, kind.fieldsOf(row))
    return {
      change: wanted,
      stored: commit(wanted, before, { givesWay, isOne, items }),
      ...waysBack(wanted, inverse, along),
    }
  }

  const waysBack = (forth: KeptChange<Row>, back: KeptChange<Row>, along?: AlongWays) => ({
    undo: () => goBack(forth, back, along?.undo()),
    redo: () => goBack(back, forth, along?.redo()),
  })

  /** Does what a change did the other way round, but for what somebody else changed since. */
  function goBack(from: KeptChange<Row>, to: KeptChange<Row>, along: Along): Promise<void> {
    const { change: own, spared } = withoutOthers(to, from, rows.rowOf, kind)
    if (spared) tellSpared(spared)
    const change = { ...withHidden(own, kind.hiddenBy), along }
    if (stepsOf(change).size === 0 && !along) return Promise.resolve()
    // The server looks again at what somebody may be writing at this moment.
    const isTaken = (id: string, field: string) => field in (change.changed?.get(id) ?? {})
    const wrote = someFields(from.changed ?? new Map(), isTaken)
    const added = new Map(from.added?.map((row) => [row.id, kind.fieldsOf(row)]))
    for (const id of change.removed ?? []) wrote.set(id, added.get(id) ?? {})
    return commit(change, wrote, { givesWay: true, isUndo: true })
  }

  /** Ends questions: the person's own words are stored, or those of the others stay. */
  function answer(questions: readonly Question[], isOwn: boolean) {
    const touched = new Set<string>()
    for (const { changeId, rowId, fields } of questions) {
      const names = fields.map(({ field }) => field)
      const one = waiting.find(({ id }) => id === changeId)
      if (!one) continue
      touched.add(rowId)
      const [answered, rest] = split(
        one,
        (id, field) =>
          id === rowId && (field === undefined ? names.length === 0 : names.includes(field)),
      )
      if (!answered) continue
      const { isDisputed: _, ...agreed } = answered
      replace(one, ...(rest ? [rest] : []), ...(isOwn ? [agreed] : []))
    }
    show(touched)
    void send()
  }

  /** Sends again what was refused. */
  function tryAgain(refusals: readonly Refusal[]) {
    const ids = new Set(refusals.map(({ changeId }) => changeId))
    for (const one of waiting) if (ids.has(one.id)) replace(one, triedAgain(one))
    tell()
    void send()
  }

  /** Lets go of what was refused. */
  function giveUp(refusals: readonly Refusal[]) {
    const ids = new Set(refusals.map(({ changeId }) => changeId))
    const given = waiting.filter(({ id }) => ids.has(id))
    for (const one of given) replace(one)
    show(given.flatMap(({ change }) => [...stepsOf(change).keys()]))
  }

  /** Gives up what isn't stored yet. */
  function discard() {
    const all = waiting.filter((one) => !isAside(one))
    for (const one of all) {
      replace(one)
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
    rowOf: rows.rowOf,
    /** False while there are none, or only the first of many. */
    isRead: rows.isRead,
    state: () => state,
    waiting: () => waiting,
    change,
    /** For what the server wrote at somebody's wish: how they take it back. */
    waysBack,
    nameOf,
    answer,
    tryAgain,
    giveUp,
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
