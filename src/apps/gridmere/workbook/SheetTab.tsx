import { Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { AsideNotices } from '#core/live/KeptNotices.tsx'
import { tableWords } from '#core/live/tableWords.ts'
import { useUndoShortcuts } from '#core/live/useUndoHistory.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SheetTabBody } from '../grid/SheetTabBody.tsx'
import { FindBar } from '../grid/toolbar/FindBar.tsx'
import { SheetToolbar } from '../grid/toolbar/SheetToolbar.tsx'
import { useFindReplace } from '../grid/useFindReplace.ts'
import { useSheetPresence } from '../grid/useSheetPresence.ts'
import type { SheetHistory } from './sheetHistory.ts'
import { sheetParts } from './sheetParts.ts'
import { useFrozenColumns } from './useFrozenColumns.ts'
import { usePanelFlags } from './usePanelFlags.ts'
import { type GridHandle, type OpenSheet, SheetContext } from './useSheet.ts'
import { useSheetData } from './useSheetData.ts'
import { useSheetViewState } from './useSheetViewState.ts'
import { useSheetViews } from './useSheetViews.ts'
import type { Workbook, WorkbookTab } from './workbooks.ts'

interface SheetTabProps {
  sheet: Workbook
  tab: WorkbookTab
  history: SheetHistory
  canEdit: boolean
  onRename: (name: string) => void
  /** Brings the tab to the front. */
  onOpen: () => void
}

/** One table of a workbook with all that stands around it. */
export function SheetTab({
  sheet,
  tab,
  history: steps,
  canEdit: mayEdit,
  onRename,
  onOpen,
}: SheetTabProps) {
  const opening = useRef(onOpen)
  opening.current = onOpen
  const { pushAction } = steps
  // Taking back what was done in another tab shows that tab.
  const pushHere = useCallback(
    ({ undo, redo, ...action }: Parameters<typeof pushAction>[0]) => {
      const there = opening.current
      const shown = (run: () => unknown) => () => {
        there()
        return run()
      }
      return pushAction({ ...action, undo: shown(undo), redo: redo && shown(redo) })
    },
    [pushAction],
  )
  const history = useMemo(
    (): SheetHistory => ({ ...steps, pushAction: pushHere }),
    [steps, pushHere],
  )
  const databaseId = tab.database_id
  const userId = useAuth().user?.id
  const data = useSheetData(databaseId, history)
  const canEdit = mayEdit && data.isComplete
  const presence = useSheetPresence(databaseId, userId)
  const views = useSheetViews(databaseId)
  const { trackCell } = presence
  const { properties, rows, linked, addedHere, writeCells, commit } = data
  const view = useSheetViewState({ properties, rows, linked, addedHere, trackCell })
  const findReplace = useFindReplace({ properties, rows: view.filteredRows, linked, writeCells })
  const frozen = useFrozenColumns(properties, commit)
  const panels = usePanelFlags()
  const grid = useRef<GridHandle>(null)
  const [detailRowId, openRowDetail] = useState<string>()
  useUndoShortcuts(history)

  // A tab opens in the view that was made its default.
  const standard = views.getDefaultView()
  const isOpened = useRef(false)
  const { handleSelectView } = view
  useEffect(() => {
    if (isOpened.current || views.isLoading) return
    isOpened.current = true
    if (standard) handleSelectView(standard)
  }, [standard, views.isLoading, handleSelectView])

  const open = useMemo(
    (): OpenSheet => ({
      workspaceId: sheet.workspace_id,
      sheet,
      tab,
      databaseId,
      canEdit,
      data,
      view,
      views,
      frozen,
      history,
      panels,
      presence,
      findReplace,
      detailRowId,
      openRowDetail,
      grid,
    }),
    [
      sheet,
      tab,
      databaseId,
      canEdit,
      data,
      view,
      views,
      frozen,
      history,
      panels,
      presence,
      findReplace,
      detailRowId,
    ],
  )
  if (data.error && data.isLoading) {
    return <LoadFailure error={data.error} onRetry={data.reload} className="m-auto" />
  }
  const RowDetail = sheetParts.dialogs.get('rowDetail')
  return (
    <SheetContext value={open}>
      <SheetToolbar onTabNameChange={onRename} />
      {findReplace.isOpen && <FindBar />}
      <AsideNotices list={data} {...tableWords(properties, rows, linked)} />
      <SheetTabBody />
      <Suspense fallback={null}>
        {[...sheetParts.dialogs].map(
          ([key, Dialog]) =>
            panels.isOpen(key) && <Dialog key={key} onClose={() => panels.close(key)} />,
        )}
        {detailRowId && RowDetail && <RowDetail onClose={() => openRowDetail(undefined)} />}
      </Suspense>
    </SheetContext>
  )
}
