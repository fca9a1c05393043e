/*
 * Puts in-memory sample rows and stored records behind the same methods, choosing between them by
 * whether an id or scope starts with "sample". sampleRows wraps a table's store and opens it on
 * first use, useSampleList subscribes a component to it, and sampled spreads the given records and
 * replaces their reading and writing methods. Sample writes end in the store's change, and lists
 * are filtered and sorted here. Everything else passes on to the records.
 */
import { useSyncExternalStore } from 'react'
import type { AnnouncedTable, NewRow, Row, RowChange } from '#core/data/client.ts'
import type { defineRecords, ListWish, RecordList, RecordPages } from '#core/data/records.ts'
import { openSampleRows, sampleScope } from '#core/live/sampleRows.ts'
import { sortRows } from '#core/ui/sortRows.ts'
import { matchesSearch } from '#lib/text.ts'

type Held = { id: string; created_at: string }
type Fields = Record<string, unknown>

/** Whether an id, or the place of a list, is one of the sample practice. */
export const isSample = (id: string | null | undefined): boolean =>
  id?.startsWith('sample') ?? false

/** The samples of one table. They live as long as the page, and nothing of them leaves it. */
export function sampleRows<Kind extends Held>(make: () => readonly Kind[]) {
  const open = () =>
    openSampleRows<Kind>(
      {
        // Compares the times as text, newest first, which holds only while they share one ISO
        // format.
        order: (a, b) => (a.created_at < b.created_at ? 1 : -1),
        nameOf: (row) => {
          // Only null and undefined fall through to the next field, so an empty title still counts
          // as the name.
          const { title, name, subject } = row as Fields
          return String(title ?? name ?? subject ?? '')
        },
        fieldOf: (row, field) => (row as Fields)[field],
        patch: (row, fields) => ({ ...row, ...fields }),
      },
      make(),
    )
  let opened: ReturnType<typeof open> | undefined
  /** Made when they are first asked for, so that their days are near today. */
  return () => {
    // One store per sampleRows call: every caller gets the same rows and sees the same changes,
    // and make runs only once.
    opened ??= open()
    return opened
  }
}
export type SampleRows<Kind extends Held> = ReturnType<typeof sampleRows<Kind>>

export const useSampleList = <Kind extends Held>(samples: SampleRows<Kind>) => {
  const store = samples()
  // React compares what store.rows returns by identity, so it has to give the same array until
  // something changes.
  return useSyncExternalStore(store.subscribe, store.rows)
}

/** Rows on screen, in the form of a query that has answered. */
const answered = <Kind>(rows: Kind[]): RecordList<Kind> => ({
  rows,
  isLoading: false,
  query: { data: rows, error: null, refetch: () => undefined },
})

type Records<T extends AnnouncedTable> = ReturnType<typeof defineRecords<T>>

/** Records that the sample practice has as well: who shows or changes them needn't know which of the two is open. */
export function sampled<T extends AnnouncedTable>(
  records: Records<T>,
  samples: SampleRows<Row<T> & Held>,
) {
  type Own = Row<T> & Held
  const { scope, order } = records
  const cellOf = (row: Own, column: string) => (row as Fields)[column]

  // The general sample scope takes every row; another sample id must equal the row's scope column.
  function listed(all: readonly Own[], scopeId: string, wish: ListWish): Own[] {
    const { search, only = {}, sort } = wish
    const found = all.filter(
      (row) =>
        (scopeId === sampleScope || cellOf(row, scope) === scopeId) &&
        Object.entries(only).every(([column, value]) => cellOf(row, column) === value) &&
        matchesSearch(
          search?.text ?? '',
          (search?.columns ?? []).map((column) => String(cellOf(row, column) ?? '')),
        ),
    )
    // Keys are applied from last to first, so the wished column, sorted last, weighs most and the
    // records' own order settles ties, provided sortRows keeps equal rows in place.
    const orders = [...(sort ? [[sort.column, sort.direction] as const] : []), ...order]
    return orders
      .toReversed()
      .reduce(
        (rows, [column, direction]) =>
          sortRows(rows, (row) => cellOf(row, column) as string | number | null, direction),
        found,
      )
  }
  // Keeps sample ids away from the stored records, whose hooks then get undefined.
  const own = (scopeId: string | null | undefined) => (isSample(scopeId) ? undefined : scopeId)
  const change = (id: string, values: object) =>
    samples().change({ changed: new Map([[id, values as Fields]]) })

  const add = async (row: NewRow<T>): Promise<Row<T>> => {
    if (!isSample(String((row as Fields)[scope] ?? ''))) return records.add(row)
    const now = new Date().toISOString()
    // Set after the spread, so these win over the row's own values. The id's prefix lets update,
    // save and remove find the sample side again.
    const whole = { ...row, id: `sample-${crypto.randomUUID()}`, created_at: now, updated_at: now }
    samples().change({ added: [whole as unknown as Own] })
    return whole as unknown as Row<T>
  }
  return {
    ...records,
    useList(scopeId: string | null | undefined): RecordList<Row<T>> {
      // Both hooks run on every render, because React needs the same hooks in the same order; only
      // the result is chosen.
      const real = records.useList(own(scopeId))
      const made = useSampleList(samples)
      return scopeId && isSample(scopeId) ? answered(listed(made, scopeId, {})) : real
    },
    usePages(scopeId: string | null | undefined, wish: ListWish): RecordPages<Row<T>> {
      const real = records.usePages(own(scopeId), wish)
      const made = useSampleList(samples)
      return scopeId && isSample(scopeId) ? answered(listed(made, scopeId, wish)) : real
    },
    add,
    // The expected values go only to stored records; a sample row is changed without comparing
    // them.
    async update(changed: { id: string } & RowChange<T>, expected?: Partial<Row<T>>) {
      const { id, ...values } = changed
      if (isSample(id)) change(id, values)
      else await records.update(changed, expected)
    },
    // A new row is placed by its scope, an opened one by its id.
    async save(opened: (Row<T> & { id: string }) | undefined, row: NewRow<T>) {
      if (!opened) await add(row)
      else if (isSample(opened.id)) change(opened.id, row)
      else await records.save(opened, row)
    },
    async remove(id: string) {
      if (isSample(id)) samples().change({ removed: [id] })
      else await records.remove(id)
    },
  }
}
