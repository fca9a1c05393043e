import { supabase } from '#core/data/client.ts'
import { type BackendError, dataOf, toBackendError } from '#core/data/errors.ts'
import { queryClient } from '#core/data/queries.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Json } from '#lib/database.generated.ts'
import type { Cells } from '#lib/databases/model.ts'
import {
  byPosition,
  changeColumns,
  changeRows,
  inverseOf,
  type PropertyRecord,
  type RowRecord,
  type SheetChange,
} from '#lib/databases/sheetChange.ts'
import { keepChanges, takeChanges, withoutDisputed } from './keptChanges.ts'
import { isPassing, storeChange } from './storeChange.ts'

/** Names this window in what it writes, so that it needn't follow its own changes. */
export const writer = crypto.randomUUID()

/** Rows of one answer: enough to need few, and few enough that nobody else waits long. */
const page = 10_000
/** Answers that are asked for at the same time: while one is worked out, another one is read. */
const sideBySide = 3
const screenful = 60
/** Changes by others that come close together are read and drawn once. */
const pause = 60
const retries = [1000, 2000, 5000, 10_000, 30_000]

type StoredRow = [
  id: string,
  position: number,
  /** By the place of their column, where it was among those named. */
  cells: Cells,
  /** Nothing where they are those of the row before. */
  stamps: [created_by: string | null, created_at: string, updated_at: string] | null,
  /** An answer of long rows ends before all of them are told. */
  isCut: boolean,
]
/** Names of columns are shortened one by one, which takes longer than it saves where there are many. */
const shortened = 30

interface Sent {
  id: string
  change: SheetChange
  inverse: SheetChange
  /** When it was stored, counted in stored changes; nothing while it is on its way. */
  storedAt?: number
  settle: (error?: BackendError) => void
}

/**
 * One tab's rows and columns in this window. What someone does shows at once and is sent in order, one
 * change at a time; what the backend refuses is taken back. It outlives the screen, so that leaving a tab
 * loses nothing.
 */
