import { useVirtualizer } from '@tanstack/react-virtual'
import { memo } from 'react'
import { cn } from '#core/ui/cn.ts'
import { cellOf, type LinkedTables } from '#lib/databases/model.ts'
import { CellContent } from '../cells/CellContent.tsx'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import { rowHeight, widthOf } from './layout.ts'
import { RowTick } from './RowTick.tsx'

interface Look {
  properties: readonly PropertyRecord[]
  linked: LinkedTables
  /** The columns in view, from the first to before the last. */
  first: number
  end: number
  /** Where the first of them begins. */
  left: number
}

interface TableRowsProps extends Look {
  rows: readonly RowRecord[]
  selected: ReadonlySet<string>
  scroller: HTMLElement | null
}

/** More rows than are ever drawn at once. */
const slots = 64

/**
 * The rows in view. Scrolling draws nothing but these, and a row that stays the same isn't drawn again. One
 * that comes in takes the elements of one that went out.
 */
export function TableRows({ rows, selected, scroller, ...look }: TableRowsProps) {
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    overscan: 8,
  })
  return virtualizer.getVirtualItems().map(({ index }) => {
    const row = rows[index]!
    return (
      <TableRow
        key={index % slots}
        {...look}
        row={row}
        index={index}
        isSelected={selected.has(row.id)}
      />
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
  first,
  end,
  left,
}: TableRowProps) {
  return (
    // biome-ignore lint/a11y/useFocusableInteractive: the table's one field has the focus for all rows.
    // biome-ignore lint/a11y/useSemanticElements: rows out of view aren't there, which tables can't say.
    <div
      role="row"
      aria-rowindex={index + 2}
      aria-selected={isSelected}
      data-row={index}
      style={{ top: index * rowHeight, height: rowHeight, paddingLeft: left }}
      className={cn(
        'group/row absolute inset-x-0 flex border-b contain-strict',
        isSelected && 'bg-primary-tint',
      )}
    >
      {isSelected && <RowTick isOn className="absolute top-2.5 left-5.5" />}
      {properties.slice(first, end).map((property, place) => (
        // biome-ignore lint/a11y/useFocusableInteractive: as above.
        // biome-ignore lint/a11y/useSemanticElements: as above.
        <div
          key={property.id}
          role="gridcell"
          aria-colindex={first + place + 1}
          data-cell-shell={`${index}-${first + place}`}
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
