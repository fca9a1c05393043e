import { useVirtualizer } from '@tanstack/react-virtual'
import { Check, GripVertical, Maximize2 } from 'lucide-react'
import { memo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { cellOf, type LinkedTables } from '#lib/databases/model.ts'
import { CellContent } from '../cells/CellContent.tsx'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import { leadWidth, rowHeight, widthOf } from './layout.ts'

interface Look {
  properties: readonly PropertyRecord[]
  linked: LinkedTables
  canEdit: boolean
  onOpen: (rowId: string) => void
  onToggle: (rowId: string, range: boolean) => void
}

interface TableRowsProps extends Look {
  rows: readonly RowRecord[]
  selected: ReadonlySet<string>
  scroller: HTMLElement | null
}

/** The rows in view. Scrolling draws nothing but these, and a row that stays the same isn't drawn again. */
export function TableRows({ rows, selected, scroller, ...look }: TableRowsProps) {
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    overscan: 10,
  })
  return virtualizer.getVirtualItems().map(({ index }) => {
    const row = rows[index]!
    return (
      <TableRow key={row.id} {...look} row={row} index={index} isSelected={selected.has(row.id)} />
    )
  })
}

interface TableRowProps extends Look {
  row: RowRecord
  index: number
  isSelected: boolean
}

const TableRow = memo(function TableRow({
  row,
  index,
  isSelected,
  properties,
  linked,
  canEdit,
  onOpen,
  onToggle,
}: TableRowProps) {
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the table's one field has the focus for all rows.
    // biome-ignore lint/a11y/useSemanticElements: rows out of view aren't there, which tables can't say.
    <div
      role="row"
      aria-rowindex={index + 2}
      aria-selected={isSelected}
      style={{ top: index * rowHeight, height: rowHeight }}
      className={cn(
        'group/row absolute inset-x-0 flex border-b contain-strict hover:bg-muted/60',
        isSelected && 'bg-primary-tint hover:bg-primary-tint',
      )}
    >
      <div style={{ width: leadWidth }} className="flex shrink-0 items-center gap-1 pl-1">
        <button
          type="button"
          tabIndex={-1}
          data-grip={index}
          aria-label={`Menu of row ${index + 1}`}
          title={canEdit ? 'Drag to move, press for more' : undefined}
          className="shrink-0 cursor-grab rounded-sm py-1 text-muted-foreground opacity-0 hover:bg-accent group-hover/row:opacity-100"
        >
          <GripVertical aria-hidden className="size-3.5" />
        </button>
        {canEdit && (
          // The kit's box costs more than the rest of the row, and many rows pass by while scrolling.
          // biome-ignore lint/a11y/useSemanticElements: a native box can't take the theme's look.
          <button
            type="button"
            role="checkbox"
            aria-checked={isSelected}
            aria-label={`Select row ${index + 1}`}
            onClick={({ shiftKey }) => onToggle(row.id, shiftKey)}
            className={cn(
              'flex size-4 shrink-0 items-center justify-center rounded-sm border focus-visible:opacity-100',
              isSelected
                ? 'border-primary-fill bg-primary-fill text-white'
                : 'border-input bg-field opacity-0 group-hover/row:opacity-100',
            )}
          >
            {isSelected && <Check aria-hidden strokeWidth={3} className="size-3" />}
          </button>
        )}
        <button
          type="button"
          aria-label={`Open row ${index + 1}`}
          title="Open row"
          onClick={() => onOpen(row.id)}
          className="rounded-sm p-1 text-muted-foreground opacity-0 hover:bg-accent hover:text-foreground focus-visible:opacity-100 group-hover/row:opacity-100"
        >
          <Maximize2 aria-hidden className="size-3.5" />
        </button>
      </div>
      {properties.map((property, column) => (
        // biome-ignore lint/a11y/useFocusableInteractive: as above.
        // biome-ignore lint/a11y/useSemanticElements: as above.
        <div
          key={property.id}
          role="gridcell"
          data-cell-shell={`${index}-${column}`}
          style={{ width: widthOf(property) }}
          className="flex shrink-0 cursor-default select-none items-center overflow-hidden border-l px-2"
        >
          <CellContent property={property} value={cellOf(row, property.id)} linked={linked} />
        </div>
      ))}
      <div className="border-l" />
    </div>
  )
})
