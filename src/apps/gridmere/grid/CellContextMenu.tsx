import {
  ClipboardPaste,
  Copy,
  CopyPlus,
  Eraser,
  PanelRight,
  Rows3,
  Scissors,
  Trash2,
} from 'lucide-react'
import type { RefObject } from 'react'
import { MenuAt, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { writeFigure } from '#core/ui/notation.ts'

export interface CellMenuAt {
  x: number
  y: number
  rowId: string
  /** None for the cell with the row's number. */
  colId?: string
}

interface CellContextMenuProps extends CellMenuAt {
  selectedRowCount: number
  isRowSelected: boolean
  canEdit: boolean
  returnFocus: RefObject<HTMLElement | null>
  onClose: () => void
  onOpenRowDetail?: () => void
  onCopyCell: () => void
  onCutCell: () => void
  onPasteCell: () => void
  onClearCell: () => void
  onCopyRow: () => void
  onInsertRow: (side: 'above' | 'below') => void
  /** The row, or all selected ones where it is among several. */
  onDuplicate: () => void
  onDelete: () => void
}

/** What can be done with a cell and its row, at the pointer. */
export function CellContextMenu({
  x,
  y,
  colId,
  selectedRowCount,
  isRowSelected,
  canEdit,
  returnFocus,
  ...on
}: CellContextMenuProps) {
  const isMany = isRowSelected && selectedRowCount > 1
  const rows = isMany ? `${writeFigure(selectedRowCount)} rows` : 'row'
  return (
    <MenuAt
      open
      anchor={{ getBoundingClientRect: () => new DOMRect(x, y, 0, 0) }}
      align="start"
      onClose={on.onClose}
      returnFocus={returnFocus}
    >
      {on.onOpenRowDetail && (
        <>
          <MenuItem icon={PanelRight} shortcut="⌘Enter" onClick={on.onOpenRowDetail}>
            Open row detail
          </MenuItem>
          <MenuSeparator />
        </>
      )}
      {colId && (
        <>
          <MenuItem icon={Copy} shortcut="⌘C" onClick={on.onCopyCell}>
            Copy cell
          </MenuItem>
          {canEdit && (
            <>
              <MenuItem icon={Scissors} shortcut="⌘X" onClick={on.onCutCell}>
                Cut cell
              </MenuItem>
              <MenuItem icon={ClipboardPaste} shortcut="⌘V" onClick={on.onPasteCell}>
                Paste
              </MenuItem>
              <MenuItem icon={Eraser} onClick={on.onClearCell}>
                Clear cell
              </MenuItem>
            </>
          )}
          <MenuSeparator />
        </>
      )}
      <MenuItem icon={Copy} onClick={on.onCopyRow}>
        Copy row
      </MenuItem>
      {canEdit && (
        <>
          <MenuItem icon={Rows3} onClick={() => on.onInsertRow('above')}>
            Insert row above
          </MenuItem>
          <MenuItem icon={Rows3} onClick={() => on.onInsertRow('below')}>
            Insert row below
          </MenuItem>
          <MenuItem icon={CopyPlus} onClick={on.onDuplicate}>
            Duplicate {rows}
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={on.onDelete}>
            Delete {rows}
          </MenuItem>
        </>
      )}
    </MenuAt>
  )
}
