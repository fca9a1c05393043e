import { Copy, CopyPlus, Maximize2, Trash2 } from 'lucide-react'
import { type RefObject, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { isEditable } from '#core/ui/keyboardScope.ts'
import { MenuAt, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { ClickKeys, MenuAnchor } from '#core/views/Board.tsx'
import { useRowSelection } from '#core/views/useRowSelection.ts'
import { isBlankRow } from '#lib/databases/model.ts'
import type { RowRecord } from '#lib/databases/sheetChange.ts'
import { sheetParts } from '../workbook/sheetParts.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { rowLine } from './rowText.ts'
import type { ViewType } from './viewConfig.ts'
import { readSettings, titleOfView } from './viewConfig.ts'

/** What all views of a tab's rows have in common: their settings, their selection and what is done to rows. */
export function useRowView(type: ViewType) {
  const { data, view, canEdit, openRowDetail } = useSheet()
  const { properties, linked } = data
  const rows = useMemo(
    () => view.filteredRows.filter((row) => !isBlankRow(row)),
    [view.filteredRows],
  )
  const stored = view.currentViewConfig[type]
  const settings = useMemo(() => readSettings(stored, properties), [stored, properties])
  const title = titleOfView(settings, properties)
  const selection = useRowSelection()
  const { isSelected, selectedCount, handleSelect, clearSelection } = selection
  const byId = useMemo(() => new Map(rows.map((row) => [row.id, row])), [rows])

  const latest = useRef({ stored })
  latest.current = { stored }
  const { updateViewSpecificConfig } = view
  const configure = useCallback(
    (change: object) =>
      updateViewSpecificConfig({ [type]: { ...latest.current.stored, ...change } }),
    [type, updateViewSpecificConfig],
  )

  /** A click opens a row; with a key held it selects, as in the table. */
  const open = (id: string, keys?: ClickKeys, order?: readonly string[]) => {
    if (keys?.shiftKey || keys?.ctrlKey || keys?.metaKey) {
      handleSelect(id, order ?? rows.map((row) => row.id), keys)
    } else openRowDetail(id)
  }
  const selected = () => rows.flatMap(({ id }) => (isSelected(id) ? [id] : []))
  const onSelected = (run: (ids: string[]) => void) => () => {
    run(selected())
    clearSelection()
  }

  useEffect(() => {
    if (selectedCount === 0) return
    const follow = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !isEditable(event.target)) {
        clearSelection()
      }
    }
    window.addEventListener('keydown', follow)
    return () => window.removeEventListener('keydown', follow)
  }, [selectedCount, clearSelection])

  const [asked, setAsked] = useState<{ id: string; anchor: MenuAnchor }>()
  const returnFocus = useRef<HTMLElement>(null) as RefObject<HTMLElement | null>
  const ask = useCallback((id: string, anchor: MenuAnchor) => {
    returnFocus.current = document.activeElement as HTMLElement | null
    setAsked({ id, anchor })
  }, [])
  const row = asked && byId.get(asked.id)
  const menu = row && (
    <MenuAt
      open
      anchor={asked.anchor}
      returnFocus={returnFocus}
      onClose={() => setAsked(undefined)}
    >
      <RowMenuItems
        row={row}
        selectedCount={isSelected(row.id) ? selectedCount : 0}
        canEdit={canEdit}
        onOpen={sheetParts.dialogs.has('rowDetail') ? () => openRowDetail(row.id) : undefined}
        onCopy={() =>
          navigator.clipboard.writeText(rowLine(row, properties, linked)).then(
            () => toast.success('Row copied'),
            () => toast.error('The row could not be copied'),
          )
        }
        onDuplicate={() => data.onDuplicateRow(row.id)}
        onDelete={() => void data.onDeleteRow(row.id)}
        onBulkDuplicate={onSelected((ids) => data.duplicateRows(ids))}
        onBulkDelete={onSelected((ids) => void data.deleteRows(ids))}
      />
    </MenuAt>
  )
  return {
    rows,
    byId,
    properties,
    linked,
    settings,
    title,
    selection,
    configure,
    open,
    ask,
    menu,
    onSelected,
  }
}

export type RowView = ReturnType<typeof useRowView>

interface RowMenuItemsProps {
  row: RowRecord
  /** How many rows are selected, this one among them. */
  selectedCount: number
  canEdit: boolean
  onOpen: (() => void) | undefined
  onCopy: () => void
  onDuplicate: () => void
  onDelete: () => void
  onBulkDuplicate: () => void
  onBulkDelete: () => void
}

function RowMenuItems({ selectedCount: count, canEdit, ...actions }: RowMenuItemsProps) {
  if (count > 1) {
    if (!canEdit) return <MenuItem disabled>{count} items selected</MenuItem>
    return (
      <>
        <MenuItem icon={CopyPlus} onClick={actions.onBulkDuplicate}>
          Duplicate {count} items
        </MenuItem>
        <MenuSeparator />
        <MenuItem icon={Trash2} destructive onClick={actions.onBulkDelete}>
          Delete {count} items
        </MenuItem>
      </>
    )
  }
  return (
    <>
      {actions.onOpen && (
        <MenuItem icon={Maximize2} onClick={actions.onOpen}>
          Open details
        </MenuItem>
      )}
      <MenuItem icon={Copy} onClick={actions.onCopy}>
        Copy row
      </MenuItem>
      {canEdit && (
        <>
          <MenuItem icon={CopyPlus} onClick={actions.onDuplicate}>
            Duplicate
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={Trash2} destructive onClick={actions.onDelete}>
            Delete
          </MenuItem>
        </>
      )}
    </>
  )
}
