import { supabase } from '#core/data/client.ts'
import { dataOf, toBackendError } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import { mergeCell } from '#lib/databases/mergeCell.ts'
import { type Cells, cellOf } from '#lib/databases/model.ts'
import { packChange } from '#lib/databases/sheetChange.ts'
import { dropKept, keepOnDevice, keptTables, takeKept } from './keptCells.ts'
import { byPosition, type RowRecord, tableRows } from './tableRecords.ts'
import { takeRows } from './useLiveTables.ts'

export type CellsByRow = ReadonlyMap<string, Cells>

/** What was typed into a table and isn't stored yet. */
export interface Unsaved {
  added: readonly RowRecord[]
  cells: CellsByRow
  /** Cells that somebody else changed since; the person says whose stay. */
  disputed: CellsByRow
  /** New places of rows that were moved. */
  places: ReadonlyMap<string, number>
  /** Why the last try failed. What was typed stays, and is shown, until another one succeeds. */
  failure?: string
}

const nothing: Unsaved = { added: [], cells: new Map(), disputed: new Map(), places: new Map() }

/** The most rows that one request inserts. */
const batch = 500
/** Rows that are moved one after the other are stored together. */
const movePause = 300
const retries = [2000, 5000, 10_000, 30_000]

/** Whether another try may succeed. */
const isPassing = (cause: unknown) =>
  !['refused', 'invalid', 'conflict'].includes(toBackendError(cause).kind)

/** A table's rows as the person left them, stored or not. */
export function withUnsaved(rows: readonly RowRecord[], unsaved: Unsaved) {
  const { added, cells, disputed, places } = unsaved
  if (added.length + cells.size + disputed.size + places.size === 0) return rows
  const stored = new Set(added.length ? rows.map(({ id }) => id) : [])
  const all = [...rows, ...added.filter(({ id }) => !stored.has(id))].map((row) => {
    const place = places.get(row.id)
    const placed = place === undefined ? row : { ...row, position: place }
    if (!disputed.has(row.id) && !cells.has(row.id)) return placed
    const typed = { ...disputed.get(row.id), ...cells.get(row.id) }
    return { ...placed, data: { ...(row.data as Cells), ...typed } } as RowRecord
  })
  return places.size ? all.sort(byPosition) : all
}

function withCells(held: CellsByRow, changes: CellsByRow): Map<string, Cells> {
  const all = new Map(held)
  for (const [id, cells] of changes) all.set(id, { ...all.get(id), ...cells })
  return all
}

/**
 * Sends what is typed into one table, in order and one request at a time: what comes while one is under
 * way goes out together with the next. It outlives the screen, so that leaving a page loses nothing, and
 * a copy stays on the device until all is stored.
 */
