import { Copy, Maximize2, Trash2 } from 'lucide-react'
import { type RefObject, useCallback, useRef, useState } from 'react'
import { confirm } from '#core/ui/confirm.tsx'
import { MenuAt, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import type { MenuAnchor } from '#core/views/Board.tsx'
import type { RowRecord } from '../tableRecords.ts'
import type { InlineDatabase } from '../useInlineDatabase.ts'
import { titleOf } from './RowCard.tsx'

export interface LayoutProps {
  /** As the view shows it. */
  table: InlineDatabase
  canEdit: boolean
  onOpenRow: (rowId: string) => void
}

/** What every layout does with a row. Duplicating and deleting are only there for whoever may. */
export function useRowActions({ table, canEdit, onOpenRow }: LayoutProps, openLabel = 'Open') {
  const [asked, setAsked] = useState<{ row: RowRecord; anchor: MenuAnchor }>()
  const returnFocus = useRef<HTMLElement>(null) as RefObject<HTMLElement | null>
  const ask = useCallback((row: RowRecord, anchor: MenuAnchor) => {
    returnFocus.current = document.activeElement as HTMLElement | null
    setAsked({ row, anchor })
  }, [])
  const duplicate = (row: RowRecord) => void table.duplicateRows([row])
  const remove = async (row: RowRecord) => {
    const agreed = await confirm({
      title: `Delete “${titleOf(row, table.allProperties) || 'Untitled'}”?`,
      description: 'Its page goes with it. This action cannot be undone.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (agreed) table.deleteRows(new Set([row.id]))
  }
  const row = asked?.row
  const menu = row && (
    <MenuAt
      open
      anchor={asked.anchor}
      returnFocus={returnFocus}
      onClose={() => setAsked(undefined)}
    >
      <MenuItem icon={Maximize2} onClick={() => onOpenRow(row.id)}>
        {openLabel}
      </MenuItem>
      {canEdit && (
        <>
          <MenuItem icon={Copy} onClick={() => duplicate(row)}>
            Duplicate
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={() => void remove(row)}>
            Delete
          </MenuItem>
        </>
      )}
    </MenuAt>
  )
  return { ask, menu, duplicate, remove }
}
