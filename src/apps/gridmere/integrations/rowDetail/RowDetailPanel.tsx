import { ChevronDown, ChevronUp, Copy, Trash2 } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { DialogBody, DialogFooter, Sheet } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { cellOf, type LinkedTables, titleProperty } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { clamp } from '#lib/number.ts'
import { RowDetailField } from './RowDetailField.tsx'

interface RowDetailPanelProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  row: RowRecord | undefined
  /** Its place among the rows shown, counted from 0. */
  rowIndex: number
  totalRows: number
  properties: readonly PropertyRecord[]
  linked: LinkedTables
  canEdit: boolean
  hasComment: (rowId: string, propertyId: string) => boolean
  onUpdateCellValue: (rowId: string, propertyId: string, value: unknown) => unknown
  onDeleteRow: (rowId: string) => Promise<unknown>
  onDuplicateRow?: (rowId: string) => unknown
  onNavigate: (direction: 'prev' | 'next') => void
}

/** One row as a form. */
export function RowDetailPanel({
  open,
  onOpenChange,
  row,
  rowIndex,
  totalRows,
  properties,
  linked,
  canEdit,
  hasComment,
  onUpdateCellValue,
  onDeleteRow,
  onDuplicateRow,
  onNavigate,
}: RowDetailPanelProps) {
  const fields = useRef<(HTMLElement | null)[]>([])
  const [focused, setFocused] = useState(0)
  const rowId = row?.id
  useEffect(() => {
    if (!open || !rowId) return
    setFocused(0)
    fields.current[0]?.focus()
  }, [open, rowId])
  if (!row) return null

  const title = titleProperty(properties)
  const name = title && cellText(title, cellOf(row, title.id), linked)
  const follow = (event: KeyboardEvent<HTMLDivElement>) => {
    // What floats above the panel has keys of its own.
    if (!event.currentTarget.contains(event.target as Node)) return
    const step = event.altKey && { ArrowUp: 'prev' as const, ArrowDown: 'next' as const }[event.key]
    if (step) {
      // What was typed is stored before another row takes its place.
      ;(document.activeElement as HTMLElement | null)?.blur()
      onNavigate(step)
    } else if (event.key === 'Tab') {
      const next = clamp(focused + (event.shiftKey ? -1 : 1), 0, properties.length - 1)
      fields.current[next]?.focus()
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  const remove = async () => {
    const isSure = await confirm({
      title: 'Delete this row?',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!isSure) return
    try {
      await onDeleteRow(row.id)
      onOpenChange(false)
    } catch (error) {
      console.error('Failed to delete row:', error)
    }
  }
  const duplicate = async () => {
    try {
      await onDuplicateRow?.(row.id)
    } catch (error) {
      console.error('Failed to duplicate row:', error)
    }
  }

  return (
    <Sheet
      open={open}
      onOpenChange={onOpenChange}
      title={<span className="block truncate">{name || `Row ${rowIndex + 1}`}</span>}
      initialFocus={() => fields.current[0] ?? true}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys go from field to field. */}
      <div onKeyDown={follow} className="flex min-h-0 flex-1 flex-col">
        <div className="flex items-center gap-1 px-5 pb-2 text-muted-foreground">
          <span className="flex-1 tabular-nums">
            {writeFigure(rowIndex + 1)} of {writeFigure(totalRows)}
          </span>
          <IconButton
            icon={ChevronUp}
            label="Previous row"
            size="icon-sm"
            disabled={rowIndex <= 0}
            onClick={() => onNavigate('prev')}
          />
          <IconButton
            icon={ChevronDown}
            label="Next row"
            size="icon-sm"
            disabled={rowIndex + 1 >= totalRows}
            onClick={() => onNavigate('next')}
          />
        </div>
        <DialogBody className="gap-2">
          {properties.map((property, place) => (
            <RowDetailField
              key={`${row.id}:${property.id}`}
              property={property}
              row={row}
              value={cellOf(row, property.id)}
              linked={linked}
              canEdit={canEdit}
              hasComment={hasComment(row.id, property.id)}
              isFocused={focused === place}
              onFocus={() => setFocused(place)}
              onChange={(value) => onUpdateCellValue(row.id, property.id, value)}
              fieldRef={(element) => {
                fields.current[place] = element
              }}
            />
          ))}
        </DialogBody>
        <DialogFooter className="flex-col gap-3">
          {canEdit && (
            <div className="flex gap-2">
              <Button variant="outline" onClick={duplicate}>
                <Copy aria-hidden /> Duplicate
              </Button>
              <Button variant="outline" onClick={remove} className="text-destructive">
                <Trash2 aria-hidden /> Delete
              </Button>
            </div>
          )}
          <p className="text-muted-foreground text-xs">
            Alt + ↑/↓ to navigate rows • Tab to switch fields
          </p>
        </DialogFooter>
      </div>
    </Sheet>
  )
}
