import { Columns3 } from 'lucide-react'
import { cn } from './cn.ts'
import { type Column, type RowLook, stickyEndClass, stickyFirstClass } from './DataRow.tsx'
import { IconButton } from './IconButton.tsx'
import { DropdownMenu, MenuCheckItem } from './Menu.tsx'
import { SortableHeader } from './SortableHeader.tsx'
import type { SortDirection } from './sortRows.ts'

export interface Sort {
  column: string
  direction: SortDirection
}

type Look<Row> = Pick<RowLook<Row>, 'columns' | 'selectable' | 'hasEnd'>

interface DataHeadProps<Row> extends Look<Row> {
  sort: Sort | undefined
  onSort: (columnId: string) => void
  hideable: Column<Row>[]
  hidden: ReadonlySet<string>
  onHide: (hidden: ReadonlySet<string>) => void
  rowCount: number
  selectedCount: number
  onSelectAll: (all: boolean) => void
}

const headClass =
  'sticky top-0 z-10 h-9 border-b bg-muted px-3 text-left font-medium text-2xs text-muted-foreground uppercase tracking-wide'

const firstClass = (selectable: boolean) =>
  cn(stickyFirstClass(selectable), 'group-data-pinned/scroller:z-20')

export function DataHead<Row>({
  columns,
  selectable,
  hasEnd,
  sort,
  onSort,
  hideable,
  hidden,
  onHide,
  rowCount,
  selectedCount,
  onSelectAll,
}: DataHeadProps<Row>) {
  const show = (id: string, shown: boolean) => {
    const next = new Set(hidden)
    if (shown) next.delete(id)
    else next.add(id)
    onHide(next)
  }
  const order = sort?.direction === 'asc' ? 'ascending' : 'descending'

  return (
    <thead>
      <tr>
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
              aria-sort={sort?.column === column.id ? order : undefined}
              className={cn(
                headClass,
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
                    checked={!hidden.has(column.id)}
                    onCheckedChange={(shown) => show(column.id, shown)}
                  >
                    {column.header}
                  </MenuCheckItem>
                ))}
              </DropdownMenu>
            )}
          </th>
        )}
      </tr>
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
