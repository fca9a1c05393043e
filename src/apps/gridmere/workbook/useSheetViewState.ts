import { useCallback, useMemo, useRef, useState } from 'react'
import { applySheetFilters, type SheetFilter } from '#lib/databases/filters.ts'
import { cellOf, type LinkedTables, optionOf, rowPlaces } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { sortRows, type ViewSort } from '#lib/databases/sorts.ts'
import { cellReference } from '#lib/formula/reference.ts'
import { readText } from '#lib/read.ts'
import { isFrozenColumn } from './useFrozenColumns.ts'
import type { SavedView, ViewSpecificConfig } from './useSheetViews.ts'

export type ViewMode = 'comfortable' | 'compact'

interface ViewStateInput {
  properties: readonly PropertyRecord[]
  rows: readonly RowRecord[]
  linked?: LinkedTables
  /** Rows that stay in sight until the filter changes. */
  addedHere?: Set<string>
  /** Tells the others which cell is selected here. */
  trackCell?: (rowId: string, propertyId: string) => void
}

interface ActiveCell {
  /** None in the blank line under the last row. */
  rowId: string | undefined
  property: PropertyRecord
}

const noFilters: SheetFilter[] = []
const noCells: ReadonlySet<string> = new Set()

/** What the formula bar says of a cell: a computed column's formula, or the value with all its digits. */
export function barText(property: PropertyRecord, value: unknown): string {
  const formula = property.type === 'formula' && readText(optionOf(property, 'formula'), '')
  return formula || ownWriting.plainText(property, value)
}

/** How the open tab is looked at: what toolbar, grid and the other views share. */
export function useSheetViewState({
  properties,
  rows,
  linked,
  addedHere,
  trackCell,
}: ViewStateInput) {
  const [sort, setSort] = useState<ViewSort | null>(null)
  const [filters, chooseFilters] = useState(noFilters)
  const [viewMode, setViewMode] = useState<ViewMode>('comfortable')
  const [activeViewId, setActiveViewId] = useState<string | null>(null)
  const [chosenType, setChosenType] = useState<string>()
  const [specific, setSpecific] = useState<ViewSpecificConfig>({})
  const [selectedCells, setSelectedCells] = useState(noCells)
  const [selectedCount, setSelectedCount] = useState(0)
  const [selectedFigures, setSelectedFigures] = useState('')
  const [activeCellRef, setActiveCellRef] = useState('A1')
  const [formulaValue, setFormulaValue] = useState('')
  const [activeCell, setActiveCell] = useState<ActiveCell>()

  const setFilters = useCallback(
    (next: SheetFilter[]) => {
      addedHere?.clear()
      chooseFilters(next)
    },
    [addedHere],
  )
  const filteredRows = useMemo(() => {
    const passed = applySheetFilters(rows, filters, properties, addedHere)
    return sort ? sortRows(passed, [sort], properties, linked) : passed
  }, [rows, filters, properties, addedHere, sort, linked])

  const columnState = useMemo(() => {
    const ids = (some: readonly PropertyRecord[]) => some.map(({ id }) => id)
    const widths = properties.flatMap((property) => {
      const width = optionOf(property, 'width')
      return typeof width === 'number' ? [[property.id, width] as const] : []
    })
    return {
      frozenColumns: ids(properties.filter(isFrozenColumn)),
      hiddenColumns: ids(properties.filter((each) => optionOf(each, 'hidden') === true)),
      columnWidths: Object.fromEntries(widths),
    }
  }, [properties])
  const currentViewConfig = useMemo(
    () => ({ sort, filters, ...columnState, ...specific }),
    [sort, filters, columnState, specific],
  )
  const activeViewType = (activeViewId ? chosenType : specific.viewType) ?? 'table'

  const handleSelectView = useCallback(
    (view: SavedView | null) => {
      const { sort: order = null, filters: conditions, ...config } = view?.config ?? {}
      const { viewType, kanban, calendar, gallery, timeline } = config
      setActiveViewId(view?.id ?? null)
      setSort(order)
      setFilters(conditions ?? noFilters)
      setChosenType(view ? (viewType ?? 'table') : undefined)
      setSpecific(view ? { viewType, kanban, calendar, gallery, timeline } : {})
    },
    [setFilters],
  )
  const updateViewSpecificConfig = useCallback((change: ViewSpecificConfig) => {
    setSpecific((held) => ({ ...held, ...change }))
    if (change.viewType) setChosenType(change.viewType)
  }, [])

  const latest = useRef({ rows, properties, trackCell })
  latest.current = { rows, properties, trackCell }
  const handleCellSelect = useCallback((row: RowRecord | undefined, property: PropertyRecord) => {
    const now = latest.current
    // Formulas name a row by its place among all, whatever a filter shows.
    const place = row && rowPlaces(now.rows).get(row.id)
    const reference = cellReference(place ?? now.rows.length, now.properties.indexOf(property))
    setActiveCellRef(reference)
    setFormulaValue(barText(property, row && cellOf(row, property.id)))
    setSelectedCells(new Set([reference]))
    setActiveCell({ rowId: row?.id, property })
    if (row) now.trackCell?.(row.id, property.id)
  }, [])

  return useMemo(
    () => ({
      sort,
      filters,
      viewMode,
      activeViewId,
      activeViewType,
      selectedCells,
      selectedCount,
      selectedFigures,
      activeCellRef,
      activeCell,
      formulaValue,
      currentViewConfig,
      filteredRows,
      setSort,
      setFilters,
      setViewMode,
      setFormulaValue,
      /** Says how many cells a range in the grid holds. */
      setSelectedCount,
      setSelectedFigures,
      handleSelectView,
      handleCellSelect,
      updateViewSpecificConfig,
    }),
    [
      sort,
      filters,
      viewMode,
      activeViewId,
      activeViewType,
      selectedCells,
      selectedCount,
      selectedFigures,
      activeCellRef,
      activeCell,
      formulaValue,
      currentViewConfig,
      filteredRows,
      handleSelectView,
      handleCellSelect,
      updateViewSpecificConfig,
      setFilters,
    ],
  )
}

export type SheetViewState = ReturnType<typeof useSheetViewState>
