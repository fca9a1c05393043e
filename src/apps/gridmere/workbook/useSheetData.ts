import { useQueries, useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { queryClient } from '#core/data/queries.ts'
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
import { sheetTable } from './sheetTable.ts'
import { firstSheetRows, sheetProperties, sheetRows } from './tabQueries.ts'
import { useLiveSheet } from './useLiveSheet.ts'
import type { UndoHistory } from './useUndoHistory.ts'

const noRows: readonly RowRecord[] = []
const noProperties: readonly PropertyRecord[] = []

const dataOfEach = (results: { data: unknown }[]) => results.map(({ data }) => data)

/** The tables that relations point to, as far as they are loaded. */
function useLinkedTables(properties: readonly PropertyRecord[]): LinkedTables {
  const related = properties
    .filter(({ type }) => type === 'relation')
    .map((property) => readText(optionOf(property, 'relatedDatabaseId'), ''))
  const key = [...new Set(related.filter(Boolean))].slice(0, 8).join()
  const ids = useMemo(() => (key ? key.split(',') : []), [key])
  useLiveSheet(ids)
  const columns = useQueries({
    queries: ids.map(sheetProperties),
    combine: dataOfEach,
  }) as (PropertyRecord[] | undefined)[]
  const rows = useQueries({ queries: ids.map(sheetRows), combine: dataOfEach }) as (
    | RowRecord[]
    | undefined
  )[]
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
export function useSheetData(databaseId: string, history: UndoHistory) {
  const columns = useQuery(sheetProperties(databaseId))
  const list = sheetRows(databaseId)
  const first = useQuery(firstSheetRows(databaseId, !queryClient.getQueryData(list.queryKey)))
  // The whole list waits for the rows that are seen first, or they would wait for it.
  const stored = useQuery({ ...list, enabled: !first.isLoading })
  const properties = columns.data ?? noProperties
  const held = stored.data ?? first.data ?? noRows
  useLiveSheet(useMemo(() => [databaseId], [databaseId]))
  const table = sheetTable(databaseId)
  const failure = useSyncExternalStore(table.subscribe, table.failure)
  const waitingCount = useSyncExternalStore(table.subscribe, table.waitingCount)

  const isComplete = stored.data !== undefined
  useEffect(() => {
    if (isComplete) table.resume()
  }, [isComplete, table])

  const linked = useLinkedTables(properties)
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
    isLoading: columns.isPending || !(stored.data || first.data),
    /** False while only the first rows of a long tab are there: nothing can be changed until then. */
    isComplete,
    error: columns.error ?? stored.error,
    reload: () => Promise.all([columns.refetch(), stored.refetch()]),
    /** Why changes wait to be stored; nothing while all goes well. */
    failure,
    isSaving: waitingCount > 0,
    ...actions,
  }
}

export type SheetData = ReturnType<typeof useSheetData>
export type { Cells }
