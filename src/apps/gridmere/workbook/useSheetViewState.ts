import { useCallback, useMemo, useRef, useState } from 'react'
import { applySheetFilters, type SheetFilter } from '#lib/databases/filters.ts'
import { type LinkedTables, optionOf, rowPlaces } from '#lib/databases/model.ts'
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
export function useSheetViewState({ properties, rows, linked, trackCell }: ViewStateInput) {
  const [sort, setSort] = useState<ViewSort | null>(null)
  const [filters, setFilters] = useState(noFilters)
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

  const filteredRows = useMemo(() => {
    const passed = applySheetFilters(rows, filters, properties)
    return sort ? sortRows(passed, [sort], properties, linked) : passed
  }, [rows, filters, properties, sort, linked])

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

  const handleSelectView = useCallback((view: SavedView | null) => {
    const { sort: order = null, filters: conditions, ...config } = view?.config ?? {}
    const { viewType, kanban, calendar, gallery, timeline } = config
    setActiveViewId(view?.id ?? null)
    setSort(order)
    setFilters(conditions ?? noFilters)
    setChosenType(view ? (viewType ?? 'table') : undefined)
    setSpecific(view ? { viewType, kanban, calendar, gallery, timeline } : {})
  }, [])
  const updateViewSpecificConfig = useCallback((change: ViewSpecificConfig) => {
    setSpecific((held) => ({ ...held, ...change }))
    if (change.viewType) setChosenType(change.viewType)
  }, [])

  const latest = useRef({ rows, filteredRows, trackCell })
  latest.current = { rows, filteredRows, trackCell }
  const handleCellSelect = useCallback(
    (rowIndex: number, columnIndex: number, property?: PropertyRecord, value?: unknown) => {
      const now = latest.current
      const row = now.filteredRows[rowIndex]
      // Formulas name a row by its place among all, whatever a filter shows.
      const place = row ? rowPlaces(now.rows).get(row.id) : now.rows.length
      const reference = cellReference(place ?? rowIndex, columnIndex)
      setActiveCellRef(reference)
      setFormulaValue(property ? barText(property, value) : '')
      setSelectedCells(new Set([reference]))
      setActiveCell(property && { rowId: row?.id, property })
      if (property && row) now.trackCell?.(row.id, property.id)
    },
    [],
  )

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
    ],
  )
}

export type SheetViewState = ReturnType<typeof useSheetViewState>
