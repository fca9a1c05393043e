import { queryClient } from '#core/data/queries.ts'
import { rowPlaces, sharePlaces } from '#lib/databases/model.ts'
import { changedRow, type KeptRow, type Outcome, stepsOf, type Waiting } from './keptChange.ts'
import type { KeptListKind } from './listKind.ts'

// Looking through 100,000 rows for the one that changed takes longer than all else together.
queryClient.setQueryDefaults(['kept'], { structuralSharing: false })

const nothing: never[] = []

/** A list's rows: as the server is known to have them, and as they are shown, with what waits to be stored. */
export function openListRows<Row extends KeptRow>(
  kind: KeptListKind<Row>,
  queryKey: readonly unknown[],
  waiting: () => readonly Waiting<Row>[],
) {
  let stored = new Map<string, Row>()
  /** Rows that somebody else removed while this window knew them. */
  const left = new Map<string, Row>()
  /** What was stored here while the list was first read, which its rows may not tell yet. */
  const early = new Map<string, ((row: Row | undefined) => Row | undefined)[]>()
  let shown: readonly Row[] = nothing
  let isRead = false

  const rowOf = (id: string) => shown[rowPlaces(shown).get(id) ?? -1]
  /** A row with what waits for it. */
  const withWaiting = (id: string) =>
    waiting().reduce((row, { change }) => changedRow(row, id, change, kind), stored.get(id))

  function showAll() {
    const added = waiting().flatMap(({ change }) => change.added?.map(({ id }) => id) ?? [])
    const ids = new Set([...stored.keys(), ...added])
    return [...ids].flatMap((id) => withWaiting(id) ?? []).sort(kind.order)
  }
  /** The others stay the same objects at the same places. */
  function showSome(ids: Iterable<string>) {
    const places = rowPlaces(shown)
    const next = [...shown]
    const gone = new Set<string>()
    let isMoved = false
    for (const id of ids) {
      const row = withWaiting(id)
      const place = places.get(id)
      if (place === undefined && row) next.push(row)
      else if (place !== undefined && !row) gone.add(id)
      if (place === undefined || !row) {
        isMoved ||= row !== undefined
        continue
      }
      isMoved ||= kind.order(next[place]!, row) !== 0
      next[place] = row
    }
    const all = gone.size ? next.filter(({ id }) => !gone.has(id)) : next
    if (isMoved) return all.sort(kind.order)
    if (gone.size === 0) sharePlaces(shown, all)
    return all
  }

  /** Draws some rows anew, or all. */
  function show(ids?: Iterable<string>) {
    if (!isRead) return
    shown = ids ? showSome(ids) : showAll()
    queryClient.setQueryData(queryKey, shown)
  }

  return {
    shown: () => shown,
    stored: () => stored.values(),
    isStored: (id: string) => stored.has(id),
    /** False while there are none, or only the first of many. */
    isRead: () => isRead,
    rowOf,
    /** Also one that somebody else removed. */
    lastKnown: (id: string) => rowOf(id) ?? left.get(id),
    show,
    showFirst(rows: readonly Row[]) {
      if (!isRead) shown = rows
    },

    /** Takes the whole list from the server. Rows that were written here since it was asked stay as they are. */
    takeAll(found: readonly Row[], late: ReadonlySet<string> = new Set()) {
      const next = new Map(found.map((row) => [row.id, row]))
      for (const id of late) {
        const written = early.get(id) ?? []
        const row = isRead
          ? stored.get(id)
          : written.reduce((found, write) => write(found), next.get(id))
        if (row) next.set(id, row)
        else next.delete(id)
      }
      for (const [id, row] of stored) if (!next.has(id)) left.set(id, row)
      stored = next
      early.clear()
      isRead = true
      show()
    },
    /** Takes some rows from the server; those that it doesn't have are gone. */
    takeSome(ids: readonly string[], found: readonly Row[]) {
      const now = new Map(found.map((row) => [row.id, row]))
      for (const id of ids) {
        const row = now.get(id)
        const held = stored.get(id)
        if (row) stored.set(id, row)
        else if (held) {
          left.set(id, held)
          stored.delete(id)
        }
      }
      show(ids)
    },
    /** Takes a change that was stored for the server's, with what others had written there. */
    takeStored({ change }: Waiting<Row>, { disputed, gone, stayed }: Outcome) {
      const [lost, kept] = [new Set(gone), new Set(stayed)]
      for (const [id, { fields }] of stepsOf(change)) {
        if (kept.has(id)) continue
        const theirs = disputed.get(id)
        const write = (before: Row | undefined) => {
          const row = lost.has(id) ? undefined : changedRow(before, id, change, kind)
          return row && fields && theirs ? kind.patch(row, theirs) : row
        }
        const held = stored.get(id)
        const row = write(held)
        if (row) stored.set(id, row)
        else stored.delete(id)
        if (held && lost.has(id)) left.set(id, held)
        if (!isRead) early.set(id, [...(early.get(id) ?? []), write])
      }
    },
    /** The right to read it has ended. */
    forget() {
      stored = new Map()
      left.clear()
      shown = nothing
      isRead = false
    },
  }
}

export type ListRows<Row extends KeptRow> = ReturnType<typeof openListRows<Row>>
