import {
  ArrowDown,
  ArrowDownToLine,
  ArrowUp,
  ArrowUpToLine,
  Copy,
  FileText,
  Maximize2,
  Trash2,
} from 'lucide-react'
import type { RefObject } from 'react'
import { MenuAt, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'

interface RowMenuProps {
  anchor: Element | { getBoundingClientRect: () => DOMRect }
  returnFocus: RefObject<HTMLElement | null>
  canEdit: boolean
  /** How many rows it is about. */
  count: number
  onClose: () => void
  onOpen: () => void
  onOpenPage: () => void
  onInsert: (isAbove: boolean) => void
  /** Missing where a sort decides on the order. */
  onMove?: (isUp: boolean) => void
  onDuplicate: () => void
  onDelete: () => void
}

export function RowMenu({ anchor, returnFocus, canEdit, count, onClose, ...on }: RowMenuProps) {
  const rows = count === 1 ? 'row' : `${count} rows`
  return (
    <MenuAt open align="start" anchor={anchor} onClose={onClose} returnFocus={returnFocus}>
      <MenuItem icon={Maximize2} onClick={on.onOpen}>
        Open row
      </MenuItem>
      <MenuItem icon={FileText} onClick={on.onOpenPage}>
        Open as page
      </MenuItem>
      {canEdit && (
        <>
          <MenuSeparator />
          <MenuItem icon={ArrowUpToLine} onClick={() => on.onInsert(true)}>
            Insert above
          </MenuItem>
          <MenuItem icon={ArrowDownToLine} onClick={() => on.onInsert(false)}>
            Insert below
          </MenuItem>
          <MenuItem icon={Copy} onClick={on.onDuplicate}>
            Duplicate {rows}
          </MenuItem>
          {on.onMove && (
            <>
              <MenuSeparator />
              <MenuItem icon={ArrowUp} onClick={() => on.onMove?.(true)}>
                Move up
              </MenuItem>
              <MenuItem icon={ArrowDown} onClick={() => on.onMove?.(false)}>
                Move down
              </MenuItem>
            </>
          )}
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={on.onDelete}>
            Delete {rows}
          </MenuItem>
        </>
      )}
    </MenuAt>
  )
}
