import { CheckCheck, Copy, Plus, Trash2 } from 'lucide-react'
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { KeptNotices } from '#core/live/KeptNotices.tsx'
import { tableWords } from '#core/live/tableWords.ts'
import { cn } from '#core/ui/cn.ts'
import { type Command, runCommand } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { PopoverAt } from '#core/ui/Popover.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useOnLeave } from '#core/ui/useOnLeave.ts'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import {
  copyCells,
  pasteCells,
  putOnClipboard,
  readTabs,
  withNames,
} from '#lib/databases/clipboard.ts'
import { sameCell } from '#lib/databases/mergeCell.ts'
import type { Cells } from '#lib/databases/model.ts'
import { cellOf, optionOf, rowTitle } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { clamp, sum } from '#lib/number.ts'
import { CellPanel, opensPanel } from '../cells/CellPanel.tsx'
import {
  fieldOf,
  isComputed,
  plainText,
  ratingByKey,
  readTyped,
  startsValue,
} from '../cells/editing.ts'
import { previewStars, starAt } from '../cells/Stars.tsx'
import type { PropertyRecord, RowRecord } from '../tableRecords.ts'
import type { InlineDatabase } from '../useInlineDatabase.ts'
import { isSorted } from '../views/databaseView.ts'
import { FooterCalcRow } from './FooterCalcRow.tsx'
import { addWidth, leadWidth, rowHeight, widthOf } from './layout.ts'
import { PropertyDialog } from './PropertyDialog.tsx'
import { RowHandles } from './RowHandles.tsx'
import { RowMenu } from './RowMenu.tsx'
import { TableHeader, type ViewControl } from './TableHeader.tsx'
import { TableRows } from './TableRows.tsx'
import { blankRow, destinationOf, type Place, useCellGrid } from './useCellGrid.ts'
import { useColumnsInView } from './useColumnsInView.ts'
import { useDragPlace } from './useDragPlace.ts'

interface InlineDatabaseTableProps {
  /** As its view shows it. */
  table: InlineDatabase
  view: ViewControl
  canEdit: boolean
  onOpenRow: (rowId: string) => void
}

