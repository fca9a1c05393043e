import { Columns3 } from 'lucide-react'
import { type KeyboardEvent, useRef } from 'react'
import { ColumnEdge } from './ColumnEdge.tsx'
import { cn } from './cn.ts'
import { type Column, type RowLook, stickyEndClass, stickyFirstClass } from './DataRow.tsx'
import { IconButton } from './IconButton.tsx'
import { DropdownMenu, MenuCheckItem } from './Menu.tsx'
import { SortableHeader } from './SortableHeader.tsx'
import type { SortDirection } from './sortRows.ts'
import type { ColumnControls } from './useColumnLook.ts'
import { DragGhost, useDrag } from './useDrag.tsx'

export interface Sort {
  column: string
  direction: SortDirection
}

type Look<Row> = Pick<RowLook<Row>, 'columns' | 'selectable' | 'hasEnd'>

interface DataHeadProps<Row> extends Look<Row> {
  sort: Sort | undefined
  onSort: (columnId: string) => void
  hideable: Column<Row>[]
  controls: ColumnControls
  /** How much larger the reader has set all text. */
  scale: number
  rowCount: number
  selectedCount: number
  onSelectAll: (all: boolean) => void
}

const headClass =
  'sticky top-0 z-10 h-9 border-b bg-muted px-3 text-left font-medium text-2xs text-muted-foreground uppercase tracking-wide'

const firstClass = (selectable: boolean) =>
  cn(stickyFirstClass(selectable), 'group-data-pinned/scroller:z-20')

/** Where a column can be moved to: not before the first, which names the row. */
const placeIn = (head: HTMLElement | null, x: number, own: string) =>
  [...(head?.querySelectorAll<HTMLElement>('[data-column-head]') ?? [])].slice(1).find((each) => {
    const { left, right } = each.getBoundingClientRect()
    return x >= left && x < right && each.dataset.columnHead !== own
  })?.dataset.columnHead

/**
 * The columns' names. Dragged, a column moves, and its edge makes it wider; from the keyboard Ctrl or ⌘
 * with an arrow moves it, and Shift with an arrow changes its width.
 */
export function DataHead<Row>({
  columns,
  selectable,
  hasEnd,
  sort,
  onSort,
  hideable,
  controls,
  scale,
  rowCount,
  selectedCount,
  onSelectAll,
}: DataHeadProps<Row>) {
  const head = useRef<HTMLTableRowElement>(null)
  const { drag, press, ...ghost } = useDrag<Column<Row>, string>({
    placeAt: ({ x }, { id }) => placeIn(head.current, x, id),
    onDrop: ({ id }, target) => controls.move(id, target),
  })
  const followKeys = (event: KeyboardEvent, index: number) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!step) return
    if (event.shiftKey) controls.widen(index, 16 * step)
    else if (event.ctrlKey || event.metaKey) {
      const target = columns[index + step]
      if (index > 0 && index + step > 0 && target) controls.move(columns[index]!.id, target.id)
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  const order = sort?.direction === 'asc' ? 'ascending' : 'descending'

  return (
    <thead>
      <tr ref={head}>
        {selectable && (
          <th className={cn(headClass, 'left-0 z-20 pr-0')}>
            <input
              type="checkbox"
              aria-label="Select all"
              disabled={rowCount === 0}
              checked={rowCount > 0 && selectedCount === rowCount}
              ref={(box) => {
                if (box) box.indeterminate = selectedCount > 0 && selectedCount < rowCount
              }}
              onChange={(event) => onSelectAll(event.target.checked)}
              className="tick-box"
            />
          </th>
        )}
        {columns.map((column, i) => {
          // A column of buttons has no name, and no head that would be read out as empty.
          const Head = column.header ? 'th' : 'td'
          return (
            <Head
              key={column.id}
              data-column-head={column.id}
              aria-sort={sort?.column === column.id ? order : undefined}
              onPointerDown={(event) => i > 0 && press(event, column)}
              onKeyDown={(event) => followKeys(event, i)}
              className={cn(
                headClass,
                drag?.item.id === column.id && 'opacity-50',
                drag?.place === column.id && 'bg-primary-tint',
                column.align === 'right' && 'text-right',
                i === 0 && firstClass(selectable),
              )}
            >
              {column.sort ? (
                <SortableHeader
                  label={column.header}
                  sortKey={column.id}
                  currentSort={sort?.column}
                  currentDir={sort?.direction ?? 'asc'}
                  onSort={onSort}
                  className={column.align === 'right' ? 'flex-row-reverse' : undefined}
                />
              ) : (
                <span className="block truncate">{column.header}</span>
              )}
              <ColumnEdge
                width={controls.widths[i]! * scale}
                onPull={(width) => controls.pull(i, width / scale)}
                onRelease={controls.release}
                onReset={() => controls.resetWidth(i)}
              />
            </Head>
          )
        })}
        {hasEnd && (
          <th className={cn(headClass, stickyEndClass, 'z-20 px-1')}>
            {hideable.length > 0 && (
              <DropdownMenu
                align="end"
                trigger={<IconButton icon={Columns3} label="Columns" size="icon-sm" side="left" />}
              >
                {hideable.map((column) => (
                  <MenuCheckItem
                    key={column.id}
                    checked={controls.isShown(column.id)}
                    onCheckedChange={(shown) => controls.show(column.id, shown)}
                  >
                    {column.header}
                  </MenuCheckItem>
                ))}
              </DropdownMenu>
            )}
          </th>
        )}
      </tr>
      {drag && (
        <DragGhost {...ghost} width={160}>
          <div className="truncate px-3 py-2 font-medium">{drag.item.header}</div>
        </DragGhost>
      )}
    </thead>
  )
}

/** The totals, in view below whatever rows are. */
export function DataTotals<Row>({
  columns,
  selectable,
  hasEnd,
  rows,
}: Look<Row> & { rows: readonly Row[] }) {
  return (
    <tfoot>
      <tr>
        {selectable && <td className="sticky bottom-0 left-0 z-20 border-t bg-muted" />}
        {columns.map((column, i) => (
          <td
            key={column.id}
            data-figure={column.align === 'right' ? column.id : undefined}
            className={cn(
              'sticky bottom-0 z-10 h-9 truncate border-t bg-muted px-3 font-medium',
              column.align === 'right' && 'text-right tabular-nums',
              i === 0 && firstClass(selectable),
            )}
          >
            {column.total?.(rows)}
          </td>
        ))}
        {hasEnd && <td className={cn(stickyEndClass, 'bottom-0 z-20 border-t bg-muted')} />}
      </tr>
    </tfoot>
  )
}
