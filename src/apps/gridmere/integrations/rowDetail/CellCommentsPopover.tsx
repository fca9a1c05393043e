import { useRef, useState } from 'react'
import { PopoverAt } from '#core/ui/Popover.tsx'
import type { SheetDialogProps } from '../../workbook/sheetParts.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { CellDiscussion, focusComment } from './CellDiscussion.tsx'

/** The comments of the selected cell, beside it. */
export default function CellCommentsPopover({ onClose }: SheetDialogProps) {
  const { grid, view, data, databaseId } = useSheet()
  const field = useRef(document.querySelector<HTMLElement>('.gridmere-field'))
  // The cell that was selected stays the one talked about.
  const [cell] = useState(() => {
    const place = grid.current?.place()
    const column = grid.current?.layout().columns[place?.column ?? 0]
    const row = view.filteredRows[place?.row ?? 0]
    return row && column && { rowId: row.id, propertyId: column.id }
  })
  const name = data.properties.find(({ id }) => id === cell?.propertyId)?.name
  if (!cell || !name) return null
  return (
    <PopoverAt
      anchor={field.current}
      label={`Comments on ${name}`}
      onClose={onClose}
      returnFocus={field}
      initialFocus={focusComment}
      className="w-80 p-3"
    >
      <CellDiscussion databaseId={databaseId} {...cell} className="max-h-96" />
    </PopoverAt>
  )
}
