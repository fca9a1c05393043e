import { CopyPlus, Trash2 } from 'lucide-react'
import { Suspense } from 'react'
import { AppErrorBoundary } from '#core/ui/AppErrorBoundary.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { useRowSelection } from '#core/views/useRowSelection.ts'
import { useColumnValidation } from '../cells/validation/cellChecks.ts'
import { sheetParts } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { SheetGrid } from './SheetGrid.tsx'
import { SheetStatusBar } from './SheetStatusBar.tsx'
import { SummaryRow, useSummaryRow } from './SummaryRow.tsx'

/** What stands under the toolbar: the grid, or another view of the same rows. */
export function SheetTabBody() {
  const { data, view, canEdit, databaseId } = useSheet()
  const { errorCellCount } = useColumnValidation(databaseId)
  const selection = useRowSelection()
  const summary = useSummaryRow(data.properties, view.filteredRows)
  if (data.isLoading) return <TableSkeleton columns={data.properties.length || 5} />
  const other = sheetParts.views.find(({ type }) => type === view.activeViewType)
  if (other) {
    return (
      <AppErrorBoundary>
        <Suspense fallback={<TableSkeleton columns={4} />}>
          <div className="flex min-h-0 flex-1 flex-col">
            <other.Screen />
          </div>
        </Suspense>
      </AppErrorBoundary>
    )
  }
  const act = (run: (ids: string[]) => void) => () => {
    run(view.filteredRows.flatMap(({ id }) => (selection.isSelected(id) ? [id] : [])))
    selection.clearSelection()
  }
  return (
    <>
      <SheetGrid selection={selection} />
      {summary.visible && <SummaryRow {...summary} />}
      {selection.selectedCount > 0 && (
        <SelectionBar
          count={selection.selectedCount}
          unit={['row', 'rows']}
          onClear={selection.clearSelection}
          commands={[
            {
              id: 'gridmere.duplicate-rows',
              label: 'Duplicate',
              icon: CopyPlus,
              available: canEdit,
              run: act((ids) => data.duplicateRows(ids)),
            },
            {
              id: 'gridmere.delete-rows',
              label: 'Delete',
              icon: Trash2,
              available: canEdit,
              destructive: true,
              run: act((ids) => void data.deleteRows(ids)),
            },
          ]}
        />
      )}
      <SheetStatusBar summary={summary} validationErrorCount={errorCellCount} />
    </>
  )
}

function TableSkeleton({ columns }: { columns: number }) {
  return (
    <div role="status" aria-label="Loading" className="min-h-0 flex-1 overflow-hidden">
      {Array.from({ length: 8 }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike.
        <div key={row} className="flex h-9 items-center gap-6 border-b px-4">
          {Array.from({ length: columns }, (_, column) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above.
            <Skeleton key={column} className="h-3 w-32 shrink-0" />
          ))}
        </div>
      ))}
    </div>
  )
}
