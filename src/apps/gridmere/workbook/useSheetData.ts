import { useQueries, useQuery } from '@tanstack/react-query'
import { useMemo, useRef, useSyncExternalStore } from 'react'
import { cellRows } from '#core/live/cellRows.ts'
import { keptRows } from '#core/live/useKeptList.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { openCalculation } from '#lib/databases/calculation.ts'
import {
  type Cells,
  type DatabaseProperty,
  type LinkedTables,
  optionOf,
  sharePlaces,
} from '#lib/databases/model.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { readObject, readText } from '#lib/read.ts'
import { sheetActions } from './sheetActions.ts'
import type { SheetHistory } from './sheetHistory.ts'
import { sheetTable } from './sheetTable.ts'
import { sheetProperties } from './tabQueries.ts'
import { useLiveSheet } from './useLiveSheet.ts'

const dataOfEach = (results: { data: unknown }[]) => results.map(({ data }) => data)

/** The tables that relations point to, as far as they are loaded. */
function useLinkedTables(userId: string, properties: readonly PropertyRecord[]): LinkedTables {
  const related = properties
    .filter(({ type }) => type === 'relation')
    .map((property) => readText(optionOf(property, 'relatedDatabaseId'), ''))
  const key = [...new Set(related.filter(Boolean))].slice(0, 8).join()
  const ids = useMemo(() => (key ? key.split(',') : []), [key])
  useLiveSheet(userId, ids)
  const columns = useQueries({
    queries: ids.map(sheetProperties),
    combine: dataOfEach,
  }) as (PropertyRecord[] | undefined)[]
  const rows = useQueries({
    queries: ids.map((id) => keptRows(cellRows, userId, id)),
    combine: dataOfEach,
  }) as (RowRecord[] | undefined)[]
  return useMemo(
    () =>
      new Map(
        ids.flatMap((id, index) => {
          const [properties, held] = [columns[index], rows[index]]
          return properties && held ? [[id, { properties, rows: held }] as const] : []
        }),
      ),
    [ids, columns, rows],
  )
}

const look = new Set(['width', 'frozen', 'hidden'])

/** The columns as far as results depend on them: widening one has nothing worked out again. */
function useMeaning(properties: readonly PropertyRecord[]): readonly DatabaseProperty[] {
  const held = useRef<{ key: string; list: readonly DatabaseProperty[] }>(undefined)
  return useMemo(() => {
    const list = properties.map(({ id, name, type, is_title, options }) => ({
      id,
      name,
      type,
      is_title,
      options: Object.fromEntries(
        Object.entries(readObject(options)).filter(([key]) => !look.has(key)),
      ),
    }))
    const key = JSON.stringify(list)
    if (held.current?.key !== key) held.current = { key, list }
    return held.current.list
  }, [properties])
}

/** The day, which formulas may ask for. */
const today = () => new Date(new Date().toDateString())

/**
 * The open tab's data: its columns, all its rows in stored order with the results of formulas among their
 * cells, and everything that can be done to them. What is done can be undone through `history`.
 */
export function useSheetData(databaseId: string, history: SheetHistory) {
  const userId = useAuth().user?.id ?? ''
  const table = useMemo(() => sheetTable(userId, databaseId), [userId, databaseId])
  const columns = useQuery(sheetProperties(databaseId))
  const stored = useQuery(keptRows(cellRows, userId, databaseId))
  const isComplete = useSyncExternalStore(table.subscribe, table.isRead)
  const held = useSyncExternalStore(table.subscribe, table.rows)
  const properties = useSyncExternalStore(table.subscribe, table.columns)
  const { failure, waitingCount, questions, refusals, storedRows } = useSyncExternalStore(
    table.subscribe,
    table.state,
  )
  useLiveSheet(
    userId,
    useMemo(() => [databaseId], [databaseId]),
  )

  const linked = useLinkedTables(userId, properties)
  const meaning = useMeaning(properties)
  const calculate = useRef<ReturnType<typeof openCalculation<RowRecord>>>(undefined)
  const day = today().getTime()
  const rows = useMemo(() => {
    calculate.current ??= openCalculation<RowRecord>()
    const results = calculate.current({
      properties: meaning,
      rows: held,
      vocabulary: 'sheet',
      linked,
      now: new Date(day),
    })
    sharePlaces(held, results)
    return results
  }, [held, meaning, linked, day])

  const { pushAction, forgetAction } = history
  const actions = useMemo(
    () => sheetActions(table, { pushAction, forgetAction }),
    [table, pushAction, forgetAction],
  )
  return {
    properties,
    rows,
    linked,
    isLoading: columns.isPending || !(isComplete || held.length > 0),
    /** False while only the first rows of a long tab are there: nothing can be changed until then. */
    isComplete,
    error: columns.error ?? stored.error,
    reload: () => Promise.all([columns.refetch(), stored.refetch()]),
    /** Why changes wait to be stored; nothing while all goes well. */
    failure,
    isSaving: waitingCount > 0,
    questions,
    refusals,
    answer: table.answer,
    tryAgain: table.tryAgain,
    giveUp: table.giveUp,
    retry: table.retry,
    discard: table.discard,
    /** How many rows of a large change have arrived; it needs seconds. */
    storedRows,
    ...actions,
  }
}

export type SheetData = ReturnType<typeof useSheetData>
export type { Cells }
