import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useId,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { clamp, sum } from '#lib/number.ts'
import { CommandItem } from './CommandControls.tsx'
import { cn } from './cn.ts'
import { columnWidths } from './columnWidths.ts'
import type { Command } from './commands.ts'
import { DataHead, DataTotals, type Sort } from './DataHead.tsx'
import { type Column, rowHeight, SkeletonRow } from './DataRow.tsx'
import { DataRows } from './DataRows.tsx'
import { MenuAt } from './Menu.tsx'
import { LoadFailure, type QueryState } from './QueryView.tsx'
import { SelectionBar } from './SelectionBar.tsx'
import { sortRows } from './sortRows.ts'
import { type RowSelection, useRowSelection } from './useRowSelection.ts'

export type { Column } from './DataRow.tsx'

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
  /** A press on a row, or Enter. */
  onOpen?: (row: Row) => void
  /** The menu at a row's end and under the right button. */
  rowCommands?: (row: Row) => Command[]
  /** Makes rows selectable: what can be done with all selected ones. */
  selectionCommands?: (rows: Row[]) => Command[]
  /** For a screen that needs to know the selection itself. */
  selection?: RowSelection
  /** Never higher than what its screen has left, so that the rows scroll and not the screen. */
  fill?: boolean
  className?: string
}

