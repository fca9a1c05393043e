import {
  type MouseEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { sum } from '#lib/number.ts'
import { CommandItem } from './CommandControls.tsx'
import { cn } from './cn.ts'
import type { ColumnLook } from './columnLook.ts'
import { type Command, runCommand } from './commands.ts'
import { DataHead, DataTotals, type Sort } from './DataHead.tsx'
import { type Column, rowHeight, SkeletonRow } from './DataRow.tsx'
import { DataRows } from './DataRows.tsx'
import { SecondOfferContext } from './EmptyState.tsx'
import { keep, nameInList, readKept } from './keptInList.ts'
import { MenuAt } from './Menu.tsx'
import { LoadFailure, type QueryState } from './QueryView.tsx'
import { countUpTo, groupHeads } from './rowGroups.ts'
import { SelectionBar } from './SelectionBar.tsx'
import { type SortValue, sortRows } from './sortRows.ts'
import { useColumnLook } from './useColumnLook.ts'
import { useRowInput } from './useRowInput.ts'
import { type RowSelection, useRowSelection } from './useRowSelection.ts'
import { rem, useTextScale } from './useTextScale.ts'
import { useWholeFigures } from './useWholeFigures.ts'
import { useWidth } from './useWidth.ts'

export type { Sort } from './DataHead.tsx'
export type { Column } from './DataRow.tsx'

export interface RowGroups<Row> {
  by: (row: Row) => SortValue
  /** Above the rows of a group. */
  head: (rows: readonly Row[]) => ReactNode
}

interface DataTableProps<Row> {
  /** What the rows are, for screen readers: "Shareholders". */
  label: string
  columns: Column<Row>[]
  /** Undefined while they load. */
  rows: readonly Row[] | undefined
  rowId: (row: Row) => string
  /** The query behind the rows, for the face of failure. */
  query?: Pick<QueryState<unknown>, 'error' | 'refetch'>
  /** An `EmptyState` with the one step that fills the table. */
  empty: ReactNode
  defaultSort?: Sort
  /** For a screen that sorts the rows itself, say to hand them over as they are shown. */
  order?: { sort: Sort; onSort: (sort: Sort) => void }
  /** For a screen that reads a part of a longer list: which order its first rows are to be first in. */
  onSort?: (sort: Sort) => void
  /** For a screen that remembers how somebody arranged the columns, as by `useTableLook`. */
  look?: ColumnLook
  onLook?: (look: ColumnLook) => void
  /** For rows with an order of their own; it stays the same function. */
  sortRows?: typeof sortRows
  /** Puts rows with the same value together, whatever they are sorted by. It stays the same object. */
  groups?: RowGroups<Row>
  /** A press on a row, or Enter. */
  onOpen?: (row: Row) => void
  /** The menu at a row's end and under the right button. */
  rowCommands?: (row: Row) => Command[]
  /** Makes rows selectable: what can be done with all selected ones. One with the shortcut "Delete" follows that key. */
  selectionCommands?: (rows: Row[]) => Command[]
  /** What the selected ones come to, beside their number. */
  selectionNote?: (rows: Row[]) => string
  /** Sets rows apart by what they mean. Their background must be solid, since columns pass below the first. */
  rowClass?: (row: Row) => string | undefined
  /** For a screen that needs to know the selection itself. */
  selection?: RowSelection
  /** Never higher than what its screen has left, so that the rows scroll and not the screen. */
  fill?: boolean
  className?: string
}

/** The whole of a text that its cell cuts off. */
function showWhole({ target }: MouseEvent) {
  const cell = (target as Element).closest('td')
  if (!cell) return
  const parts = [cell, ...cell.querySelectorAll('*')]
  cell.title = parts.findLast((part) => part.scrollWidth > part.clientWidth)?.textContent ?? ''
}

/**
 * A table for any number of rows. Arrows move, Enter opens, Space selects, Shift extends; scroll
 * place, order and selection stay when the data is refreshed.
 */
export function DataTable<Row>({
  label,
  columns: allColumns,
  rows,
  rowId,
  query,
  empty,
  defaultSort,
  order,
  onSort,
  look: givenLook,
  onLook,
  sortRows: arrange = sortRows,
  groups,
  onOpen,
  rowCommands,
  selectionCommands,
  selectionNote,
  rowClass,
  selection: givenSelection,
  fill,
  className,
}: DataTableProps<Row>) {
  const ownSelection = useRowSelection()
  const selection = givenSelection ?? ownSelection
  const selectable = selectionCommands !== undefined || givenSelection !== undefined
  const [ownSort, setOwnSort] = useState(defaultSort)
  const sort = order?.sort ?? ownSort
  const setSort = (next: Sort) => {
    if (order) return order.onSort(next)
    setOwnSort(next)
    onSort?.(next)
  }
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const scale = useTextScale()
  // In pixels at the usual size of text, as the columns say theirs.
  const room = useWidth(scroller) / scale
  const table = useRef<HTMLTableElement>(null)
  const tableId = useId()

  const hideable = allColumns.slice(1).filter((column) => column.hideable !== false)
  const hasEnd = rowCommands !== undefined || hideable.length > 0
  const sides = 36 * Number(selectable) + 40 * Number(hasEnd)
  const { figures, lookThrough } = useWholeFigures(scroller, scale)
  const controls = useColumnLook({
    columns: allColumns,
    figures,
    room: Math.max(0, room - sides),
    look: givenLook,
    onLook,
  })
  const { columns, widths } = controls
  const hasTotals = columns.some((column) => column.total)

  const sortValue = order ? undefined : allColumns.find(({ id }) => id === sort?.column)?.sort
  const sorted = useMemo(() => {
    const own = rows && sortValue && sort ? arrange(rows, sortValue, sort.direction) : (rows ?? [])
    return groups ? sortRows(own, groups.by, 'asc') : own
  }, [rows, sortValue, sort, arrange, groups])
  const heads = useMemo(() => groupHeads(sorted, groups), [sorted, groups])
  const ids = useMemo(() => sorted.map(rowId), [sorted, rowId])
  const selectedRows = useMemo(
    () => sorted.filter((_, i) => selection.selected.has(ids[i]!)),
    [sorted, ids, selection.selected],
  )

  const sortBy = (id: string) => {
    const column = allColumns.find((each) => each.id === id)
    // Of figures, people look for the largest first.
    const start = column?.align === 'right' ? 'desc' : 'asc'
    const other = sort?.direction === 'asc' ? 'desc' : 'asc'
    setSort({ column: id, direction: sort?.column === id ? other : start })
  }

  const { activeId, menu, closeMenu, tableProps, bodyProps } = useRowInput({
    rows: sorted,
    ids,
    tableId,
    scroller,
    rowHeight: rowHeight * scale,
    headsAbove: (index) => countUpTo(heads, index),
    hasTotals,
    selection: selectable ? selection : undefined,
    onOpen,
    onDelete: () => {
      const command = selectionCommands?.(selectedRows).find(
        ({ shortcut }) => shortcut === 'Delete',
      )
      if (command) void runCommand(command)
    },
    rowCommands,
  })

  /** Columns that are out of view to the left or right. */
  const markEdges = () => {
    if (!scroller) return
    const { scrollWidth, clientWidth, scrollLeft } = scroller
    scroller.toggleAttribute('data-start', scrollLeft > 0)
    scroller.toggleAttribute('data-end', scrollWidth - clientWidth - scrollLeft > 1)
  }

  useEffect(markEdges)

  /** Once the first rows are there, the table is as far down as it was when somebody left it for one of them. */
  const [name] = useState(() => nameInList(label))
  const isReady = rows !== undefined && room > 0
  const isBack = useRef(false)
  useLayoutEffect(() => {
    if (!scroller || !isReady || isBack.current) return
    isBack.current = true
    scroller.scrollTop = readKept<number>(name) ?? 0
  }, [scroller, isReady, name])
  useLayoutEffect(
    () => () => {
      if (scroller && isBack.current) keep(name, scroller.scrollTop)
    },
    [scroller, name],
  )

  const look = { columns, selectable, hasEnd }

  return (
    <div
      className={cn(
        'relative flex flex-col overflow-hidden rounded-lg border bg-card has-[table:focus-visible]:border-ring',
        // A short table is never squeezed: the page around it scrolls.
        !fill ? 'max-h-dvh' : sorted.length > 3 ? 'min-h-40 shrink' : 'shrink-0',
        className,
      )}
    >
      <div
        ref={setScroller}
        onScroll={markEdges}
        // On a phone with large text nothing could be read beside a name that stays.
        // The name stays where each of the others has room beside it.
        data-pinned={widths[0]! + Math.max(0, ...widths.slice(1)) <= room - sides + 1 || undefined}
        className={cn(
          'group/scroller min-h-0 flex-1 overflow-auto',
          // The heads of no rows are nothing to scroll to.
          rows?.length === 0 && 'overflow-x-hidden',
        )}
      >
        <table
          ref={table}
          // biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: rows are chosen and opened by keyboard, which makes the table a grid.
          role="grid"
          aria-label={label}
          aria-rowcount={rows ? sorted.length + 1 : -1}
          aria-multiselectable={selectable || undefined}
          aria-busy={!rows && !query?.error}
          aria-activedescendant={activeId === undefined ? undefined : tableId + activeId}
          tabIndex={sorted.length > 0 ? 0 : -1}
          {...tableProps}
          onPointerOver={showWhole}
          className="group/table table-fixed border-separate border-spacing-0 outline-none"
          style={{ width: rem(sides + sum(widths)) }}
        >
          <colgroup>
            {selectable && <col className="w-9" />}
            {columns.map((column, i) => (
              <col key={column.id} style={{ width: rem(widths[i]!) }} />
            ))}
            {hasEnd && <col className="w-10" />}
          </colgroup>
          <DataHead
            {...look}
            sort={sort}
            onSort={sortBy}
            hideable={hideable}
            controls={controls}
            scale={scale}
            rowCount={sorted.length}
            selectedCount={selectedRows.length}
            onSelectAll={(all) => selection.select(all ? ids : [])}
          />
          <tbody {...bodyProps}>
            {!rows &&
              !query?.error &&
              Array.from({ length: 8 }, (_, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike.
                <SkeletonRow key={i} {...look} />
              ))}
            <DataRows
              {...look}
              rowClass={rowClass}
              heads={heads}
              rows={sorted}
              ids={ids}
              scroller={scroller}
              rowHeight={rowHeight * scale}
              tableId={tableId}
              selected={selection.selected}
              activeId={activeId}
              menuOpen={menu?.open ?? false}
              openable={onOpen !== undefined}
              hasMenu={rowCommands !== undefined}
              onDrawn={lookThrough}
            />
          </tbody>
          {hasTotals && sorted.length > 0 && <DataTotals {...look} rows={sorted} />}
        </table>
        {!rows && query?.error && (
          <LoadFailure
            title={`${label} could not be loaded.`}
            error={query.error}
            onRetry={query.refetch}
          />
        )}
        {rows?.length === 0 && <SecondOfferContext value>{empty}</SecondOfferContext>}
      </div>
      {selectionCommands && selectedRows.length > 0 && (
        <SelectionBar
          count={selectedRows.length}
          note={selectionNote?.(selectedRows)}
          commands={selectionCommands(selectedRows)}
          onClear={selection.clear}
        />
      )}
      {menu && (
        <MenuAt open={menu.open} anchor={menu.anchor} onClose={closeMenu} returnFocus={table}>
          {rowCommands?.(menu.row).map((command) => (
            <CommandItem key={command.id} command={command} />
          ))}
        </MenuAt>
      )}
    </div>
  )
}