function openSheetTable(userId: string, databaseId: string) {
  const rowsKey = ['gridmere-rows', databaseId]
  const columnsKey = ['gridmere-properties', databaseId]
  const listeners = new Set<() => void>()
  /** Own changes that an answer on its way may not hold yet. */
  let log: Sent[] = []
  let waiting: Sent[] = []
  let storedCount = 0
  let reading = 0
  let isSending = false
  let storedRows = 0
  let failure: string | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let failures = 0
  let isEnded = false
  const keeper = crypto.randomUUID()

  const tell = () => {
    for (const listener of listeners) listener()
  }
  const rows = () => queryClient.getQueryData<readonly RowRecord[]>(rowsKey) ?? []
  const columns = () => queryClient.getQueryData<readonly PropertyRecord[]>(columnsKey) ?? []
  const apply = (change: SheetChange) => {
    queryClient.setQueryData<readonly RowRecord[]>(
      rowsKey,
      (held) => held && changeRows(held, change, databaseId),
    )
    queryClient.setQueryData<readonly PropertyRecord[]>(
      columnsKey,
      (held) => held && changeColumns(held, change, databaseId),
    )
  }

  /** Own changes that the answer of a read that begins now may lack are laid over it. */
  function beginReading() {
    const begun = storedCount
    const missing = () => log.filter(({ storedAt = Infinity }) => storedAt > begun)
    return {
      columns: (found: readonly PropertyRecord[]) =>
        missing().reduce((held, { change }) => changeColumns(held, change, databaseId), found),
      rows(found: readonly RowRecord[]) {
        const late = missing()
        // Somebody may have written there after us: what is stored has the last word.
        for (const { change, storedAt } of late) if (storedAt) readAgain(touchedRows(change))
        return late.reduce((held, { change }) => changeRows(held, change, databaseId), found)
      },
    }
  }

  async function ask(
    args: {
      p_count: number
      p_ids?: string[]
      p_after_position?: number
      p_after_id?: string
      p_until_position?: number
      p_until_id?: string
    },
    signal?: AbortSignal,
  ): Promise<RowRecord[]> {
    const found: StoredRow[] = []
    const ids = columns().map(({ id }) => id)
    const p_columns = ids.length > shortened ? [] : ids
    do {
      const last = found.at(-1)
      const call = supabase.rpc('read_table_rows', {
        p_database_id: databaseId,
        ...args,
        p_columns,
        p_count: args.p_count - found.length,
        ...(last && { p_after_position: last[1], p_after_id: last[0] }),
      })
      const answer = dataOf(await (signal ? call.abortSignal(signal) : call))
      for (const row of answer as unknown as StoredRow[]) found.push(row)
    } while (found.at(-1)?.[4])
    let stamps: StoredRow[3] = null
    return found.map(([id, position, cells, own]) => {
      stamps = own ?? stamps
      const data: Cells = {}
      for (const key in cells) data[p_columns[Number(key)] ?? key] = cells[key]
      const [created_by, created_at, updated_at] = stamps!
      return {
        id,
        database_id: databaseId,
        position,
        data: data as Json,
        created_by,
        created_at,
        updated_at,
        page_id: null,
        parent_row_id: null,
      }
    })
  }

  /** While something is read, own changes are remembered after they were stored. */
  async function whileReading<T>(work: (read: ReturnType<typeof beginReading>) => Promise<T>) {
    reading += 1
    try {
      return await work(beginReading())
    } finally {
      reading -= 1
      forget()
    }
  }

  const readColumns = (ask: () => Promise<readonly PropertyRecord[]>) =>
    whileReading(async (read) => read.columns(await ask()))

  const readRows = (signal: AbortSignal): Promise<readonly RowRecord[]> =>
    whileReading(async (read) => {
      const places = supabase.rpc('read_table_places', { p_database_id: databaseId, p_step: page })
      const ends = dataOf(await places.abortSignal(signal)) as [position: number, id: string][]
      const parts: RowRecord[][] = []
      let next = 0
      const readParts = async () => {
        while (next <= ends.length) {
          const part = next
          next += 1
          const [after, until] = [ends[part - 1], ends[part]]
          const range = {
            // A few may have come in between.
            p_count: 2 * page,
            ...(after && { p_after_position: after[0], p_after_id: after[1] }),
            ...(until && { p_until_position: until[0], p_until_id: until[1] }),
          }
          parts[part] = await ask(range, signal)
        }
      }
      await Promise.all(Array.from({ length: sideBySide }, readParts))
      return read.rows(parts.flat())
    })

  /** A screenful, which is a short table's whole list. */
  const readFirstRows = (signal: AbortSignal): Promise<readonly RowRecord[]> =>
    whileReading(async (read) => {
      const found = await ask({ p_count: screenful }, signal)
      if (found.length === screenful) return found
      const all = read.rows(found)
      queryClient.setQueryData(rowsKey, all)
      return all
    })

  const forget = () => {
    if (reading === 0) log = log.filter(({ storedAt }) => storedAt === undefined)
  }

  /** Rows that others changed, to be read again soon. */
  const stale = new Set<string>()
  let _staleTimer: ReturnType<typeof setTimeout> | undefined
  function readAgain(ids: readonly string[] | null) {
    if (ids === null || stale.size + ids.length > 5000) {
      stale.clear()
      void queryClient.invalidateQueries({ queryKey: rowsKey })
      return
    }
    for (const id of ids) stale.add(id)
    if (stale.size) _staleTimer ??= setTimeout(readStale, pause)
  }
  async function readStale() {
    _staleTimer = undefined
    // The list on its way may be older than what was told meanwhile.
    if (queryClient.isFetching({ queryKey: rowsKey })) {
      _staleTimer = setTimeout(readStale, pause)
      return
    }
    const ids = [...stale]
    stale.clear()
    await whileReading(async (read) => {
      const found = await ask({ p_ids: ids, p_count: ids.length })
      const now = new Map(found.map((row) => [row.id, row]))
      const asked = new Set(ids)
      queryClient.setQueryData<readonly RowRecord[]>(rowsKey, (held) => {
        if (!held) return held
        const next = held.flatMap((row) => {
          if (!asked.has(row.id)) return row
          const stored = now.get(row.id)
          now.delete(row.id)
          return stored ?? []
        })
        for (const row of now.values()) next.push(row)
        return read.rows(next.sort(byPosition))
      })
    }).catch((error) => {
      console.error('Failed to read changed rows:', error)
      void queryClient.invalidateQueries({ queryKey: rowsKey })
    })
  }

  /** Only while something fails: what is stored at once needs no copy. */
  const keep = () => {
    if (failures > 0 || isEnded) keepChanges(userId, databaseId, keeper, waiting)
  }

  async function send() {
    clearTimeout(timer)
    if (isSending) return
    isSending = true
    for (let next = waiting[0]; next && !isEnded; next = waiting[0]) {
      try {
        await storeChange({
          id: next.id,
          databaseId,
          change: next.change,
          inverse: next.inverse,
          writer,
          onProgress: (count) => {
            storedRows = count
            tell()
          },
        })
        waiting = waiting.slice(1)
        keep()
        if (waiting.length === 0) failures = 0
        failure = undefined
        storedCount += 1
        next.storedAt = storedCount
        next.settle()
        forget()
        tell()
      } catch (cause) {
        const error = toBackendError(cause)
        // Without its writer's rights everything is refused: it waits for them.
        const isSignedOut = isEnded || !(await isSignedIn())
        if (isSignedOut || isPassing(error)) {
          failure = error.message
          timer = setTimeout(send, retries[Math.min(failures, retries.length - 1)])
          failures += 1
          keep()
          tell()
          break
        }
        takeBack(next, error)
      }
    }
    isSending = false
  }

  const isSignedIn = async () => {
    const { data } = await supabase.auth.getSession()
    return (data.session?.user.id ?? '') === userId
  }

  function takeBack(refused: Sent, error: BackendError) {
    waiting = waiting.filter((each) => each !== refused)
    keep()
    log = log.filter((each) => each !== refused)
    apply(refused.inverse)
    // What stands there now may be somebody else's.
    readAgain(touchedRows(refused.change))
    void queryClient.invalidateQueries({ queryKey: columnsKey })
    refused.settle(error)
    tell()
  }

  /** Shows a change and stores it. Rejects, and has taken it back, when it was refused. */
  function commit(
    change: SheetChange,
    id: string = crypto.randomUUID(),
  ): { inverse: SheetChange; stored: Promise<void> } {
    const inverse = inverseOf(change, rows(), columns())
    apply(change)
    const stored = new Promise<void>((resolve, reject) => {
      const sent = {
        id,
        change,
        inverse,
        settle: (error?: Error) => (error ? reject(error) : resolve()),
      }
      log.push(sent)
      waiting = [...waiting, sent]
    })
    keep()
    stored.catch((error: BackendError) => {
      console.error('Failed to change the table:', error)
      // In a later task: whoever waits for it may say so in its place.
      setTimeout(() => {
        if (error.isShown) return
        toast.error('This change was not saved', { description: error.message })
      })
    })
    tell()
    void send()
    return { inverse, stored }
  }

  /** Stores what could not be stored earlier. */
  function resume() {
    let lost = 0
    for (const kept of takeChanges(userId, databaseId, keeper)) {
      const { change, disputed } = withoutDisputed(kept, rows())
      lost += disputed
      commit(change, kept.id)
    }
    if (lost) {
      toast.warning('Some of your unsaved changes were left out', {
        description: `Somebody changed ${lost === 1 ? 'the same cell' : `the same ${lost} cells`} since.`,
      })
    }
  }

  return {
    readColumns,
    readRows,
    readFirstRows,
    readAgain,
    rows,
    columns,
    commit,
    resume,
    retry: send,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },
    /** What isn't stored yet waits on the device until its writer is back. */
    end() {
      clearTimeout(timer)
      isEnded = true
      keep()
    },
    /** Why changes wait; nothing while all goes well. */
    failure: () => failure,
    waitingCount: () => waiting.length,
    /** How many rows of a large change have arrived; it needs seconds. */
    storedRows: () => storedRows,
  }
}

