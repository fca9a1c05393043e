import type { SupabaseClient } from '@supabase/supabase-js'
import { infiniteQueryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { changesOf } from '#lib/changes.ts'
import { containingInGroup } from '#lib/searchPattern.ts'
import { changeMany, type ManyWords } from './changeMany.ts'
import {
  type AnnouncedTable,
  type NewRow,
  type Row,
  type RowChange,
  supabase,
  type TableName,
} from './client.ts'
import { BackendError, dataOf } from './errors.ts'
import { useLiveRows } from './liveRows.ts'
import { tableQuery } from './queries.ts'
import { readAll } from './readAll.ts'
import { write } from './write.ts'

type Column<T extends TableName> = keyof Row<T> & string
/** "refused" stands above the reason why a change failed. */
type Messages = Partial<
  Record<
    // What was done,
    | 'added'
    | 'updated'
    | 'removed'
    | 'archived'
    | 'restored'
    // and the titles of what failed: a change, a new record, a deletion.
    | 'refused'
    | 'notAdded'
    | 'notRemoved',
    string
  >
>

interface RecordsOptions<T extends AnnouncedTable> {
  /** One that is announced, so that a colleague's new row appears in an open list. */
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
  /** For records that are approved as they were seen: a change succeeds once the screen shows it. */
  untilShown?: boolean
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

/** Which rows of a long list are wanted, and in which order. */
export interface ListWish {
  /** The text stands in one of these columns, or one of them holds one of the values given for it. */
  search?: {
    text: string
    columns: readonly string[]
    values?: Readonly<Record<string, readonly string[]>>
  }
  /** Only rows with these values. */
  only?: Readonly<Record<string, unknown>>
  /** In the records' own order without. */
  sort?: { column: string; direction: 'asc' | 'desc' }
}

export interface RecordPages<Item> extends RecordList<Item> {
  /** Reads on; missing once everything is there. */
  readOn?: () => unknown
}

/** So many rows of a long list at a time. */
const pageSize = 200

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
export function defineRecords<T extends AnnouncedTable>(options: RecordsOptions<T>) {
  const {
    table,
    scope,
    order,
    columns,
    where = {},
    atMost,
    defaults,
    messages = {},
    untilShown,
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
        let query = rows()
          .update(values as never)
          .eq('id', id)
        for (const [column, value] of Object.entries(expected))
          query = value === null ? query.is(column, null) : query.eq(column, value)
        const [row] = dataOf(await query.select(read)) ?? []
        if (!row) throw refused(Object.keys(expected).length > 0 ? overtaken : undefined)
        return row
      },
      changes,
      success,
      failure: messages.refused,
      untilShown,
    })

  const add = (row: NewRow<T>) =>
    write<Row<T>>({
      run: async () => {
        const values = { ...defaults?.(), ...row }
        return dataOf(await rows().insert(values).select(read).single()) as Row<T>
      },
      changes,
      success: messages.added,
      failure: messages.notAdded,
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

  /** A part of a long list. */
  const wished =
    (scopeId: string | null | undefined, { search, only = {}, sort }: ListWish) =>
    (from: number, to: number) => {
      let query = rows()
        .select(read)
        .match({ ...where, ...only, [scope]: scopeId })
      if (search?.text.trim()) {
        const text = containingInGroup(search.text.trim())
        const values = Object.entries(search.values ?? {}).filter(([, ids]) => ids.length > 0)
        const either = [
          ...search.columns.map((column) => `${column}.ilike.${text}`),
          ...values.map(([column, ids]) => `${column}.in.(${ids.join()})`),
        ]
        if (either.length > 0) query = query.or(either.join())
      }
      if (sort) {
        query = query.order(sort.column, {
          ascending: sort.direction === 'asc',
          nullsFirst: false,
        })
      }
      for (const [column, direction] of order)
        query = query.order(column, { ascending: direction === 'asc' })
      return query.order('id').range(from, to)
    }

  const pages = (scopeId: string | null | undefined, wish: ListWish) =>
    infiniteQueryOptions({
      queryKey: [options.key, scopeId ?? null, 'pages', wish],
      meta: { tables: [table] },
      enabled: Boolean(scopeId),
      initialPageParam: 0,
      getNextPageParam: (last: Row<T>[], all) =>
        last.length < pageSize ? undefined : all.length * pageSize,
      // The list stays in view while a narrower one is read.
      placeholderData: (before) => before,
      queryFn: async ({ pageParam: from, signal }) => {
        const page = wished(scopeId, wish)(from, from + pageSize - 1)
        return (dataOf(await page.abortSignal(signal)) ?? []) as Row<T>[]
      },
    })

  return {
    ...options,
    list,

    /** The same part by part, for a list that is too long to be read whole. */
    usePages: (scopeId: string | null | undefined, wish: ListWish): RecordPages<Row<T>> => {
      const query = useInfiniteQuery(pages(scopeId, wish))
      useLiveRows([table], scope, scopeId)
      const data = useMemo(() => query.data?.pages.flat(), [query.data])
      return {
        rows: data ?? none,
        isLoading: query.isLoading,
        query: { data, error: query.error, refetch: query.refetch },
        readOn: query.hasNextPage ? () => query.fetchNextPage() : undefined,
      }
    },

    /** All that a long list would show in the end, for a file of it. */
    readWished: (scopeId: string, wish: ListWish): Promise<Row<T>[]> =>
      readAll(wished(scopeId, wish)),

    /** The records of one scope, such as a company's. Without a scope id nothing is asked for. */
    useList: (scopeId: string | null | undefined): RecordList<Row<T>> => {
      const query = useQuery(list(scopeId))
      useLiveRows([table], scope, scopeId)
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
        failure: messages.notRemoved,
      }),

    /** The selected rows of a list: those that may go do, and one message tells of all. */
    removeMany: <Item extends { id: string }>(items: readonly Item[], words: ManyWords<Item>) =>
      changeMany({
        ...words,
        items,
        done: 'deleted',
        ask: (ids) => rows().delete().in('id', ids).select('id'),
        changes,
      }),

    /** The same change to all of them: `done` says what it makes of them, as in "archived". */
    updateMany: <Item extends { id: string }>(
      items: readonly Item[],
      values: RowChange<T>,
      words: ManyWords<Item> & { done: string },
    ) =>
      changeMany({
        ...words,
        items,
        ask: (ids) =>
          rows()
            .update(values as never)
            .in('id', ids)
            .select('id'),
        changes,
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
