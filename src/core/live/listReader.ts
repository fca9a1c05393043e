import { toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { isPassing } from './isPassing.ts'
import type { KeptRow } from './keptChange.ts'
import type { KeptListKind } from './listKind.ts'
import type { ListRows } from './listRows.ts'

/** Changes by others that come close together are read and drawn once. */
const pause = 60
const laterPause = 5000

interface ReaderEvents {
  /** Some rows were read, or all. */
  onRead: (ids?: readonly string[]) => void
  /** The first rows of a long list are there. */
  onFirst: () => void
  onRefused: () => void
}

/** Brings a list's rows up to what the server has, asking only for what changed since the last time. */
export function openListReader<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  scope: string,
  writer: string,
  rows: ListRows<Row>,
  { onRead, onFirst, onRefused }: ReaderEvents,
) {
  /** Up to where the server's changes are known, in its own words. */
  let since: string | undefined
  /** Rows to be read again, whatever the server says of changes. */
  const again = new Set<string>()
  /** For each answer on its way, the rows that were stored meanwhile: it may not hold them yet. */
  const reads = new Set<Set<string>>()
  /** What was read since the change on its way went out: somebody may have written there after it. */
  let readMeanwhile: Set<string> | 'all' = new Set()
  let reading: Promise<void> | undefined
  let isBehind = false
  let isOver = false
  let timer: ReturnType<typeof setTimeout> | undefined
  let laterTimer: ReturnType<typeof setTimeout> | undefined

  async function whileReading<T>(
    read: () => Promise<T>,
    take: (found: T, late: Set<string>) => void,
  ) {
    const late = new Set<string>()
    reads.add(late)
    try {
      take(await read(), late)
    } finally {
      reads.delete(late)
    }
    for (const id of late) again.add(id)
    if (late.size) soon()
  }

  async function readFromStart() {
    const first = rows.isRead() ? undefined : await kind.readFirst?.(scope)
    if (first?.isAll) return first.rows
    if (first) {
      rows.showFirst(first.rows)
      onFirst()
    }
    return kind.read(scope)
  }
  const readAll = () =>
    whileReading(readFromStart, (found, late) => {
      rows.takeAll(found, late)
      readMeanwhile = 'all'
      onRead()
    })
  const readSome = (ids: readonly string[]) =>
    whileReading(
      () => kind.read(scope, ids),
      (found, late) => {
        const fresh = ids.filter((id) => !late.has(id))
        rows.takeSome(fresh, found)
        if (readMeanwhile !== 'all') for (const id of fresh) readMeanwhile.add(id)
        onRead(fresh)
      },
    )

  async function readChanges() {
    const asked = [...again]
    again.clear()
    try {
      const answer = await callDatabase('read_kept_changes', {
        p_list: kind.table,
        p_scope: scope,
        p_since: since,
        p_writer: writer,
      })
      const changes = answer as { since: string; ids: string[] | null }
      const ids = changes.ids && [...new Set([...changes.ids, ...asked])]
      if (!ids || !rows.isRead() || ids.length > kind.mostByIds) await readAll()
      else if (ids.length) await readSome(ids)
      since = changes.since
    } catch (error) {
      for (const id of asked) again.add(id)
      throw error
    }
  }

  async function catchUp(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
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
    } catch (error) {
      if (toBackendError(error).kind === 'refused') {
        since = undefined
        onRefused()
      }
      throw error
    } finally {
      reading = undefined
    }
  }

  function soon() {
    if (isOver) return
    clearTimeout(laterTimer)
    timer ??= setTimeout(() => {
      timer = undefined
      catchUp().catch((error) => {
        if (!isPassing(toBackendError(error))) {
          console.error(`Failed to read what changed in ${kind.table}:`, error)
        }
        if (rows.isRead()) later()
      })
    }, pause)
  }
  function later() {
    clearTimeout(laterTimer)
    if (!isOver) laterTimer = setTimeout(soon, laterPause)
  }

  return {
    since: () => since,
    /** Goes on from the copy on the device. */
    goOn(mark: string) {
      since = mark
    },
    catchUp,
    soon,
    later,
    /** A change goes out. */
    noteSent() {
      readMeanwhile = new Set()
    },
    /** It was stored; answers on their way may not know of it. */
    noteStored(ids: Iterable<string>) {
      for (const id of ids) {
        for (const late of reads) late.add(id)
        const isReadMeanwhile = readMeanwhile === 'all' || readMeanwhile.has(id)
        if (kind.isCompletedByServer || isReadMeanwhile) again.add(id)
      }
      if (again.size) soon()
    },
    readAgain(ids: Iterable<string>) {
      for (const id of ids) again.add(id)
      if (again.size) soon()
    },
    end() {
      isOver = true
      clearTimeout(timer)
      clearTimeout(laterTimer)
    },
  }
}