const touchedRows = ({ added = [], removed = [], cells, positions }: SheetChange): string[] => [
  ...added.map(({ id }) => id),
  ...removed,
  ...(cells?.keys() ?? []),
  ...(positions?.keys() ?? []),
]

export type SheetTable = ReturnType<typeof openSheetTable>

const open = new Map<string, SheetTable>()

let writerUserId: string | undefined
let isFollowed = false

/** What is sent carries the rights of whoever is signed in, so nothing may outlast its writer's session. */
function endAll() {
  for (const table of open.values()) table.end()
  open.clear()
}

/** Says who works in this window. What somebody before them hadn't stored yet waits on the device. */
export function followWriter(userId: string | undefined): void {
  if (!isFollowed) {
    isFollowed = true
    // They may sign out while another app is in front.
    supabase.auth.onAuthStateChange((_, session) => followWriter(session?.user.id))
  }
  if (userId === writerUserId) return
  writerUserId = userId
  endAll()
}

/** A tab's data, the same object for all who ask. */
export function sheetTable(databaseId: string): SheetTable {
  const table = open.get(databaseId) ?? openSheetTable(writerUserId ?? '', databaseId)
  open.set(databaseId, table)
  return table
}

addEventListener('online', () => {
  for (const table of open.values()) void table.retry()
})
addEventListener('beforeunload', (event) => {
  if ([...open.values()].some((table) => table.waitingCount() > 0)) event.preventDefault()
})
