import type { SupabaseClient } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'
import { changesOf } from '#lib/changes.ts'
import { type NewRow, type Row, type RowChange, supabase, type TableName } from './client.ts'
import { BackendError, dataOf } from './errors.ts'
import { tableQuery } from './queries.ts'
import { readAll } from './readAll.ts'
import { write } from './write.ts'

type Column<T extends TableName> = keyof Row<T> & string
type Messages = Partial<Record<'added' | 'updated' | 'removed' | 'archived' | 'restored', string>>

interface RecordsOptions<T extends TableName> {
  table: T
  /** First element of the query key; the scope id follows. */
  key: string
  /** The column that says whose records they are. */
  scope: Column<T>
  order: [column: Column<T>, direction: 'asc' | 'desc'][]
  /** For a table with columns that nobody reads: the others. */
  columns?: readonly Column<T>[]
  /** Only rows with these values are listed. */
  where?: Partial<Row<T>>
  /** Keeps the last answer on this device, so that the page can start without a connection. */
  isKept?: boolean
  /** The newest so many; without it the list is read whole, past the row limit. */
  atMost?: number
  /** Values that a new row gets when the caller gives none. */
  defaults?: () => Partial<NewRow<T>>
  messages?: Messages
  /** Further tables that the database changes when these records change. */
  alsoChanges?: TableName[]
}

export interface RecordList<Item> {
  /** Empty until something was read; a screen that shows the list itself reads `query`. */
  rows: Item[]
  isLoading: boolean
  /** For the faces of a table or view: loading, failed, empty, ready. */
  query: { data: Item[] | undefined; error: Error | null; refetch: () => unknown }
}

/** One and the same empty list, so that a screen without rows does not render again and again. */
const none: never[] = []

/** A row that is missing from the answer was not changed: gone, or not the caller's to change. */
const refused = (
  reason = "This wasn't saved. You may not have the right to change it, or it no longer exists.",
) => new BackendError('refused', reason)

const overtaken =
  'This wasn’t saved: it has been changed meanwhile. Open it again to see how it stands now.'

/** Deletes a row, or says why it wasn't: for what needs more than `remove` of its records does. */
export async function removeRow(table: TableName, id: string, reason?: string): Promise<void> {
  const rows = (supabase as unknown as SupabaseClient).from(table)
  const gone = dataOf(await rows.delete().eq('id', id).select('id')) ?? []
  if (gone.length === 0) throw refused(reason)
}

/**
 * One kind of record: how it is listed and everything that can be done to it.
 * Column names and values are checked against the database's own tables.
 */
export function defineRecords<T extends TableName>(options: RecordsOptions<T>) {
  const {
    table,
    scope,
    order,
    columns,
    where = {},
    atMost,
    defaults,
    messages = {},
    alsoChanges = [],
  } = options
  // The library can't type a table that is itself a type parameter; the types above do that here.
  const rows = () => (supabase as unknown as SupabaseClient).from(table)
  const changes = [table, ...alsoChanges]
  const read = columns?.join() as '*' | undefined

  const change = (
    id: string,
    values: Partial<Row<T>>,
    success?: string,
    expected: Partial<Row<T>> = {},
  ) =>
    write<Row<T>>({
      run: async () => {
        const [row] =
          dataOf(
            await rows()
              .update(values as never)
              .match({ id, ...expected })
              .select(read),
          ) ?? []
        if (!row) throw refused(Object.keys(expected).length > 0 ? overtaken : undefined)
        return row
      },
      changes,
      success,
    })

  const add = (row: NewRow<T>) =>
    write<Row<T>>({
      run: async () => {
        const values = { ...defaults?.(), ...row }
        return dataOf(await rows().insert(values).select(read).single()) as Row<T>
      },
      changes,
      success: messages.added,
    })

  const list = (scopeId: string | null | undefined) =>
    tableQuery<Row<T>[]>({
      key: [options.key, scopeId ?? null],
      tables: [table],
      enabled: Boolean(scopeId),
      isKept: options.isKept,
      read: async (signal) => {
        const page = (from: number, to: number) => {
          let query = rows()
            .select(read)
            .match({ ...where, [scope]: scopeId })
          for (const [column, direction] of order)
            query = query.order(column, { ascending: direction === 'asc' })
          return query.order('id').range(from, to).abortSignal(signal)
        }
        return atMost ? (dataOf(await page(0, atMost - 1)) ?? []) : readAll(page)
      },
    })

  return {
    ...options,
    list,

    /** The records of one scope, such as a company's. Without a scope id nothing is asked for. */
    useList: (scopeId: string | null | undefined): RecordList<Row<T>> => {
      const query = useQuery(list(scopeId))
      return { rows: query.data ?? none, isLoading: query.isLoading, query }
    },

    add,

    /**
     * With `expected`, only where these values still stand: a figure that was worked out from another one
     * must not replace what somebody else has made of it meanwhile.
     */
    update: ({ id, ...values }: { id: string } & RowChange<T>, expected?: Partial<Row<T>>) =>
      change(id, values as Partial<Row<T>>, messages.updated, expected),

    /**
     * Adds what a form holds, or writes to the record that it was opened with only what differs. What
     * others, or a transaction, changed in it meanwhile stays.
     */
    save: async (opened: (Row<T> & { id: string }) | undefined, row: NewRow<T>) => {
      if (!opened) return void (await add(row))
      const changed = changesOf<Row<T>>(opened, row as Partial<Row<T>>)
      if (changed) await change(opened.id, changed, messages.updated)
    },

    remove: (id: string) =>
      write<void>({
        run: () => removeRow(table, id),
        changes,
        success: messages.removed,
      }),

    archive: (id: string) =>
      change(
        id,
        { archived_at: new Date().toISOString() } as unknown as Partial<Row<T>>,
        messages.archived,
      ),
    restore: (id: string) =>
      change(id, { archived_at: null } as unknown as Partial<Row<T>>, messages.restored),
  }
}
