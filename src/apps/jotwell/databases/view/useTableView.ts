import { useQuery } from '@tanstack/react-query'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { queryClient } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { Cells } from '#lib/databases/model.ts'
import { viewRows } from '#lib/databases/viewRows.ts'
import { readText } from '#lib/read.ts'
import { freeName } from '#lib/text.ts'
import { movedBefore } from '../movedBefore.ts'
import type { RowRecord } from '../tableRecords.ts'
import type { InlineDatabase } from '../useInlineDatabase.ts'
import {
  type DatabaseView,
  isTitle,
  newView,
  orderProperties,
  startingSettings,
  type ViewType,
  viewTypes,
} from '../views/databaseView.ts'
import {
  databaseViews,
  deleteView,
  firstView,
  saveSettings,
  storeViews,
} from '../views/viewRecords.ts'
import { filledConditions } from './filterEdits.ts'

export type TableView = DatabaseView

type Changes = Readonly<Record<string, Partial<DatabaseView>>>

/** Letters typed into a filter go out together. */
const pause = 500

const add = (changes: Changes, id: string, change: Partial<DatabaseView>): Changes => ({
  ...changes,
  [id]: { ...changes[id], ...change },
})

/**
 * A table's views, the one that is open, and the table as it shows it. Whoever may not edit changes the
 * views as well, for themselves and as long as the page is open.
 */
export function useTableView(databaseId: string, table: InlineDatabase, canStore: boolean) {
  const query = useQuery(databaseViews(databaseId))
  const stored = query.data
  const [activeId, select] = useStoredValue(`jotwell-view-${databaseId}`, (id) => readText(id, ''))
  const [changed, setChanged] = useState<Changes>({})
  const [search, setSearch] = useState('')
  /** Rows that were made here stay in sight, whatever the filter says, until it is changed. */
  const [made, setMade] = useState<ReadonlySet<string>>(new Set())
  const views = useMemo((): DatabaseView[] => {
    const known = stored?.length ? stored : [firstView(databaseId)]
    return known.map((view) => ({ ...view, ...changed[view.id] }))
  }, [stored, changed, databaseId])
  const view = views.find(({ id }) => id === activeId) ?? views[0]!

  const waiting = useRef<Changes>({})
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const flush = useCallback(() => {
    clearTimeout(timer.current)
    const sent = Object.entries(waiting.current)
    waiting.current = {}
    for (const [id, settings] of sent) {
      const run = async () => {
        const saved = await saveSettings(databaseId, id, settings)
        queryClient.setQueryData(databaseViews(databaseId).queryKey, (held) =>
          held?.some((each) => each.id === id)
            ? held.map((each) => (each.id === id ? saved : each))
            : [...(held ?? []), saved],
        )
        if (waiting.current[id]) return
        setChanged(({ [id]: _, ...others }) => others)
      }
      void write({ run, changes: [], failure: 'The view could not be saved' })
    }
  }, [databaseId])
  useEffect(() => flush, [flush])

  const changeView = (id: string, next: Partial<DatabaseView>) => {
    setChanged((before) => add(before, id, next))
    setMade(new Set())
    if (!canStore) return
    waiting.current = add(waiting.current, id, next)
    clearTimeout(timer.current)
    timer.current = setTimeout(flush, pause)
  }

  const put = (next: readonly DatabaseView[], failure: string) => {
    flush()
    const known = new Set(stored?.map(({ id }) => id))
    void storeViews(databaseId, next, ({ id }) => !known.has(id), failure)
  }
  const names = () => views.map(({ name }) => name)
  const insert = (added: DatabaseView, index: number) => {
    put(views.toSpliced(index, 0, added), 'The view could not be added')
    select(added.id)
  }
  const tabs = {
    views,
    activeId: view.id,
    select,
    add: (type: ViewType) => {
      const name = freeName(viewTypes[type].label, names())
      const added = newView(crypto.randomUUID(), type, name)
      insert({ ...added, ...startingSettings(type, table.properties) }, views.length)
    },
    rename: (id: string, name: string) => changeView(id, { name }),
    duplicate(id: string) {
      const index = views.findIndex((each) => each.id === id)
      const copied = views[index]!
      const name = freeName(`${copied.name} copy`, names())
      insert({ ...copied, id: crypto.randomUUID(), name }, index + 1)
    },
    remove(id: string) {
      const index = views.findIndex((each) => each.id === id)
      if (view.id === id) select((views[index + 1] ?? views[index - 1])!.id)
      const { [id]: _, ...others } = waiting.current
      waiting.current = others
      void deleteView(databaseId, id)
    },
    reorder: (next: readonly DatabaseView[]) => put(next, 'The order could not be saved'),
  }

  const { rows: all, properties: columns, linked, addRows } = table
  const { filter, sorts, hiddenPropertyIds, propertyOrder } = view
  const rows = useMemo(() => {
    const shown = viewRows(
      all,
      { filter: filledConditions(filter), sorts, search },
      columns,
      linked,
    )
    if (made.size === 0 || shown.length === all.length) return shown
    const passed = new Set(shown.map(({ id }) => id))
    return [...shown, ...all.filter(({ id }) => made.has(id) && !passed.has(id))]
  }, [all, columns, linked, filter, sorts, search, made])
  const properties = useMemo(() => {
    const hidden = new Set(hiddenPropertyIds)
    return orderProperties(columns, propertyOrder).filter(
      (property) => isTitle(property) || !hidden.has(property.id),
    ) as typeof columns
  }, [columns, hiddenPropertyIds, propertyOrder])

  const shown: InlineDatabase = {
    ...table,
    rows,
    properties,
    addRows: (cells: readonly Cells[]): RowRecord[] => {
      const added = addRows(cells)
      setMade((before) => new Set([...before, ...added.map(({ id }) => id)]))
      return added
    },
    // Once a view has an order of its own, a column that is dragged moves in that.
    moveProperty(propertyId: string, beforeId: string | null) {
      if (propertyOrder.length === 0) return table.moveProperty(propertyId, beforeId)
      const all = orderProperties(columns, propertyOrder)
      const order = movedBefore(all, new Set([propertyId]), beforeId)
      if (order) changeView(view.id, { propertyOrder: order })
    },
  }
  return {
    query,
    tabs,
    view,
    change: (next: Partial<DatabaseView>) => changeView(view.id, next),
    search,
    setSearch,
    shown,
  }
}