function openUnsaved(userId: string, databaseId: string) {
  const { queryKey } = tableRows(databaseId)
  const listeners = new Set<() => void>()
  const kept = takeKept(userId, databaseId)
  let state: Unsaved = { ...nothing, ...kept }
  /** What stood in the typed cells, by which it shows whether somebody else changed them since. */
  let before: CellsByRow = kept?.before ?? new Map()
  /** Something failed or waited, and others may have written since. */
  let isLate = kept !== undefined
  let isSending = false
  let sending = Promise.resolve()
  let isOver = false
  let isKept = true
  let failures = 0
  let timer: ReturnType<typeof setTimeout> | undefined

  const change = (next: Unsaved) => {
    state = next
    for (const listener of listeners) listener()
  }
  const isEmpty = () => state.added.length + state.cells.size + state.disputed.size === 0
  const keep = () => {
    const cells = withCells(state.disputed, state.cells)
    isKept = isEmpty()
      ? dropKept(userId, databaseId)
      : keepOnDevice(userId, databaseId, { added: state.added, cells, before })
  }
  const cachedRows = () =>
    new Map(queryClient.getQueryData<RowRecord[]>(queryKey)?.map((row) => [row.id, row]))
  /** What the backend is known to hold where these cells are. */
  const standing = (cells: CellsByRow): CellsByRow => {
    const rows = cachedRows()
    return new Map(
      [...cells].map(([id, typed]) => {
        const row = rows.get(id)
        const stood = Object.keys(typed).map((key) => [key, (row && cellOf(row, key)) ?? null])
        return [id, Object.fromEntries(stood)]
      }),
    )
  }
  const takeStored = (rows: readonly RowRecord[]) => {
    queryClient.setQueryData<RowRecord[]>(
      queryKey,
      (held) => held && takeRows(held, new Map(rows.map((row) => [row.id, row]))),
    )
  }

  async function insertRows(added: readonly RowRecord[]) {
    for (let from = 0; from < added.length; from += batch) {
      const rows = added.slice(from, from + batch)
      // Sent again after a lost answer, they may be there already.
      const sent = rows.map(({ id, database_id, data, position, parent_row_id }) => ({
        id,
        database_id,
        data,
        position,
        parent_row_id,
      }))
      dataOf(
        await supabase
          .from('database_rows')
          .upsert(sent, { onConflict: 'id', ignoreDuplicates: true }),
      )
      const known = cachedRows()
      takeStored(rows.filter(({ id }) => !known.has(id)))
      const done = new Set(rows.map(({ id }) => id))
      change({ ...state, added: state.added.filter(({ id }) => !done.has(id)) })
    }
  }

  async function writeCells(cells: CellsByRow) {
    const held = cachedRows()
    const p_cells = Object.fromEntries(cells) as never
    const written = new Set(await callDatabase('write_cells', { p_cells }))
    const now = cachedRows()
    takeStored(
      [...cells].flatMap(([id, typed]) => {
        const row = now.get(id)
        // One that was told anew meanwhile may hold a later value of somebody else.
        if (!row || row !== held.get(id) || !written.has(id)) return []
        return { ...row, data: { ...(row.data as Cells), ...typed } } as RowRecord
      }),
    )
    const left = new Map<string, Cells>()
    for (const [id, typed] of state.cells) {
      const later = Object.entries(typed).filter(([key, value]) => cells.get(id)?.[key] !== value)
      if (later.length) left.set(id, Object.fromEntries(later))
    }
    // What is typed from now on begins from what was just written.
    before = new Map(
      [...left].map(([id, typed]) => {
        const sent = cells.get(id) ?? {}
        const began = Object.keys(typed).map((key) => [
          key,
          key in sent ? sent[key] : before.get(id)?.[key],
        ])
        return [id, Object.fromEntries(began)]
      }),
    )
    change({ ...state, cells: left })
    if (written.size < cells.size) {
      toast.error('Failed to update cell', {
        description: 'The row was deleted meanwhile, or you may not change it.',
      })
      void queryClient.invalidateQueries({ queryKey })
    }
  }

  async function writePlaces(places: ReadonlyMap<string, number>) {
    try {
      await callDatabase('change_table', {
        p_database_id: databaseId,
        p_change: packChange({ positions: places }),
      })
      queryClient.setQueryData<RowRecord[]>(queryKey, (rows) =>
        rows
          ?.map((row) => {
            const position = places.get(row.id) ?? row.position
            return position === row.position ? row : { ...row, position }
          })
          .sort(byPosition),
      )
    } catch (error) {
      // What was only held up goes out with the next try.
      if (isPassing(error)) throw error
      console.error('Failed to reorder rows:', error)
      toast.error('Failed to save row order')
      void queryClient.invalidateQueries({ queryKey })
    }
    const later = [...state.places].filter(([id, place]) => places.get(id) !== place)
    change({ ...state, places: new Map(later) })
  }

  /** Brings cells that waited together with what others wrote meanwhile. */
  async function meetOthers() {
    if (state.cells.size) {
      await queryClient.cancelQueries({ queryKey })
      const rows = await queryClient.fetchQuery({ ...tableRows(databaseId), staleTime: 0 })
      const now = new Map(rows.map((row) => [row.id, row]))
      const agreed = new Map<string, Cells>()
      const disputed = new Map(state.disputed)
      for (const [id, typed] of state.cells) {
        const row = now.get(id)
        for (const [key, own] of Object.entries(typed)) {
          const merged = row
            ? mergeCell(before.get(id)?.[key], own, cellOf(row, key))
            : { cell: own }
          const target = merged ? agreed : disputed
          target.set(id, { ...target.get(id), [key]: merged ? merged.cell : own })
        }
      }
      change({ ...state, cells: agreed, disputed })
    }
    isLate = false
  }

  /** Ends when all that waits is stored, or a try has failed. */
  function send(): Promise<void> {
    clearTimeout(timer)
    if (!isSending && !isOver) sending = sendAll()
    return sending
  }

  async function sendAll() {
    isSending = true
    try {
      if (isLate) await meetOthers()
      while (!isOver && (state.added.length || state.cells.size || state.places.size)) {
        if (state.added.length) await insertRows(state.added)
        if (state.cells.size) await writeCells(state.cells)
        if (state.places.size) await writePlaces(state.places)
      }
      failures = 0
      if (state.failure) change({ ...state, failure: undefined })
    } catch (cause) {
      const { message } = toBackendError(cause)
      console.error('Failed to update row:', cause)
      // Said once; the table shows it until another try succeeds.
      if (failures === 0) toast.error('Failed to update cell', { id: `unsaved-${databaseId}` })
      isLate = true
      change({ ...state, failure: message })
      if (!isOver && isPassing(cause)) {
        timer = setTimeout(send, retries[Math.min(failures, retries.length - 1)])
      }
      failures += 1
    } finally {
      isSending = false
      if (!isOver) keep()
    }
  }

  return {
    userId,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    read: () => state,
    /** False while something waits that the device could not keep. */
    isSafe: () => isKept || isEmpty(),
    write(changes: CellsByRow) {
      before = withCells(standing(changes), before)
      change({ ...state, cells: withCells(state.cells, changes) })
      keep()
      return send()
    },
    add(rows: readonly RowRecord[]) {
      change({ ...state, added: [...state.added, ...rows] })
      keep()
      return send()
    },
    /** Gives rows new places. */
    move(places: ReadonlyMap<string, number>) {
      change({ ...state, places: new Map([...state.places, ...places]) })
      clearTimeout(timer)
      timer = setTimeout(send, movePause)
    },
    /** Rows that are being deleted need nothing stored any more. */
    forget(ids: ReadonlySet<string>) {
      const others = (cells: CellsByRow) => new Map([...cells].filter(([id]) => !ids.has(id)))
      change({
        ...state,
        cells: others(state.cells),
        disputed: others(state.disputed),
        added: state.added.filter(({ id }) => !ids.has(id)),
        places: new Map([...state.places].filter(([id]) => !ids.has(id))),
      })
      keep()
    },
    retry: send,
    /** Ends a dispute: the person's own cells are stored, or those of the others stay. */
    settle(isOwn: boolean) {
      const { disputed, cells } = state
      // What the others wrote is known now, and no reason to ask again.
      before = withCells(before, standing(disputed))
      change({ ...state, disputed: new Map(), cells: isOwn ? withCells(disputed, cells) : cells })
      keep()
      return send()
    },
    discard() {
      change(nothing)
      keep()
    },
    /** The person has left. What isn't stored waits on the device until they are back. */
    end() {
      isOver = true
      clearTimeout(timer)
    },
  }
}

const open = new Map<string, ReturnType<typeof openUnsaved>>()
let isFollowed = false

/** What is sent carries the rights of whoever is signed in, so nothing may outlast its writer's session. */
function followSession() {
  if (isFollowed) return
  isFollowed = true
  supabase.auth.onAuthStateChange((_, session) => {
    for (const [key, table] of open) {
      if (table.userId === session?.user.id) continue
      table.end()
      open.delete(key)
    }
  })
}

export function unsavedOf(userId: string, databaseId: string) {
  followSession()
  const key = `${userId}/${databaseId}`
  const known = open.get(key) ?? openUnsaved(userId, databaseId)
  open.set(key, known)
  return known
}

/** Sends what waits on this device since the last visit. */
export function sendUnsavedCells(userId: string): void {
  for (const databaseId of keptTables(userId)) void unsavedOf(userId, databaseId).retry()
}

addEventListener('online', () => {
  for (const table of open.values()) void table.retry()
})

addEventListener('beforeunload', (event) => {
  if ([...open.values()].some((table) => !table.isSafe())) event.preventDefault()
})
