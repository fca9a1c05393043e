import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'
import type { CellPlace } from '../grid/cellMoves.ts'
import type { GridLayout } from '../grid/gridView.ts'
import type { FindReplace } from '../grid/useFindReplace.ts'
import type { SheetPresence } from '../grid/useSheetPresence.ts'
import type { SheetHistory } from './sheetHistory.ts'
import type { FrozenColumns } from './useFrozenColumns.ts'
import type { PanelFlags } from './usePanelFlags.ts'
import type { SheetData } from './useSheetData.ts'
import type { SheetViewState } from './useSheetViewState.ts'
import type { SheetViews } from './useSheetViews.ts'
import type { Workbook, WorkbookTab } from './workbooks.ts'

/** What the page asks of the grid in front. */
export interface GridHandle {
  focus: () => void
  /** Selects a cell, and scrolls to it. Without a row it is in the blank line under the last one. */
  goTo: (rowId: string | undefined, propertyId: string) => void
  /** Opens the selected cell's editor. */
  edit: () => void
  /** Scrolls to a cell and leaves the selection where it is. */
  reveal: (rowId: string, propertyId: string) => void
  revealColumn: (propertyId: string) => void
  /** One place to the left (-1) or right (1). */
  moveColumn: (propertyId: string, by: -1 | 1) => void
  /** One step wider (1) or narrower (-1). */
  widenColumn: (propertyId: string, by: -1 | 1) => void
  place: () => CellPlace | undefined
  /** Where the columns stand, for what is lined up with them. */
  layout: () => GridLayout
  /** Told when columns or the scroll place change. */
  subscribe: (listener: () => void) => () => void
}

/** The open tab, for whatever stands on it: views, dialogs, tools, cells. */
export interface OpenSheet {
  workspaceId: string
  sheet: Workbook
  tab: WorkbookTab
  databaseId: string
  canEdit: boolean
  /** Columns and rows, and everything that can be done to them. */
  data: SheetData
  /** Filters, sort and type of view; `filteredRows` are the rows shown. */
  view: SheetViewState
  views: SheetViews
  frozen: FrozenColumns
  history: SheetHistory
  /** `panels.open(key)` opens the dialog of that key. */
  panels: PanelFlags
  presence: SheetPresence
  findReplace: FindReplace
  /** The row whose details are open, by its id. */
  detailRowId: string | undefined
  openRowDetail: (rowId: string | undefined) => void
  grid: { current: GridHandle | null }
}

export const SheetContext = createContext<OpenSheet | undefined>(undefined)

export const useSheet = (): OpenSheet =>
  useRequired(SheetContext, 'useSheet must be used within an open sheet tab')
