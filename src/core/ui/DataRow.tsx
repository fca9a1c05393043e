import { Ellipsis } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { cn } from './cn.ts'
import { Skeleton } from './Skeleton.tsx'
import type { SortValue } from './sortRows.ts'

/** At the usual size of text, like all lengths of a table. */
export const rowHeight = 36

export interface Column<Row> {
  id: string
  header: string
  cell: (row: Row) => ReactNode
  /** What the column sorts by; without it, it can't be sorted. */
  sort?: (row: Row) => SortValue
  /** Figures stand right. */
  align?: 'left' | 'right'
  /** In pixels, where the content's length is known. The others share what is left. */
  width?: number
  /** Without a width of its own: what it needs to be of use. */
  minWidth?: number
  /** Goes by itself where the table has too little room, 1 before 2, until the user chooses the columns. */
  spare?: number
  /** Below all rows. */
  total?: (rows: readonly Row[]) => ReactNode
  /** Whether the user may hide it; the first column always stays. */
  hideable?: boolean
  /** Starts hidden. */
  hidden?: boolean
}

/** The first column and the actions stay in view; a line parts them from what passes below. */
export const stickyFirstClass = (selectable: boolean) =>
  cn(
    'sticky group-data-start/scroller:border-r',
    selectable ? 'group-data-pinned/scroller:left-9' : 'group-data-pinned/scroller:left-0',
  )
export const stickyEndClass = 'sticky right-0 group-data-end/scroller:border-l'

/** What all rows of a table have in common. */
export interface RowLook<Row> {
  columns: Column<Row>[]
  selectable: boolean
  openable: boolean
  hasMenu: boolean
  hasEnd: boolean
}

interface DataRowProps<Row> extends RowLook<Row> {
  className?: string
  domId: string
  index: number
  row: Row
  selected: boolean
  active: boolean
  menuOpen: boolean
}

function PlainDataRow<Row>({
  className,
  domId,
  index,
  row,
  columns,
  selectable,
  selected,
  active,
  menuOpen,
  openable,
  hasMenu,
  hasEnd,
}: DataRowProps<Row>) {
  const cellClass = 'h-9 truncate border-b bg-inherit px-3 group-last/row:border-b-0'
  return (
    <tr
      id={domId}
      data-index={index}
      aria-rowindex={index + 2}
      aria-selected={selectable ? selected : undefined}
      className={cn(
        'group/row bg-card hover:bg-muted',
        className,
        menuOpen && 'bg-muted',
        selected && 'bg-selected hover:bg-selected',
        openable && 'cursor-pointer',
        active &&
          'group-focus-visible/table:[&>td]:shadow-[inset_0_2px_var(--ring),inset_0_-2px_var(--ring)]',
      )}
    >
      {selectable && (
        <td data-row-select className={cn(cellClass, 'sticky left-0 z-1 cursor-default pr-0')}>
          <input
            type="checkbox"
            tabIndex={-1}
            checked={selected}
            readOnly
            aria-label={`Select ${columns[0]?.sort?.(row) ?? `row ${index + 1}`}`}
            className="tick-box"
          />
        </td>
      )}
      {columns.map((column, i) => {
        return (
          <td
            key={column.id}
            data-figure={column.align === 'right' ? column.id : undefined}
            className={cn(
              cellClass,
              column.align === 'right' && 'text-right tabular-nums',
              i === 0 && cn(stickyFirstClass(selectable), 'group-data-pinned/scroller:z-1'),
            )}
          >
            {column.cell(row)}
          </td>
        )
      })}
      {hasEnd && (
        <td className={cn(cellClass, stickyEndClass, 'z-1 px-1')}>
          {hasMenu && (
            <button
              type="button"
              data-row-menu
              tabIndex={active ? 0 : -1}
              aria-label="Actions"
              aria-haspopup="menu"
              className="flex size-7 items-center justify-center rounded-md text-muted-foreground not-group-hover/row:out-of-sight hover:bg-accent hover:text-foreground"
            >
              <Ellipsis aria-hidden className="size-4" />
            </button>
          )}
        </td>
      )}
    </tr>
  )
}

/** Scrolling draws the table anew at every step; rows that stay are left alone. */
export const DataRow = memo(PlainDataRow) as typeof PlainDataRow

interface SkeletonRowProps<Row> {
  columns: Column<Row>[]
  selectable: boolean
  hasEnd: boolean
}

export function SkeletonRow<Row>({ columns, selectable, hasEnd }: SkeletonRowProps<Row>) {
  return (
    <tr aria-hidden>
      {selectable && <td className="h-9 border-b" />}
      {columns.map((column, i) => (
        <td key={column.id} className="h-9 border-b px-3">
          <Skeleton
            className={cn(i === 0 ? 'w-3/5' : 'w-2/5', column.align === 'right' && 'ml-auto')}
          />
        </td>
      ))}
      {hasEnd && <td className="border-b" />}
    </tr>
  )
}
