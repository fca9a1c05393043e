import { useQueries, useQuery } from '@tanstack/react-query'
import { useMemo, useRef, useSyncExternalStore } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { cellRows, newRow } from '#core/live/cellRows.ts'
import type { KeptChange } from '#core/live/keptChange.ts'
import { type KeptList, keptListOf } from '#core/live/openLists.ts'
import { openUndoHistory } from '#core/live/undoHistory.ts'
import { keptRows } from '#core/live/useKeptList.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { openCalculation } from '#lib/databases/calculation.ts'
import { type Cells, cellOf, type LinkedTables, optionOf, rowPlaces } from '#lib/databases/model.ts'
import { retypeCells } from '#lib/databases/retypeCells.ts'
import { rewrittenFormulas } from '#lib/databases/rewrittenFormulas.ts'
import { type PropertyPatch, packChange, placesAt } from '#lib/databases/sheetChange.ts'
import { readText } from '#lib/read.ts'
import { movedBefore } from './movedBefore.ts'
import { type PropertyRecord, type RowRecord, type TableHead, tableHead } from './tableRecords.ts'
import { useLiveTables } from './useLiveTables.ts'

const noProperties: PropertyRecord[] = []

const dataOfEach = (results: { data: unknown }[]) => results.map(({ data }) => data)

/** The tables that relations point to, as far as they are loaded. */
function useLinkedTables(userId: string, ids: readonly string[]): LinkedTables {
  const heads = useQueries({ queries: ids.map(tableHead), combine: dataOfEach }) as TableHead[]
  const rows = useQueries({
    queries: ids.map((id) => keptRows(cellRows, userId, id)),
    combine: dataOfEach,
  }) as RowRecord[][]
  return useMemo(() => {
    const tables = ids.flatMap((id, index) => {
      const [head, held] = [heads[index], rows[index]]
      return head && held ? [[id, { ...head, name: head.database?.name, rows: held }] as const] : []
    })
    return new Map(tables)
  }, [ids, heads, rows])
}

/** One table on a page: what it holds, computed columns included, and what can be done with it. */
export function useInlineDatabase(databaseId: string) {
  const userId = useAuth().user?.id ?? ''
  const list = keptListOf(cellRows, userId, databaseId)
  const head = useQuery(tableHead(databaseId))
  const stored = useQuery(keptRows(cellRows, userId, databaseId))
  const held = useSyncExternalStore(list.subscribe, list.rows)
  const isComplete = useSyncExternalStore(list.subscribe, list.isRead)
  const { failure, questions, refusals } = useSyncExternalStore(list.subscribe, list.state)
  const properties = head.data?.properties ?? noProperties

  const linkedIds = useMemo(() => {
    const ids = properties
      .filter(({ type }) => type === 'relation')
      .map((property) => readText(optionOf(property, 'relatedDatabaseId'), ''))
    return [...new Set(ids.filter(Boolean))].slice(0, 8)
  }, [properties])
  const linked = useLinkedTables(userId, linkedIds)
  useLiveTables(userId, [...new Set([databaseId, ...linkedIds])])

  const calculate = useRef<ReturnType<typeof openCalculation<RowRecord>>>(undefined)
  const rows = useMemo(() => {
    calculate.current ??= openCalculation<RowRecord>()
    return calculate.current({ properties, rows: held, vocabulary: 'notes', linked })
  }, [held, properties, linked])

  const actions = useMemo(() => tableActions(list, databaseId), [list, databaseId])
  return {
    database: head.data?.database ?? null,
    properties,
    /** The same, whatever a view hides. */
    allProperties: properties,
    rows,
    /** How many there are, whatever a view hides. */
    rowCount: rows.length,
    linked,
    failure,
    questions,
    refusals,
    isLoading: head.isPending || !(isComplete || held.length > 0),
    /** False while only the first rows of a long table are there. */
    isComplete,
    error: head.error ?? stored.error,
    reload: () => Promise.all([head.refetch(), stored.refetch()]),
    ...actions,
  }
}

export type InlineDatabase = ReturnType<typeof useInlineDatabase>

/** Says on the console as well what failed, and answers null then. */
const attempt = <T>(tag: string, work: Promise<T>): Promise<T | null> =>
  work.catch((error) => {
    console.error(tag, error)
    return null
  })