interface RowMenu<Row> {
  /** Its words stay while it fades out. */
  open: boolean
  row: Row
  anchor: Element | { getBoundingClientRect: () => DOMRect }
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
  onOpen,
  rowCommands,
  selectionCommands,
  selection: givenSelection,
  fill,
  className,
}: DataTableProps<Row>) {
  const ownSelection = useRowSelection()
  const selection = givenSelection ?? ownSelection
  const selectable = selectionCommands !== undefined || givenSelection !== undefined
  const [sort, setSort] = useState(defaultSort)
  const [hidden, setHidden] = useState(
    (): ReadonlySet<string> =>
      new Set(allColumns.filter((column) => column.hidden).map((column) => column.id)),
  )
  const [activeId, setActiveId] = useState<string>()
  const [menu, setMenu] = useState<RowMenu<Row>>()
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const [room, setRoom] = useState(0)
  const table = useRef<HTMLTableElement>(null)
  const tableId = useId()

  const columns = useMemo(
    () => allColumns.filter((column) => !hidden.has(column.id)),
    [allColumns, hidden],
  )
  const hideable = allColumns.slice(1).filter((column) => column.hideable !== false)
  const hasEnd = rowCommands !== undefined || hideable.length > 0
  const hasTotals = columns.some((column) => column.total)

  const sortValue = allColumns.find((column) => column.id === sort?.column)?.sort
  const sorted = useMemo(
    () => (rows && sortValue && sort ? sortRows(rows, sortValue, sort.direction) : (rows ?? [])),
    [rows, sortValue, sort],
  )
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

  const moveTo = (position: number) => {
    const index = clamp(position, 0, ids.length - 1)
    setActiveId(ids[index])
    if (!scroller) return index
    // The header covers the top of the view, and the totals its bottom.
    const height = scroller.clientHeight - rowHeight * (hasTotals ? 2 : 1)
    const top = index * rowHeight
    scroller.scrollTop = clamp(scroller.scrollTop, top + rowHeight - height, top)
    return index
  }

  /** Columns that are out of view to the left or right. */
  const markEdges = () => {
    if (!scroller) return
    const { scrollWidth, clientWidth, scrollLeft } = scroller
    scroller.toggleAttribute('data-start', scrollLeft > 0)
    scroller.toggleAttribute('data-end', scrollWidth - clientWidth - scrollLeft > 1)
  }

  const openMenu = (row: Row, anchor: RowMenu<Row>['anchor']) => {
    if (rowCommands?.(row).length) setMenu({ open: true, row, anchor })
  }

  const follow = (event: KeyboardEvent<HTMLTableElement>) => {
    if (event.target !== event.currentTarget || ids.length === 0) return
    const active = Math.max(0, activeId === undefined ? 0 : ids.indexOf(activeId))
    const page = Math.max(1, Math.floor((scroller?.clientHeight ?? 0) / rowHeight) - 2)
    const moves: Record<string, number> = {
      ArrowDown: active + 1,
      ArrowUp: active - 1,
      PageDown: active + page,
      PageUp: active - page,
      Home: 0,
      End: ids.length - 1,
    }
    const target = moves[event.key]
    const all = event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey)
    if (target !== undefined) {
      if (event.shiftKey && selectable && selection.selected.size === 0) {
        selection.toggle(ids[active]!, ids)
      }
      const next = moveTo(target)
      if (event.shiftKey && selectable) selection.toggle(ids[next]!, ids, true)
    } else if (event.key === 'Enter' && onOpen) onOpen(sorted[active]!)
    else if (event.key === ' ' && selectable) selection.toggle(ids[active]!, ids, event.shiftKey)
    else if (all && selectable) selection.select(ids)
    else if (event.key === 'Escape' && selection.selected.size > 0) selection.clear()
    else if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) {
      const row = document.getElementById(`${tableId}${ids[active]}`)
      if (row) openMenu(sorted[active]!, row.lastElementChild ?? row)
    } else return
    event.preventDefault()
    event.stopPropagation()
  }

  const indexUnder = (target: Element) =>
    Number(target.closest<HTMLElement>('tr[data-index]')?.dataset.index ?? -1)

  const press = (event: MouseEvent<HTMLTableSectionElement>) => {
    const target = event.target as Element
    const index = indexUnder(target)
    const row = sorted[index]
    if (row === undefined) return
    const id = ids[index]!
    setActiveId(id)
    const menuButton = target.closest('[data-row-menu]')
    if (menuButton) openMenu(row, menuButton)
    else if (target.closest('[data-row-select]')) selection.toggle(id, ids, event.shiftKey)
    else if (target.closest('a, button, input, label')) return
    else if (selectable && (event.shiftKey || event.ctrlKey || event.metaKey)) {
      selection.toggle(id, ids, event.shiftKey)
    } else if (!getSelection()?.toString()) onOpen?.(row)
  }

  /** The whole of a text that its cell cuts off. */
  const showWhole = ({ target }: MouseEvent) => {
    const cell = (target as Element).closest('td')
    if (!cell) return
    const parts = [cell, ...cell.querySelectorAll('*')]
    cell.title = parts.findLast((part) => part.scrollWidth > part.clientWidth)?.textContent ?? ''
  }

  const pressRight = (event: MouseEvent<HTMLTableSectionElement>) => {
    const index = indexUnder(event.target as Element)
    const row = sorted[index]
    if (row === undefined || !rowCommands) return
    event.preventDefault()
    setActiveId(ids[index])
    const place = new DOMRect(event.clientX, event.clientY)
    openMenu(row, { getBoundingClientRect: () => place })
  }

  useLayoutEffect(() => {
    if (!scroller || !globalThis.ResizeObserver) return
    const observer = new ResizeObserver(() => setRoom(scroller.clientWidth))
    observer.observe(scroller)
    setRoom(scroller.clientWidth)
    return () => observer.disconnect()
  }, [scroller])
  useEffect(markEdges)

  const look = { columns, selectable, hasEnd }
  const sides = 36 * Number(selectable) + 40 * Number(hasEnd)
  const widths = columnWidths(columns, room - sides)

  return (
    <div
      className={cn(
        'relative flex flex-col overflow-hidden rounded-lg border bg-card has-[table:focus-visible]:border-ring',
        fill ? 'shrink' : 'max-h-dvh',
        fill && sorted.length > 2 && 'min-h-40',
        className,
      )}
    >
      <div
        ref={setScroller}
        onScroll={markEdges}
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
          onFocus={(event) => {
            if (event.target === event.currentTarget && activeId === undefined) setActiveId(ids[0])
          }}
          onKeyDown={follow}
          onPointerOver={showWhole}
          className="group/table table-fixed border-separate border-spacing-0 outline-none"
          style={{ width: sides + sum(widths) }}
        >
          <colgroup>
            {selectable && <col className="w-9" />}
            {columns.map((column, i) => (
              <col key={column.id} style={{ width: widths[i] }} />
            ))}
            {hasEnd && <col className="w-10" />}
          </colgroup>
          <DataHead
            {...look}
            sort={sort}
            onSort={sortBy}
            hideable={hideable}
            hidden={hidden}
            onHide={setHidden}
            rowCount={sorted.length}
            selectedCount={selectedRows.length}
            onSelectAll={(all) => selection.select(all ? ids : [])}
          />
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: the table above follows the keyboard. */}
          <tbody
            onClick={press}
            onContextMenu={pressRight}
            // Shift would otherwise mark the text between two rows.
            onMouseDown={(event) => event.shiftKey && event.preventDefault()}
          >
            {!rows &&
              !query?.error &&
              Array.from({ length: 8 }, (_, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike.
                <SkeletonRow key={i} {...look} />
              ))}
            <DataRows
              {...look}
              rows={sorted}
              ids={ids}
              scroller={scroller}
              tableId={tableId}
              selected={selection.selected}
              activeId={activeId}
              menuOpen={menu?.open ?? false}
              openable={onOpen !== undefined}
              hasMenu={rowCommands !== undefined}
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
        {rows?.length === 0 && empty}
      </div>
      {selectionCommands && selectedRows.length > 0 && (
        <SelectionBar
          count={selectedRows.length}
          commands={selectionCommands(selectedRows)}
          onClear={selection.clear}
          className={hasTotals ? 'bottom-12' : 'bottom-3'}
        />
      )}
      {menu && (
        <MenuAt
          open={menu.open}
          anchor={menu.anchor}
          onClose={() => setMenu({ ...menu, open: false })}
          returnFocus={table}
        >
          {rowCommands?.(menu.row).map((command) => (
            <CommandItem key={command.id} command={command} />
          ))}
        </MenuAt>
      )}
    </div>
  )
}