/** The table of a page. One field, laid over the active cell, takes all keys, also of input methods. */
export function InlineDatabaseTable({ table, view, canEdit, onOpenRow }: InlineDatabaseTableProps) {
  const { properties, linked, writeCells, addRows, changeOptions } = table
  const changeCalc = useCallback(
    (each: PropertyRecord, summary: string) => void changeOptions(each, { summary }),
    [changeOptions],
  )
  const { open: openPage } = useFrame()
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const field = useRef<HTMLInputElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const [typed, setTyped] = useState<string>()
  const [panel, setPanel] = useState<string>()
  const isWriting = typed !== undefined || panel !== undefined
  const grid = useCellGrid(table.rows, properties, isWriting)
  const { rows, active, block, place } = grid
  const [dialog, setDialog] = useState<{ property?: PropertyRecord; place?: number }>()
  const [menu, setMenu] = useState<{
    rowId: string
    anchor: Parameters<typeof RowMenu>[0]['anchor']
  }>()
  // As it is now: others may change or delete the row while its menu is open.
  const menuRow = menu && rows.find(({ id }) => id === menu.rowId)
  const selection = useRowSelection()
  const { toggle } = selection
  const ids = useMemo(() => rows.map(({ id }) => id), [rows])
  const latestIds = useRef(ids)
  latestIds.current = ids
  const toggleRow = useCallback(
    (id: string, range: boolean) => toggle(id, latestIds.current, range),
    [toggle],
  )

  const widths = properties.map(widthOf)
  const leftOf = (column: number) => leadWidth + sum(widths.slice(0, column))
  const edges = [...widths.keys(), widths.length].map(leftOf)
  const [firstColumn, endColumn] = useColumnsInView(scroller, edges)
  const width = leftOf(widths.length) + addWidth
  const property = active && properties[active.column]
  const row = active && rows[active.row]
  const value = row && property ? cellOf(row, property.id) : undefined

  const change = (changes: ReadonlyMap<string, Cells>) => {
    if (changes.size > 0) writeCells(changes)
  }
  /** Writes the active cell and answers with its place: the blank line becomes a row. */
  const put = (wanted: unknown): Place | undefined => {
    if (!place || !property) return place
    const held = table.cellNow(place.rowId, property.id)
    const next = typeof wanted === 'function' ? wanted(held) : wanted
    if (sameCell(next, held)) return place
    const cells = { [property.id]: next }
    if (place.rowId !== blankRow) {
      change(new Map([[place.rowId, cells]]))
      return place
    }
    const [added] = addRows([cells])
    const now = { ...place, rowId: added!.id }
    grid.select(now)
    return now
  }

  const reveal = (to: { row: number; column: number }) => {
    if (!scroller) return
    const top = to.row * rowHeight
    const room = scroller.clientHeight - 2 * rowHeight - 32
    if (top < scroller.scrollTop) scroller.scrollTop = top
    else if (top > scroller.scrollTop + room) scroller.scrollTop = top - room
    const left = leftOf(to.column)
    const right = left + (widths[to.column] ?? 0)
    if (left - leadWidth < scroller.scrollLeft) scroller.scrollLeft = left - leadWidth
    else if (right > scroller.scrollLeft + scroller.clientWidth) {
      scroller.scrollLeft = right - scroller.clientWidth
    }
  }
  const go = (to: { row: number; column: number }, extend = false) => {
    const inside = {
      row: Math.max(0, Math.min(to.row, rows.length)),
      column: Math.max(0, Math.min(to.column, properties.length - 1)),
    }
    grid.select(grid.placeAt(inside.row, inside.column), extend)
    reveal(inside)
  }

  const finish = (): Place | undefined => {
    if (typed === undefined || !property) return place
    setTyped(undefined)
    if (typed === plainText(property, value)) return place
    const next = readTyped(property, typed)
    return next === undefined ? place : put(next)
  }
  useOnLeave(finish)
  // Only a column goes from under somebody who writes: the row stays until they leave it.
  const isLost = typed !== undefined && !active
  useEffect(() => {
    if (isLost) setTyped(undefined)
  }, [isLost])
  /** The cell beside the one that was just written, which may be a new row. */
  const leave = (down: number, right: number) => {
    if (!active) return
    const written = finish()
    const to = { row: active.row + down, column: active.column + right }
    if (to.column >= properties.length) Object.assign(to, { row: to.row + 1, column: 0 })
    if (to.column < 0) Object.assign(to, { row: to.row - 1, column: properties.length - 1 })
    if (to.row < 0) return
    if (written && written.rowId !== place?.rowId && to.row === active.row) {
      grid.select({ rowId: written.rowId, propertyId: properties[to.column]!.id })
    } else if (written && written.rowId !== place?.rowId && to.row > active.row) {
      grid.select({ rowId: blankRow, propertyId: properties[to.column]!.id })
      // Once the new row is drawn, the blank line is below it.
      setTimeout(() => reveal(to))
    } else go(to)
  }
  const edit = (text?: string) => {
    if (!canEdit || !property || isComputed(property)) return
    if (property.type === 'checkbox') put(value !== true)
    else if (opensPanel(property.type) && !(property.type === 'date' && text)) setPanel(text ?? '')
    // The field has one line, and would lose the others.
    else if (text === undefined && row && plainText(property, value).includes('\n')) {
      onOpenRow(row.id)
    } else {
      setTyped(text ?? plainText(property, value))
      if (text === undefined) setTimeout(() => field.current?.select())
    }
  }
  const clearCells = () => {
    if (!block) return
    const cleared = properties
      .slice(block.left, block.right + 1)
      .filter((each) => !isComputed(each))
    const changes = rows.slice(block.top, block.bottom + 1).flatMap((each) => {
      const cells = cleared
        .filter(({ id }) => (cellOf(each, id) ?? null) !== null)
        .map(({ id }) => [id, null] as const)
      return cells.length ? [[each.id, Object.fromEntries(cells)] as const] : []
    })
    change(new Map(changes))
  }

  const rate = (stars: number) => put(stars === value ? null : stars)

  const followKeys = (event: KeyboardEvent<HTMLInputElement>) => {
    event.stopPropagation()
    if (event.nativeEvent.isComposing || !active) return
    const { key, shiftKey } = event
    const withCommand = event.ctrlKey || event.metaKey
    const handled = () => event.preventDefault()
    if (key === 'Tab') {
      handled()
      return leave(0, shiftKey ? -1 : 1)
    }
    if (typed !== undefined) {
      if (key === 'Enter') {
        handled()
        leave(shiftKey ? -1 : 1, 0)
      } else if (key === 'Escape') {
        handled()
        setTyped(undefined)
      }
      return
    }
    if (property && canEdit && !shiftKey && !withCommand) {
      // Arrow keys lead on along the row.
      const isRating = property.type === 'rating' && !key.startsWith('Arrow')
      const rating = isRating ? ratingByKey(property, value, key) : undefined
      const isKept = property.type === 'attachment' && /^Arrow(?:Left|Right)$/.test(key)
      if (rating !== undefined || isKept) {
        handled()
        if (rating !== undefined) put(rating)
        return
      }
    }
    const to = destinationOf(event, grid.end ?? active, {
      rows: rows.length,
      columns: properties.length,
      page: Math.floor((scroller?.clientHeight ?? 400) / rowHeight) - 3,
    })
    if (to) {
      handled()
      return go(to, shiftKey)
    }
    if (withCommand && key.toLowerCase() === 'a') {
      handled()
      grid.select(grid.placeAt(0, 0))
      return grid.select(grid.placeAt(Math.max(rows.length - 1, 0), properties.length - 1), true)
    }
    if (withCommand && /^[zy]$/i.test(key) && canEdit) {
      handled()
      if (shiftKey || key.toLowerCase() === 'y') table.redo()
      else table.undo()
      return
    }
    if (key === ' ' && shiftKey && row) {
      handled()
      return toggleRow(row.id, false)
    }
    if (withCommand || event.altKey) return
    const isOpenedBySpace = property && (property.type === 'checkbox' || opensPanel(property.type))
    if (key === 'Enter' || key === 'F2' || (key === ' ' && isOpenedBySpace)) {
      handled()
      edit()
    } else if (key === 'Delete' || key === 'Backspace') {
      handled()
      if (canEdit) clearCells()
    } else if (key === 'Escape') {
      grid.clear()
      selection.clear()
    }
  }
  const startTyping = (text: string) => {
    if (typed !== undefined) return setTyped(text)
    if (canEdit && property && text && startsValue(property, text)) edit(text)
  }

  const copy = (event: ClipboardEvent) => {
    if (typed !== undefined || !block) return
    event.preventDefault()
    const copied = rows.slice(block.top, block.bottom + 1)
    const columns = properties.slice(block.left, block.right + 1)
    putOnClipboard(event.clipboardData, copyCells(copied, columns, linked))
  }
  const paste = (event: ClipboardEvent) => {
    event.stopPropagation()
    if (typed !== undefined || !block || !canEdit) return
    event.preventDefault()
    let texts = readTabs(event.clipboardData.getData('text/plain'))
    if (texts.length === 0) return
    const isOne = texts.length === 1 && texts[0]!.length === 1
    if (isOne) {
      // One text fills all that is selected.
      const line = Array.from({ length: block.right - block.left + 1 }, () => texts[0]![0]!)
      texts = Array.from({ length: block.bottom - block.top + 1 }, () => line)
    }
    const columns = properties.map((each, index) => {
      const offset = index - block.left
      if (offset < 0) return each
      const known = withNames(
        each,
        texts.flatMap((line) => line[offset] ?? []),
      )
      if (known !== each) void table.changeOptions(each, { options: optionOf(known, 'options') })
      return known
    })
    const pasted = pasteCells(
      texts,
      rows,
      columns,
      { row: block.top, column: block.left },
      ownWriting.readerFor(texts),
    )
    change(pasted.changes)
    const last = pasted.added.length ? addRows(pasted.added).at(-1) : undefined
    if (pasted.unread) {
      const cells = pasted.unread === 1 ? '1 cell' : `${pasted.unread} cells`
      toast.warning(`${cells} could not be read`, {
        description: 'The texts don’t fit their columns. What stood there before is unchanged.',
      })
    }
    if (isOne) return
    const [bottom, right] = [block.top + texts.length - 1, block.left + texts[0]!.length - 1]
    grid.select(grid.placeAt(block.top, block.left))
    const end = grid.placeAt(bottom, right)
    grid.select(last ? { ...end, rowId: last.id } : end, true)
  }

  const cellAt = (target: EventTarget) => {
    const shell = (target as Element)
      .closest?.('[data-cell-shell]')
      ?.getAttribute('data-cell-shell')
    const [at, column] = (shell ?? '').split('-').map(Number)
    return shell ? { row: at!, column: column! } : undefined
  }
  const press = (event: MouseEvent) => {
    const at = cellAt(event.target)
    const target = event.target as Element
    if (!at || event.button !== 0 || target.closest('a')) return
    event.preventDefault()
    finish()
    if (canEdit && !rows[at.row] && at.column === 0) {
      const [added] = addRows([{}])
      grid.select({ rowId: added!.id, propertyId: properties[0]!.id })
      field.current?.focus({ preventScroll: true })
      return
    }
    const wasActive = active?.row === at.row && active.column === at.column && !event.shiftKey
    grid.select(grid.placeAt(at.row, at.column), event.shiftKey)
    field.current?.focus({ preventScroll: true })
    const pressed = properties[at.column]!
    const held = rows[at.row]
    if (canEdit && held && pressed.type === 'checkbox' && target.closest('[data-box]')) {
      change(new Map([[held.id, { [pressed.id]: cellOf(held, pressed.id) !== true }]]))
    } else if (wasActive && pressed.type === 'rating') {
      const star = starAt(event)
      if (star && canEdit) rate(star)
    } else if (wasActive && pressed.type !== 'checkbox') edit()
  }
  const drag = (event: MouseEvent) => {
    const at =
      event.buttons === 1 && typed === undefined && panel === undefined && cellAt(event.target)
    if (!at || !active || (grid.end?.row === at.row && grid.end.column === at.column)) return
    grid.select(grid.placeAt(at.row, at.column), true)
  }

  const hasOrder = !isSorted(view, table.allProperties)
  /** The selected rows, or the one that is meant where it isn't among them. */
  const rowsWith = (id?: string) => {
    const isAmong = id === undefined || selection.selected.has(id)
    return rows.filter((each) => (isAmong ? selection.selected.has(each.id) : each.id === id))
  }
  const deleteRows = async (chosen: readonly RowRecord[]) => {
    const count = chosen.length === 1 ? '1 row' : `${writeFigure(chosen.length)} rows`
    const agreed = await confirm({
      title: `Delete ${count}?`,
      description: 'Their pages go with them. This action cannot be undone.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    selection.clear()
    table.deleteRows(new Set(chosen.map(({ id }) => id)))
  }
  const duplicateRows = (chosen: readonly RowRecord[]) => {
    table.duplicateRows(chosen)
    selection.clear()
    toast.success(chosen.length === 1 ? 'Row duplicated' : 'Rows duplicated')
  }
  const moveRows = (chosen: readonly RowRecord[], gap: number) =>
    table.moveRows(new Set(chosen.map(({ id }) => id)), rows[gap]?.id ?? null)
  const insertRow = (gap: number) => {
    const next = rows[gap]?.id
    const [added] = addRows([{}])
    if (next) table.moveRows(new Set([added!.id]), next)
    grid.select({ rowId: added!.id, propertyId: properties[0]!.id })
  }
  const { drag: dragged, begin: beginDrag } = useDragPlace({
    scroller,
    gapAt: ({ y }) => {
      const top = body.current?.getBoundingClientRect().top ?? 0
      return clamp(Math.round((y - top) / rowHeight), 0, rows.length)
    },
    onDrop: (id, gap) => moveRows(rowsWith(id), gap),
  })
  const gripOf = (target: EventTarget) => (target as Element).closest?.('[data-grip]')
  const rowOfGrip = (grip: Element) => rows[Number(grip.getAttribute('data-grip'))]
  const takeGrip = (event: PointerEvent) => {
    const grip = gripOf(event.target)
    const held = grip && rowOfGrip(grip)
    if (held && canEdit && hasOrder) beginDrag(event, held.id)
  }
  const openMenu = (event: MouseEvent) => {
    const grip = gripOf(event.target)
    if (event.type === 'click') {
      const held = grip && rowOfGrip(grip)
      if (held) setMenu({ rowId: held.id, anchor: grip })
      return
    }
    const isLink = (event.target as Element).closest('a')
    const at =
      cellAt(event.target)?.row ?? (event.target === field.current ? active?.row : undefined)
    const held = at === undefined ? undefined : rows[at]
    if (!held || isLink || typed !== undefined) return
    event.preventDefault()
    const place = new DOMRect(event.clientX, event.clientY, 0, 0)
    setMenu({ rowId: held.id, anchor: { getBoundingClientRect: () => place } })
  }
  const rowCommands: Command[] = [
    {
      id: 'database.select-rows',
      label: `Select all ${writeFigure(rows.length)}`,
      icon: CheckCheck,
      shortcut: '⌘A',
      run: () => selection.select(ids),
    },
    {
      id: 'database.duplicate-rows',
      label: 'Duplicate',
      icon: Copy,
      shortcut: '⌘D',
      run: () => duplicateRows(rowsWith()),
    },
    {
      id: 'database.delete-rows',
      label: 'Delete',
      icon: Trash2,
      shortcut: '⌫',
      destructive: true,
      run: () => deleteRows(rowsWith()),
    },
  ]
  /** With rows selected, the keys that the bar below shows; the cells' own field has other ones. */
  const followRowKeys = (event: KeyboardEvent) => {
    const { key } = event
    if (selection.selected.size === 0 || (event.target as Element).matches('input, textarea'))
      return
    const [all, duplicate, remove] = rowCommands as [Command, Command, Command]
    const withCommand = event.ctrlKey || event.metaKey
    if (key === 'Escape') selection.clear()
    else if (withCommand && key.toLowerCase() === 'a') void runCommand(all)
    else if (withCommand && key.toLowerCase() === 'd') void runCommand(duplicate)
    else if (key === 'Backspace' || key === 'Delete') void runCommand(remove)
    else return
    event.preventDefault()
    event.stopPropagation()
  }
  const box = block && {
    top: block.top * rowHeight,
    left: leftOf(block.left),
    width: leftOf(block.right + 1) - leftOf(block.left),
    height: (block.bottom - block.top + 1) * rowHeight,
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it have the focus.
    <div
      onKeyDown={followRowKeys}
      data-editable={canEdit || undefined}
      className="overflow-hidden rounded-lg border bg-background text-sm"
    >
      <KeptNotices list={table} {...tableWords(table.allProperties, rows, linked)} />
      <div ref={setScroller} className="relative max-h-[min(36rem,70vh)] overflow-auto">
        {/* biome-ignore lint/a11y/useSemanticElements: rows out of view aren't there, which tables can't say. */}
        <div
          role="grid"
          aria-label={table.database?.name}
          aria-rowcount={rows.length + 1}
          style={{ width }}
          className="min-w-full"
        >
          <TableHeader
            table={table}
            view={view}
            canEdit={canEdit}
            isAllSelected={rows.length > 0 && selection.selected.size >= rows.length}
            isSomeSelected={selection.selected.size > 0}
            onSelectAll={(all) => (all ? selection.select(ids) : selection.clear())}
            scroller={scroller}
            onEdit={setDialog}
          />
          {/* biome-ignore lint/a11y/noStaticElementInteractions: the field in it has the keys. */}
          {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above. */}
          <div
            ref={body}
            onMouseDown={press}
            onMouseMove={(event) => {
              drag(event)
              previewStars(event)
            }}
            onPointerDown={takeGrip}
            onClick={openMenu}
            onContextMenu={openMenu}
            style={{ height: (rows.length + (canEdit ? 1 : 0)) * rowHeight }}
            className="relative"
          >
            <TableRows
              rows={rows}
              properties={properties}
              linked={linked}
              selected={selection.selected}
              scroller={scroller}
              first={firstColumn}
              end={endColumn}
              left={edges[firstColumn] ?? leadWidth}
            />
            <RowHandles
              body={body}
              rows={rows}
              selected={selection.selected}
              activeRow={active?.row}
              canEdit={canEdit}
              onOpen={onOpenRow}
              onToggle={toggleRow}
            />
            {canEdit && (
              <div
                style={{ top: rows.length * rowHeight, height: rowHeight, paddingLeft: leadWidth }}
                className="absolute inset-x-0 flex text-muted-foreground hover:bg-muted/60"
              >
                {properties.map(({ id }, column) => (
                  <div
                    key={id}
                    data-cell-shell={`${rows.length}-${column}`}
                    style={{ width: widths[column] }}
                    className="flex shrink-0 items-center gap-1.5 px-2"
                  >
                    {column === 0 && (
                      <>
                        <Plus aria-hidden className="size-4" /> New row
                      </>
                    )}
                  </div>
                ))}
              </div>
            )}
            {box && (
              <div
                aria-hidden
                style={box}
                className="pointer-events-none absolute rounded-xs bg-primary/8 ring-2 ring-primary ring-inset"
              />
            )}
            {dragged && (
              <div
                aria-hidden
                style={{ top: dragged.gap * rowHeight - 1 }}
                className="pointer-events-none absolute inset-x-0 z-1 h-0.5 bg-primary"
              />
            )}
            <input
              ref={field}
              dir="auto"
              {...(property && fieldOf(property))}
              aria-label={
                property
                  ? `${property.name}, ${row ? `row ${active.row + 1}: ${cellText(property, value, linked) || 'empty'}` : 'new row'}`
                  : 'Cells'
              }
              value={typed ?? ''}
              onChange={(event) => startTyping(event.target.value)}
              onKeyDown={followKeys}
              onFocus={() => properties.length > 0 && grid.enter()}
              onBlur={finish}
              onCopy={copy}
              onCut={(event) => {
                copy(event)
                if (typed === undefined && canEdit) clearCells()
              }}
              onPaste={paste}
              autoComplete="off"
              spellCheck={false}
              style={
                active && {
                  top: active.row * rowHeight,
                  left: leftOf(active.column),
                  width: widths[active.column],
                  height: rowHeight,
                }
              }
              className={cn(
                'absolute rounded-xs px-2 outline-none',
                typed === undefined
                  ? 'pointer-events-none opacity-0'
                  : 'bg-popover shadow-popover ring-2 ring-primary ring-inset',
                property?.type === 'number' && 'text-right tabular-nums',
              )}
            />
          </div>
          <FooterCalcRow
            properties={properties}
            rows={rows}
            canEdit={canEdit}
            onChangeCalc={changeCalc}
          />
        </div>
      </div>
      {selection.selected.size > 0 && (
        <SelectionBar
          count={selection.selected.size}
          unit={['row', 'rows']}
          onClear={selection.clear}
          commands={selection.selected.size < rows.length ? rowCommands : rowCommands.slice(1)}
        />
      )}
      {menu && menuRow && (
        <RowMenu
          anchor={menu.anchor}
          returnFocus={field}
          canEdit={canEdit}
          count={rowsWith(menuRow.id).length}
          onClose={() => setMenu(undefined)}
          onOpen={() => onOpenRow(menuRow.id)}
          onOpenPage={async () => {
            const pageId = await table.ensureRowPage(menuRow, rowTitle(table, menuRow.id))
            if (pageId) openPage(pageId)
          }}
          onInsert={(isAbove) => insertRow(rows.indexOf(menuRow) + (isAbove ? 0 : 1))}
          onMove={
            hasOrder
              ? (isUp) => {
                  const chosen = rowsWith(menuRow.id)
                  const [first, last] = [rows.indexOf(chosen[0]!), rows.indexOf(chosen.at(-1)!)]
                  if (isUp ? first > 0 : last < rows.length - 1) {
                    moveRows(chosen, isUp ? first - 1 : last + 2)
                  }
                }
              : undefined
          }
          onDuplicate={() => duplicateRows(rowsWith(menuRow.id))}
          onDelete={() => void deleteRows(rowsWith(menuRow.id))}
        />
      )}
      {panel !== undefined && property && (
        <PopoverAt
          anchor={field.current}
          label={property.name}
          returnFocus={field}
          onClose={() => setPanel(undefined)}
        >
          <CellPanel
            property={property}
            value={value}
            linked={linked}
            typed={panel}
            onChange={put}
            onOptions={(options) => void table.changeOptions(property, { options })}
            onClose={() => setPanel(undefined)}
          />
        </PopoverAt>
      )}
      {dialog && (
        <PropertyDialog
          property={dialog.property}
          properties={table.allProperties}
          linked={linked}
          onClose={() => setDialog(undefined)}
          onSave={(name, type, options) => {
            const { property: edited } = dialog
            if (!edited) return table.addProperty(name, type, options, dialog.place)
            const changed = Object.entries(options).filter(
              ([key, setting]) => !sameCell(setting, optionOf(edited, key)),
            )
            // What stayed as it was may have been changed by somebody else since.
            return table.updateProperty(edited.id, {
              ...(name !== edited.name && { name }),
              ...(type !== edited.type && { type }),
              options: Object.fromEntries(changed),
            })
          }}
        />
      )}
    </div>
  )
}
