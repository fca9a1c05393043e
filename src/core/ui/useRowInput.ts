import { type FocusEvent, type KeyboardEvent, type MouseEvent, useState } from 'react'
import { clamp } from '#lib/number.ts'
import type { Command } from './commands.ts'
import type { RowSelection } from './useRowSelection.ts'

interface RowInputOptions<Row> {
  /** The rows in the order shown, and their ids. */
  rows: readonly Row[]
  ids: readonly string[]
  /** A row's element has this and its id for its own. */
  tableId: string
  scroller: HTMLElement | null
  rowHeight: number
  /** Of groups, which are as high as rows. */
  headsAbove: (index: number) => number
  /** Whether a row of totals covers the end of the view. */
  hasTotals: boolean
  /** Where rows can be selected. */
  selection: RowSelection | undefined
  onOpen?: (row: Row) => void
  /** The key for it, while rows are selected. */
  onDelete?: () => void
  rowCommands?: (row: Row) => Command[]
}

interface RowMenu<Row> {
  /** Its words stay while it fades out. */
  open: boolean
  row: Row
  anchor: Element | { getBoundingClientRect: () => DOMRect }
}

const indexUnder = (target: EventTarget) =>
  Number((target as Element).closest<HTMLElement>('tr[data-index]')?.dataset.index ?? -1)

/** What keys and presses do in a table: the active row, its menu, selecting and opening. */
export function useRowInput<Row>({
  rows,
  ids,
  tableId,
  scroller,
  rowHeight,
  headsAbove,
  hasTotals,
  selection,
  onOpen,
  onDelete,
  rowCommands,
}: RowInputOptions<Row>) {
  const [activeId, setActiveId] = useState<string>()
  const [menu, setMenu] = useState<RowMenu<Row>>()

  const openMenu = (row: Row, anchor: RowMenu<Row>['anchor']) => {
    if (rowCommands?.(row).length) setMenu({ open: true, row, anchor })
  }

  const moveTo = (position: number) => {
    const index = clamp(position, 0, ids.length - 1)
    setActiveId(ids[index])
    if (!scroller) return index
    // The header covers the top of the view, and the totals its bottom.
    const height = scroller.clientHeight - rowHeight * (hasTotals ? 2 : 1)
    const top = (index + headsAbove(index)) * rowHeight
    scroller.scrollTop = clamp(scroller.scrollTop, top + rowHeight - height, top)
    return index
  }

  const onKeyDown = (event: KeyboardEvent) => {
    // Whoever selects with the mouse is in a box then, which has keys of its own but these.
    const isInBox = (event.target as Element).matches(
      ':is(thead, [data-row-select]) [type=checkbox]',
    )
    const isAboutSelection = ['Escape', 'Delete', 'Backspace'].includes(event.key)
    if (event.target !== event.currentTarget && !(isInBox && isAboutSelection)) return
    if (ids.length === 0) return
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
      if (event.shiftKey && selection?.selected.size === 0) selection.toggle(ids[active]!, ids)
      const next = moveTo(target)
      if (event.shiftKey) selection?.toggle(ids[next]!, ids, true)
    } else if (event.key === 'Enter' && !event.ctrlKey && !event.metaKey && onOpen)
      onOpen(rows[active]!)
    else if (event.key === ' ' && selection) selection.toggle(ids[active]!, ids, event.shiftKey)
    else if (all && selection) selection.select(ids)
    else if (event.key === 'Escape' && selection?.selected.size) selection.clear()
    else if ((event.key === 'Delete' || event.key === 'Backspace') && selection?.selected.size)
      onDelete?.()
    else if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) {
      const row = document.getElementById(`${tableId}${ids[active]}`)
      if (row) openMenu(rows[active]!, row.lastElementChild ?? row)
    } else return
    event.preventDefault()
    event.stopPropagation()
  }

  const onClick = (event: MouseEvent) => {
    const target = event.target as Element
    const index = indexUnder(target)
    const row = rows[index]
    if (row === undefined) return
    const id = ids[index]!
    setActiveId(id)
    const menuButton = target.closest('[data-row-menu]')
    if (menuButton) openMenu(row, menuButton)
    else if (target.closest('[data-row-select]')) selection?.toggle(id, ids, event.shiftKey)
    else if (target.closest('a, button, input, label')) return
    else if (selection && (event.shiftKey || event.ctrlKey || event.metaKey)) {
      selection.toggle(id, ids, event.shiftKey)
    } else if (!getSelection()?.toString()) onOpen?.(row)
  }

  const onContextMenu = (event: MouseEvent) => {
    const index = indexUnder(event.target)
    const row = rows[index]
    if (row === undefined || !rowCommands) return
    event.preventDefault()
    setActiveId(ids[index])
    const place = new DOMRect(event.clientX, event.clientY)
    openMenu(row, { getBoundingClientRect: () => place })
  }

  return {
    activeId,
    menu,
    closeMenu: () => setMenu((now) => now && { ...now, open: false }),
    tableProps: {
      onKeyDown,
      onFocus: ({ target, currentTarget }: FocusEvent) => {
        if (target === currentTarget && activeId === undefined) setActiveId(ids[0])
      },
    },
    bodyProps: {
      onClick,
      onContextMenu,
      // Shift would otherwise mark the text between two rows.
      onMouseDown: (event: MouseEvent) => event.shiftKey && event.preventDefault(),
    },
  }
}