function tableActions(list: KeptList<RowRecord>, databaseId: string) {
  const history = openUndoHistory()
  const change = (wanted: KeptChange<RowRecord>) => {
    const { stored, undo, redo } = list.change(wanted)
    const step = history.pushAction({
      description: '',
      // Without a connection they are stored later, and the next step needn't wait for them.
      undo: () => void undo(),
      redo: () => void redo(),
    })
    stored.catch(() => history.forgetAction(step))
  }
  const currentProperties = () =>
    queryClient.getQueryData(tableHead(databaseId).queryKey)?.properties ?? []

  /** Puts rows at the end, at once; they are stored behind the scenes. */
  function addRows(cells: readonly Cells[]): RowRecord[] {
    const last = list.rows().reduce((most, { position }) => Math.max(most, position), -1)
    const added = cells.map((data, index) =>
      newRow(databaseId, crypto.randomUUID(), data, last + 1 + index),
    )
    change({ added })
    return added
  }

  /** Adds a column at a place among those that are there, or last. */
  const addProperty = (name: string, type: string, options: Cells = {}, place?: number) =>
    attempt(
      'Failed to add property:',
      write({
        run: async () => {
          const [added] = await callDatabase('add_property', {
            p_database_id: databaseId,
            p_name: name,
            p_type: type,
            p_options: options as never,
            p_before_id: place === undefined ? undefined : currentProperties()[place]?.id,
          })
          return added as PropertyRecord
        },
        changes: ['database_properties'],
        success: 'Column added',
        failure: 'Failed to add column',
      }),
    )

  const changeProperty = (
    propertyId: string,
    expected: Partial<PropertyRecord>,
    run: () => Promise<unknown>,
  ) =>
    attempt(
      'Failed to update property:',
      write({
        run,
        changes: ['database_properties'],
        failure: 'Failed to update column',
        expect: {
          key: tableHead(databaseId).queryKey,
          update: (cached) => {
            const before = cached as { properties: PropertyRecord[] } | undefined
            return (
              before && {
                ...before,
                properties: before.properties.map((each) =>
                  each.id === propertyId ? { ...each, ...expected } : each,
                ),
              }
            )
          },
        },
      }),
    )

  /** Puts rows before another one, or last. */
  function moveRows(ids: ReadonlySet<string>, beforeId: string | null) {
    const rows = list.rows()
    if (!movedBefore(rows, ids, beforeId)) return
    const [moved, others] = [
      rows.filter(({ id }) => ids.has(id)),
      rows.filter(({ id }) => !ids.has(id)),
    ]
    const target = beforeId === null ? rows.length : rows.findIndex(({ id }) => id === beforeId)
    const index = rows.slice(0, target).filter(({ id }) => !ids.has(id)).length
    const { places, positions } = placesAt(others, index, moved.length)
    const all = [...(positions ?? []), ...moved.map(({ id }, n) => [id, places[n]!] as const)]
    change({ changed: new Map(all.map(([id, position]) => [id, { position }])) })
  }

  /** A cell as it is at this moment, which the screen may not show yet. */
  const cellNow = (rowId: string, propertyId: string): unknown => {
    const rows = list.rows()
    const row = rows[rowPlaces(rows).get(rowId) ?? -1]
    return row && cellOf(row, propertyId)
  }

  return {
    addRows,
    addProperty,
    moveRows,
    cellNow,
    /** Puts a row at a place among others that a view shows together. The rows between them stay put. */
    moveAmong(id: string, others: readonly RowRecord[], index: number) {
      const last = others.at(-1)
      if (!last) return
      const rows = list.rows()
      const after = rows[rows.findIndex((row) => row.id === last.id) + 1]
      moveRows(new Set([id]), (others[index] ?? after)?.id ?? null)
    },
    /** Cells of one row or of thousands, by row and column. The others stay as they are. */
    writeCells: (changed: ReadonlyMap<string, Cells>) => change({ changed }),
    /** One cell, given its value or a function that works it out from the cell as it is now. */
    changeCell(rowId: string, propertyId: string, next: unknown) {
      const value = typeof next === 'function' ? next(cellNow(rowId, propertyId)) : next
      change({ changed: new Map([[rowId, { [propertyId]: value }]]) })
    },
    undo: () => void history.undo(),
    redo: () => void history.redo(),
    retry: list.retry,
    discard: list.discard,
    answer: list.answer,
    tryAgain: list.tryAgain,
    giveUp: list.giveUp,

    /** Puts a column before another one, or last. */
    moveProperty(propertyId: string, beforeId: string | null) {
      const ids = movedBefore(currentProperties(), new Set([propertyId]), beforeId)
      if (!ids) return
      void attempt(
        'Failed to reorder columns:',
        write({
          run: () => callDatabase('order_properties', { p_database_id: databaseId, p_ids: ids }),
          changes: ['database_properties'],
          failure: 'Failed to save column order',
          expect: {
            key: tableHead(databaseId).queryKey,
            update: (cached) => {
              const head = cached as TableHead | undefined
              const byId = new Map(head?.properties.map((each) => [each.id, each]))
              return head && { ...head, properties: ids.flatMap((id) => byId.get(id) ?? []) }
            },
          },
        }),
      )
    },

    /**
     * A column's name, type and some of its settings, all at once. Formulas follow a new name, and texts that
     * read as values of a new type become such.
     */
    async updateProperty(
      propertyId: string,
      { options, ...change }: Omit<PropertyPatch, 'position'>,
    ) {
      const properties = currentProperties()
      const held = properties.find(({ id }) => id === propertyId)
      const merged = { ...(held?.options as Cells), ...options }
      const expected = { ...change, ...(options && { options: merged as never }) }
      const isNamed = held && change.name !== undefined && change.name !== held.name
      const formulas = isNamed
        ? rewrittenFormulas(
            properties,
            [{ kind: 'rename', from: held.name, to: change.name! }],
            'notes',
          )
        : {}
      const own = { ...formulas[propertyId]?.options, ...options }
      const isStored = await changeProperty(propertyId, expected, () =>
        callDatabase('change_table', {
          p_database_id: databaseId,
          p_change: packChange({
            properties: {
              ...formulas,
              [propertyId]: { ...change, ...(Object.keys(own).length > 0 && { options: own }) },
            },
          }),
        }).then(() => true),
      )
      if (isStored && held && change.type && change.type !== held.type) {
        const changed = retypeCells(list.rows(), { ...held, type: change.type, options: merged })
        if (changed.size > 0) list.change({ changed })
      }
      return isStored
    },

    /** Some settings of a column; those that others changed meanwhile stay. */
    changeOptions(property: PropertyRecord, patch: Cells) {
      const options = { ...(property.options as Cells), ...patch } as PropertyRecord['options']
      return changeProperty(property.id, { options }, () =>
        callDatabase('change_property_options', {
          p_property_id: property.id,
          p_patch: patch as never,
        }),
      )
    },

    deleteProperty: (propertyId: string) =>
      attempt(
        'Failed to delete property:',
        write({
          run: async () =>
            dataOf(
              await supabase
                .from('database_properties')
                .delete()
                .eq('id', propertyId)
                .select('id')
                .single(),
            ),
          changes: ['database_properties'],
          success: 'Column deleted',
          failure: 'Failed to delete column',
        }),
      ),

    duplicateRows(rows: readonly RowRecord[]) {
      const stored = new Set(
        currentProperties()
          .filter(({ type }) => type !== 'formula' && type !== 'rollup')
          .map(({ id }) => id),
      )
      return addRows(
        rows.map(({ data }) =>
          Object.fromEntries(Object.entries(data as Cells).filter(([key]) => stored.has(key))),
        ),
      )
    },

    deleteRows: (ids: ReadonlySet<string>) => change({ removed: [...ids] }),

    /** The page on which a row goes on, made when it is first opened. */
    ensureRowPage: (row: RowRecord, title: string): Promise<string | null> =>
      row.page_id
        ? Promise.resolve(row.page_id)
        : attempt(
            'Failed to create row page:',
            write({
              run: async () => {
                // A row that was just added, or its name, may still be on its way.
                if (list.state().waitingCount > 0) await list.retry()
                return callDatabase('open_row_page', { p_row_id: row.id, p_title: title })
              },
              changes: [],
              failure: 'Failed to open row as page',
            }),
          ),

    rename: (name: string) =>
      attempt(
        'Failed to rename database:',
        write({
          run: async () =>
            dataOf(
              await supabase
                .from('databases')
                .update({ name })
                .eq('id', databaseId)
                .select('id')
                .single(),
            ),
          changes: ['databases'],
          failure: 'The table could not be renamed',
        }),
      ),
  }
}
