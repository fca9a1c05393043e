import { rowPlaces } from '#lib/databases/model.ts'
import { useCommentedCells } from '../../grid/useCommentedCells.ts'
import type { SheetDialogProps } from '../../workbook/sheetParts.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { RowDetailPanel } from './RowDetailPanel.tsx'

/** The open row of the tab, among the rows shown. */
export default function RowDetail({ onClose }: SheetDialogProps) {
  const { data, view, databaseId, canEdit, detailRowId = '', openRowDetail } = useSheet()
  const { hasComment } = useCommentedCells(databaseId)
  const rows = view.filteredRows
  const place = rowPlaces(rows).get(detailRowId)
  // A value that the filter hides is no reason to close the row in which it was typed.
  const row = rows[place ?? -1] ?? data.rows[rowPlaces(data.rows).get(detailRowId) ?? -1]
  return (
    <RowDetailPanel
      open
      onOpenChange={(open) => open || onClose()}
      row={row}
      rowIndex={place ?? 0}
      totalRows={rows.length}
      properties={data.properties}
      linked={data.linked}
      canEdit={canEdit}
      hasComment={hasComment}
      onUpdateCellValue={data.onUpdateCellValue}
      onDeleteRow={data.onDeleteRow}
      onDuplicateRow={data.onDuplicateRow}
      onNavigate={(direction) => {
        const next = rows[(place ?? 0) + (direction === 'next' ? 1 : -1)]
        if (next) openRowDetail(next.id)
      }}
    />
  )
}
