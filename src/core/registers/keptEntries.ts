import { useMemo, useSyncExternalStore } from 'react'
import type { TableName } from '#core/data/client.ts'
import type { Fields, KeptChange, KeptRow } from '#core/live/keptChange.ts'
import type { ChangeOptions } from '#core/live/keptList.ts'
import { keptTable } from '#core/live/keptTable.ts'
import type { KeptListKind } from '#core/live/listKind.ts'
import { scopeOf, sendKept } from '#core/live/openLists.ts'
import { openSampleRows, sampleScope } from '#core/live/sampleRows.ts'
import { changeKeptList, useKeptList } from '#core/live/useKeptList.ts'
import { userOnDevice } from '#core/session/userOnDevice.ts'
import type { Entry, RegisterRecords } from './register.ts'

/** A row as `app.hold_entries` makes them: what people write stands in `data`. */
interface HeldRow extends KeptRow {
  workspace_id: string
  kind: string
  data: Fields
  created_by: string | null
  created_at: string
  updated_at: string
}

/** What every entry has beside its own fields. */
type Stamps = Omit<HeldRow, 'kind' | 'data'>
const stamps = ['id', 'workspace_id', 'created_by', 'created_at', 'updated_at']

interface KeptEntriesOptions {
  /** Fields, of whatever kind, that hold long texts: two people may write in one at once. */
  texts?: readonly string[]
  /** The samples under `sampleScope`, by their kinds. */
  samples?: Readonly<Record<string, readonly object[]>>
}

/** A part of a field goes by its own name, as in `partName('tasks', id, 'done')`. */
const fieldName = (key: string) => (stamps.includes(key) ? key : `data.${key}`)
const fieldsOf = (values: object): Fields =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => [fieldName(key), value]))

/** Lists stand in the order in which their entries were made. */
const momentAgo = (seconds: number) => new Date(Date.now() - seconds * 1000).toISOString()

/** An entry with its fields beside each other, the same object for as long as its row is. */
const known = new WeakMap<HeldRow, object>()
function entryOf(row: HeldRow): object {
  let entry = known.get(row)
  if (!entry) {
    const { kind: _, data, ...rest } = row
    entry = { ...data, ...rest }
    known.set(row, entry)
  }
  return entry
}

function useHeldRows(
  held: KeptListKind<HeldRow>,
  samples: ReturnType<typeof openSampleRows<HeldRow>>,
  scopeId: string | null | undefined,
) {
  const isSample = scopeId === sampleScope
  const list = useKeptList(held, isSample ? '' : (scopeId ?? ''))
  const rows = useSyncExternalStore(samples.subscribe, samples.rows)
  return isSample ? { ...list, rows, query: { ...list.query, data: rows, error: null } } : list
}

/**
 * All small lists of an app, in one table (`app.hold_entries`) and one kept list: they open and are written without a
 * connection, merge field by field, and can be taken back. A list is only a description then:
 *
 *     export const entries = keptEntries('capitra_entries', { texts: ['notes'] })
 *
 *     export const advisors = defineRegister({
 *       id: 'advisor', noun: 'advisor', icon: UserRound, hint: '…',
 *       records: entries.of<Advisor>('advisor'),
 *       fields: [{ key: 'name', label: 'Name', required: true }, …],
 *     })
 *
 * `entries.useAll(workspaceId)` goes to the app's `SyncChip`, and the app calls `entries.sendKept` at its start.
 */
export function keptEntries(
  table: TableName,
  { texts = [], samples = {} }: KeptEntriesOptions = {},
) {
  const held = keptTable({
    table: table as 'dealwright_deals',
    scope: 'workspace_id',
    fields: ['kind', 'data'] as never[],
    parts: { data: 1 } as object,
    texts: texts.map(fieldName) as never[],
    order: (a, b) => (a.created_at < b.created_at ? -1 : Number(a.created_at > b.created_at)),
    nameOf(row) {
      const { title, name, ...others } = (row as unknown as HeldRow).data
      const first = [title, name, ...Object.values(others)].find((one) => typeof one === 'string')
      return first as string | undefined
    },
  }) as unknown as KeptListKind<HeldRow>

  const newRow = (kind: string, values: object): HeldRow => {
    const now = new Date().toISOString()
    const given = Object.entries(values)
    const own = given.filter(([key, value]) => !stamps.includes(key) && value !== undefined)
    return {
      id: crypto.randomUUID(),
      workspace_id: sampleScope,
      created_by: userOnDevice()?.id ?? null,
      created_at: now,
      updated_at: now,
      ...Object.fromEntries(given.filter(([key]) => stamps.includes(key))),
      kind,
      data: Object.fromEntries(own),
    }
  }
  let opened: ReturnType<typeof openSampleRows<HeldRow>> | undefined
  /** Made when they are first asked for. */
  const sampleRows = () => {
    opened ??= openSampleRows(
      held,
      Object.entries(samples).flatMap(([kind, entries]) =>
        entries.map((one, i) =>
          newRow(kind, { created_at: momentAgo(entries.length - i), ...one }),
        ),
      ),
    )
    return opened
  }

  const changeIn = (scope: string, change: KeptChange<HeldRow>, options?: ChangeOptions) =>
    scope === sampleScope
      ? sampleRows().change(change)
      : changeKeptList(held, userOnDevice()?.id ?? '', scope, change, options)
  /** Where an entry lies that somebody has on screen. */
  const placeOf = (id: string) =>
    sampleRows()
      .rows()
      .some((row) => row.id === id)
      ? sampleScope
      : (scopeOf(held, userOnDevice()?.id ?? '', id) ?? '')
  const write = async (id: string, values: object, options?: ChangeOptions) => {
    changeIn(placeOf(id), { changed: new Map([[id, fieldsOf(values)]]) }, options)
  }

  return {
    /** Everything of a workspace, whatever its kind. */
    useAll: (scopeId: string | null | undefined) => useHeldRows(held, sampleRows(), scopeId),
    /** What was written on the last visit, whichever workspace it was in. */
    sendKept: (userId: string) => sendKept(held, userId),
    /** One kind of entries, as a register takes them. */
    of<Row extends Entry>(kind: string): RegisterRecords<Row & Stamps> {
      return {
        scope: 'workspace_id',
        useList(scopeId) {
          const { rows: all, query } = useHeldRows(held, sampleRows(), scopeId)
          const rows = useMemo(
            () => all.filter((row) => row.kind === kind).map(entryOf) as (Row & Stamps)[],
            [all, kind],
          )
          const { data, error, refetch } = query
          return { rows, isLoading: !data && !error, query: { data: data && rows, error, refetch } }
        },
        async add(values: object) {
          const row = newRow(kind, values)
          changeIn(row.workspace_id, { added: [row] })
          return entryOf(row)
        },
        // Shown at once, and stored when that is possible: nobody waits for it.
        update: ({ id, ...values }: Entry, expected?: object) =>
          write(
            id,
            values,
            // Somebody else may have decided meanwhile: their decision stands.
            expected && { seen: new Map([[id, fieldsOf(expected)]]), givesWay: true, isOne: true },
          ),
        merge: ({ id, ...values }: Entry, seen: object) =>
          write(id, values, { seen: new Map([[id, fieldsOf(seen)]]) }),
        async remove(id) {
          changeIn(placeOf(id), { removed: [id] })
        },
      }
    },
  }
}
