import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  Suspense,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useHeldRow } from '#core/live/useHeldRow.ts'
import { useAnnounce } from '#core/ui/LiveRegionAnnouncer.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { PopoverAt } from '#core/ui/Popover.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useOnLeave } from '#core/ui/useOnLeave.ts'
import type { RowSelection } from '#core/views/useRowSelection.ts'
import { putOnClipboard } from '#lib/databases/clipboard.ts'
import { type Cells, cellOf, isEmptyCell, optionOf, rowPlaces } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import type { RowRecord } from '#lib/databases/sheetChange.ts'
import { localToday } from '#lib/day.ts'
import { isFormulaError } from '#lib/formula/values.ts'
import { clamp } from '#lib/number.ts'
import { canBecomeFormula } from '../cells/formula/checkFormula.ts'
import { importChange } from '../io/planImport.ts'
import { readPastedTable } from '../io/readPastedTable.ts'
import { sheetParts } from '../workbook/sheetParts.ts'
import { isFrozenColumn } from '../workbook/useFrozenColumns.ts'
import { useSheet } from '../workbook/useSheet.ts'
import { barText } from '../workbook/useSheetViewState.ts'
import { CellContextMenu, type CellMenuAt } from './CellContextMenu.tsx'
import { type Block, blockOf, type CellPlace, destinationOf } from './cellMoves.ts'
import { cellTypeOf } from './cellTypes.ts'
import { fillBlock, isComputed, repeatEdge } from './fillBlock.ts'
import { followPointer } from './followPointer.ts'
import { type GridModel, type GridView, headerHeight, openGrid } from './gridView.ts'
import { type Copied, copyBlock, planPaste } from './planPaste.ts'
import { selectionFigures } from './selectionFigures.ts'
import { stopBeside } from './stopBeside.ts'
import { useCommentedCells } from './useCommentedCells.ts'
import './grid.css'

const { plainText } = ownWriting

export const rowHeights = { comfortable: 36, compact: 28 }
/** How many pixels a key adds to a column or takes from it. */
const widthStep = 20

/** A cell by its row and column, so that it stays the same one while others add and sort rows. */
interface Place {
  rowId: string | undefined
  propertyId: string
}

interface SheetGridProps {
  selection: RowSelection
}

/** The open tab as a spreadsheet: cells, ranges, clipboard, filling, and all of it by keyboard. */
export function SheetGrid({ selection }: SheetGridProps) {
  const sheet = useSheet()
  const { data, view, canEdit, databaseId, presence, findReplace, history, tab } = sheet
  const { properties, linked } = data
  const marks = sheetParts.useMarks()
  const comments = useCommentedCells(databaseId)
  const announce = useAnnounce()

  const host = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const noteBox = useRef<HTMLOutputElement>(null)
  const grid = useRef<GridView>(undefined)
  const [places, setPlaces] = useState<{ active: Place; end: Place }>()
  /** What is being typed into the active cell. */
  const [typed, setTyped] = useState<string>()
  const [panel, setPanel] = useState<string>()
  const isWriting = typed !== undefined || panel !== undefined
  const rows = useHeldRow(view.filteredRows, isWriting ? places?.active.rowId : undefined)
  /** The panel writes a formula for a column that has none yet. */
  const [startsFormula, setStartsFormula] = useState(false)
  const [filling, setFilling] = useState<Block>()
  const [menu, setMenu] = useState<CellMenuAt>()
  const [columnMenu, setColumnMenu] = useState<{ propertyId: string; anchor: Element }>()
  const copied = useRef<Copied>(undefined)
  /** An equals sign was refused: what follows it belongs to a formula, and is no value of its own. */
  const isRefused = useRef(false)
  /** Where a run of Tabs began and where it stands. Enter goes on below its beginning. */
  const tabbed = useRef<CellPlace & { from: number }>(undefined)
  const listeners = useRef(new Set<() => void>())

  const columns = useMemo(() => {
    const shown = properties.filter((property) => optionOf(property, 'hidden') !== true)
    return [...shown.filter(isFrozenColumn), ...shown.filter((each) => !isFrozenColumn(each))]
  }, [properties])
  const indexOf = ({ rowId, propertyId }: Place): CellPlace | undefined => {
    const row = rowId === undefined ? rows.length : (rowPlaces(rows).get(rowId) ?? -1)
    const column = columns.findIndex(({ id }) => id === propertyId)
    return row < 0 || column < 0 ? undefined : { row, column }
  }
  const active = places && indexOf(places.active)
  const end = (places && indexOf(places.end)) ?? active
  const block = active && end && blockOf(active, end)
  const row = active && rows[active.row]
  const property = active && columns[active.column]
  const value = row && property && cellOf(row, property.id)
  const rowHeight = rowHeights[view.viewMode]
  const allPlaces = rowPlaces(data.rows)

  const model = useRef<GridModel>(undefined)
  model.current = {
    name: tab.tab_name,
    rows,
    numberOf: ({ id }) => allPlaces.get(id) ?? 0,
    columns,
    columnPlaces: useMemo(() => new Map(columns.map(({ id }, place) => [id, place])), [columns]),
    properties,
    linked,
    marks,
    sort: view.sort,
    block,
    active,
    isEditing: typed !== undefined,
    filling,
    selectedIds: selection.selectedIds,
    others: useMemo(presence.getCellPresenceMap, []),
    found: findReplace.matchedCells,
    foundNow: findReplace.activeMatchKey,
    commented: comments.cells,
    canEdit,
    rowHeight,
  }

  /** Puts the field over the active cell, where what is typed and composed shows. */
  const placeField = () => {
    const element = active && grid.current?.elementAt(active)
    const frame = host.current?.getBoundingClientRect()
    if (!field.current || !frame) return
    const { style } = field.current
    const box = element?.getBoundingClientRect()
    const isSeen = box && box.top >= frame.top + headerHeight - 4 && box.bottom <= frame.bottom + 4
    style.visibility = isSeen || typed === undefined ? 'visible' : 'hidden'
    if (noteBox.current) {
      noteBox.current.hidden = !isSeen
      noteBox.current.style.left = `${(box?.left ?? 0) - frame.left}px`
      noteBox.current.style.top = `${(box?.bottom ?? 0) - frame.top + 2}px`
    }
    if (!box) return
    style.left = `${box.left - frame.left}px`
    style.top = `${box.top - frame.top}px`
    style.minWidth = `${box.width}px`
    style.minHeight = `${box.height}px`
  }
  const orderColumns = (ids: readonly string[]) => {
    // Hidden columns stay behind the one that they follow.
    const order = [...ids]
    for (const [index, each] of properties.entries()) {
      if (order.includes(each.id)) continue
      const before = properties[index - 1]
      order.splice(before ? order.indexOf(before.id) + 1 : 0, 0, each.id)
    }
    data.onReorderProperties(order)
  }
  const latest = useRef({ placeField, data, orderColumns })
  latest.current = { placeField, data, orderColumns }

  // biome-ignore lint/correctness/useExhaustiveDependencies: rows of another height need a new grid.
  useEffect(() => {
    const opened = openGrid(host.current!, () => model.current!, {
      onScroll() {
        latest.current.placeField()
        for (const listener of listeners.current) listener()
      },
      onWidth(id, width) {
        const { data: now } = latest.current
        const options = now.properties.find((each) => each.id === id)?.options as Cells
        void now.onUpdateProperty(id, { options: { ...options, width } })
      },
      onOrder: (ids) => latest.current.orderColumns(ids),
    })
    grid.current = opened
    opened.update()
    return () => opened.destroy()
  }, [rowHeight])
  useLayoutEffect(() => {
    grid.current?.update()
    latest.current.placeField()
  })

  const { setSelectedCount, setSelectedFigures, setFormulaValue, handleCellSelect } = view
  // The formula bar writes into the active cell, however it became that.
  const activeRow = useRef(row)
  activeRow.current = row
  const activePlace = row && allPlaces.get(row.id)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another cell, or another name for it.
  useEffect(() => {
    if (property) handleCellSelect(activeRow.current, property)
  }, [handleCellSelect, property, row?.id, activePlace])
  // The formula bar follows what others write into the cell, and what is taken back.
  useEffect(() => {
    if (property) setFormulaValue(barText(property, value))
  }, [setFormulaValue, property, value])
  const selectedCount = block ? (block.bottom - block.top + 1) * (block.right - block.left + 1) : 0
  useEffect(() => setSelectedCount(selectedCount), [setSelectedCount, selectedCount])
  const { top = 0, left = 0, bottom = 0, right = 0 } = block ?? {}
  useEffect(() => {
    if (selectedCount < 2) return setSelectedFigures('')
    // A range that is still growing has no sums to wait for.
    const timer = setTimeout(() => {
      const some = rows.slice(top, bottom + 1)
      setSelectedFigures(selectionFigures(some, columns.slice(left, right + 1)))
    }, 80)
    return () => clearTimeout(timer)
  }, [setSelectedFigures, selectedCount, rows, columns, top, left, bottom, right])

  // A cell can go while one stands in it: by an undo, a filter or someone else. The keys go on beside it.
  const lastAt = useRef<CellPlace>(undefined)
  if (active) lastAt.current = active
  const isLost = places !== undefined && !active
  const goBack = useRef(() => {})
  goBack.current = () => {
    // Only a column goes from under somebody who writes: the row stays until they leave it.
    setTyped(undefined)
    closePanel()
    if (lastAt.current) go(lastAt.current)
  }
  useEffect(() => {
    // A row that was just begun may take a moment to stand among the others.
    const timer = isLost ? setTimeout(() => goBack.current(), 50) : undefined
    return () => clearTimeout(timer)
  }, [isLost])

  const focus = () => field.current?.focus({ preventScroll: true })
  const placeAt = ({ row: at, column }: CellPlace): Place => ({
    rowId: rows[clamp(at, 0, rows.length)]?.id,
    propertyId: columns[clamp(column, 0, columns.length - 1)]!.id,
  })
  const select = (to: Place, extend = false) => {
    setPlaces((before) => ({ active: extend && before ? before.active : to, end: to }))
  }
  const go = (to: CellPlace, extend = false) => {
    if (columns.length === 0) return
    const inside = {
      row: clamp(to.row, 0, canEdit && !extend ? rows.length : Math.max(rows.length - 1, 0)),
      column: clamp(to.column, 0, columns.length - 1),
    }
    select(placeAt(inside), extend)
    grid.current?.reveal(inside)
  }
  const selectBlock = ({ top, left, bottom, right }: Block) => {
    const first = placeAt({ row: top, column: left })
    setPlaces({ active: first, end: placeAt({ row: bottom, column: right }) })
  }

  // A tab that was just opened takes what is typed, unless someone is busy elsewhere.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, as it opens.
  useEffect(() => {
    const busy = document.activeElement?.closest(
      'input, textarea, [contenteditable], [role=dialog], [role=menu], [role=tab]:focus-visible',
    )
    if (!busy) field.current?.focus({ preventScroll: true })
    // The formula bar writes into it, also for whoever was there first.
    else if (columns.length) select(placeAt({ row: 0, column: 0 }))
  }, [])
  // The blank line under the last row moves down with each one that is written into it.
  const followEnd = useRef(() => {})
  followEnd.current = () => {
    if (active?.row !== rows.length || document.activeElement !== field.current) return
    select(places!.active)
    grid.current?.reveal(active)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only more or fewer rows move it.
  useEffect(() => followEnd.current(), [rows.length])

  // After a button of the toolbar, what is typed is meant for the cells again.
  useEffect(() => {
    // Whoever came to a filter by keyboard chooses there by the first letter.
    let isByMouse = false
    const notePress = () => {
      isByMouse = true
    }
    const takeKeys = (event: globalThis.KeyboardEvent) => {
      isByMouse &&= event.key !== 'Tab'
      const { key, ctrlKey, metaKey, altKey, defaultPrevented } = event
      if (defaultPrevented || ctrlKey || metaKey || altKey || !/^[^ ]$/u.test(key)) return
      const at = document.activeElement
      const isFree =
        at === document.body ||
        at?.matches('[data-tour=toolbar] button') ||
        (isByMouse && at?.matches('[aria-label=Filters] button'))
      // A closed list may still be in the page.
      const popups = document.querySelectorAll('[role=dialog], [role=menu], [role=listbox]')
      if (!isFree || [...popups].some((popup) => popup.checkVisibility())) return
      field.current?.focus({ preventScroll: true })
    }
    window.addEventListener('pointerdown', notePress, true)
    window.addEventListener('keydown', takeKeys)
    return () => {
      window.removeEventListener('pointerdown', notePress, true)
      window.removeEventListener('keydown', takeKeys)
    }
  }, [])

  const moveColumn = (propertyId: string, by: -1 | 1) => {
    const from = columns.findIndex(({ id }) => id === propertyId)
    const [column, beside] = [columns[from], columns[from + by]]
    // Frozen columns stay together at the left.
    if (!canEdit || !column || !beside || isFrozenColumn(column) !== isFrozenColumn(beside)) return
    const order = columns.map(({ id }) => id)
    order.splice(from + by, 0, ...order.splice(from, 1))
    orderColumns(order)
    setTimeout(() => grid.current?.revealColumn(propertyId))
    announce?.(`${column.name}: column ${from + by + 1} of ${columns.length}`)
  }
  const widenColumn = (propertyId: string, by: -1 | 1) => {
    const width = canEdit && grid.current?.widen(propertyId, by * widthStep)
    if (width) announce?.(`${width} pixels wide`)
  }

  sheet.grid.current = {
    focus,
    place: () => active,
    layout: () => grid.current?.layout() ?? { columns: [], scrollLeft: 0 },
    subscribe(listener) {
      listeners.current.add(listener)
      return () => void listeners.current.delete(listener)
    },
    goTo(rowId, propertyId) {
      const at = indexOf({ rowId, propertyId })
      if (at) go(at)
    },
    edit: () => edit(),
    reveal(rowId, propertyId) {
      const at = indexOf({ rowId, propertyId })
      if (at) grid.current?.reveal(at)
    },
    revealColumn: (propertyId) => grid.current?.revealColumn(propertyId),
    moveColumn,
    widenColumn,
  }

  /** Writes the active cell and answers with its row: the blank line becomes one. */
  const put = (next: unknown): string | undefined => {
    if (!property || !canEdit || isComputed(property)) return row?.id
    if (!row) {
      const rowId = data.onAddRow({ [property.id]: next })
      setPlaces(
        (before) =>
          before && { active: { ...before.active, rowId }, end: { ...before.active, rowId } },
      )
      return rowId
    }
    if (JSON.stringify(next ?? null) !== JSON.stringify(value ?? null)) {
      void data.onUpdateCellValue(row.id, property.id, next)
      showSaved(active && grid.current?.elementAt(active))
    }
    return row.id
  }
  /** Stores what was typed, and answers with the row where it stands. */
  const finish = (): string | undefined => {
    if (typed === undefined || !property) return row?.id
    setTyped(undefined)
    if (typed === plainText(property, value)) return row?.id
    const next = ownWriting.read(property, typed.trim())
    if (next !== undefined) return put(next)
    toast.warning(`“${typed}” doesn’t fit the column ${property.name}`, {
      description: 'The cell keeps what stood there before.',
    })
    return row?.id
  }
  useOnLeave(finish)

  const edit = (text?: string) => {
    if (!canEdit || !property) return
    const starts = text === '=' && canBecomeFormula(property, data.rows)
    const type = cellTypeOf(starts ? { type: 'formula' } : property)
    if (isComputed(property) && (!type.Panel || (text !== undefined && text !== '='))) {
      toast.info(`${property.name} is worked out from other cells`, {
        id: 'gridmere-computed',
        description: type.Panel && 'Press F2 to change its formula.',
      })
      return
    }
    if (text !== undefined && type.accepts?.(text) === false) {
      if (text !== '=') return
      isRefused.current = true
      toast.info(`${property.name} holds values already`, {
        id: 'gridmere-computed',
        description: 'A formula fills a whole column: begin it with = in an empty one.',
      })
      return
    }
    setStartsFormula(starts)
    if (type.Panel) setPanel(text ?? '')
    else setTyped(text ?? plainText(property, value))
    if (text === undefined && !type.Panel) setTimeout(() => field.current?.select())
  }
  const move = (down: number, right: number) => {
    if (active) go({ row: active.row + down, column: active.column + right })
  }
  const closePanel = () => {
    setPanel(undefined)
    setStartsFormula(false)
  }
  const leave = (down: number, right: number) => {
    const rowId = finish()
    const beside = active && columns[active.column + right]
    // A row that was just begun isn't among the others yet.
    if (!row && rowId && !down && beside) select({ rowId, propertyId: beside.id })
    else move(down, right)
  }

  /** How far Enter goes to the side after a run of Tabs in this row. */
  const backToFirst = () => {
    const run = tabbed.current
    const isOn = active && run?.row === active.row && run.column === active.column
    return isOn ? run.from - run.column : 0
  }
  const followTab = (by: number) => {
    if (!active) return
    const { row: at, column } = active
    tabbed.current = { row: at, column: column + by, from: column + backToFirst() }
  }
  /** Writes what was typed into every cell of the selection. */
  const fillTyped = () => {
    if (selectedCount < 2 || !block || typed === undefined) return finish()
    setTyped(undefined)
    const cells = new Map<string, Cells>()
    for (const each of columns.slice(block.left, block.right + 1)) {
      const next = isComputed(each) ? undefined : ownWriting.read(each, typed.trim())
      if (next === undefined) continue
      for (const { id } of rows.slice(block.top, block.bottom + 1)) {
        cells.set(id, { ...cells.get(id), [each.id]: next })
      }
    }
    void data.writeCells(cells, 'Fill cells')
  }

  const clearCells = () => {
    if (!block) return
    const cleared = columns.slice(block.left, block.right + 1).filter((each) => !isComputed(each))
    const cells = new Map<string, Cells>()
    for (const each of rows.slice(block.top, block.bottom + 1)) {
      const filled = cleared.filter(({ id }) => !isEmptyCell(cellOf(each, id)))
      if (filled.length) cells.set(each.id, Object.fromEntries(filled.map(({ id }) => [id, null])))
    }
    void data.writeCells(cells, 'Clear cells')
  }

  const repeat = (way: 'down' | 'right') => {
    if (block && canEdit) void data.writeCells(repeatEdge(block, way, rows, columns), 'Fill cells')
  }

  const copiedText = () => {
    if (!block) return undefined
    const some = rows.slice(block.top, block.bottom + 1)
    copied.current = copyBlock(some, columns.slice(block.left, block.right + 1), linked)
    return copied.current.text
  }
  const copy = (event: ClipboardEvent) => {
    const text = typed === undefined ? copiedText() : undefined
    if (text === undefined) return
    event.preventDefault()
    putOnClipboard(event.clipboardData, text)
    if (event.type === 'cut' && canEdit) clearCells()
  }
  const pasteText = (text: string) => {
    if (!block || !canEdit || !text) return
    const isOwn = copied.current?.text === text.replaceAll('\r\n', '\n')
    const table = isOwn ? undefined : readPastedTable(text, properties, data.rows)
    if (table) {
      const change = importChange(table, data, false)
      void data.commit(change, 'cells', `Paste ${counted(table.cells.length, 'row')}`)
      const first = { rowId: change.added?.[0]?.id, propertyId: change.columns![0]!.id }
      setPlaces({ active: first, end: first })
      return
    }
    const plan = planPaste(text, copied.current, rows, columns, block, properties)
    const insertion = plan.added.length
      ? data.insertion(data.rows.length, plan.added)
      : { added: [] }
    const change = {
      ...insertion,
      cells: plan.cells,
      ...(plan.columns.length && { columns: plan.columns }),
      ...(Object.keys(plan.properties).length && { properties: plan.properties }),
    }
    const count = plan.block.bottom - plan.block.top + 1
    const size = count * (plan.block.right - plan.block.left + 1)
    void data.commit(
      change,
      'cells',
      `Paste ${size === 1 ? '1 cell' : `${writeFigure(size)} cells`}`,
    )
    const last = insertion.added.at(-1)
    const to = placeAt({ row: plan.block.bottom, column: plan.block.right })
    to.propertyId = plan.columns.at(-1)?.id ?? to.propertyId
    const from = placeAt({ row: plan.block.top, column: plan.block.left })
    const first = from.rowId ?? insertion.added[0]?.id
    setPlaces({ active: { ...from, rowId: first }, end: last ? { ...to, rowId: last.id } : to })
    if (plan.unread) {
      toast.warning(
        plan.unread === 1
          ? '1 cell could not be read'
          : `${writeFigure(plan.unread)} cells could not be read`,
        {
          description: 'The texts don’t fit their columns. What stood there before is unchanged.',
        },
      )
    }
  }
  const paste = (event: ClipboardEvent) => {
    if (typed !== undefined) return
    event.preventDefault()
    pasteText(event.clipboardData.getData('text/plain'))
  }

  const selectedRows = (rowId?: string): string[] => {
    const { selectedIds } = selection
    if (rowId === undefined || selectedIds.has(rowId))
      return rows.filter(({ id }) => selectedIds.has(id)).map(({ id }) => id)
    return [rowId]
  }
  const rowsInBlock = () =>
    block ? rows.slice(block.top, block.bottom + 1).map(({ id }) => id) : []
  const deleteRows = (ids: readonly string[]) => {
    if (!ids.length || !canEdit) return
    const next = rows[Math.min(active?.row ?? 0, rows.length - 1)]
    void data.deleteRows(ids)
    selection.clearSelection()
    const gone = new Set(ids)
    const stays = next && !gone.has(next.id) ? next : rows.find(({ id }) => !gone.has(id))
    if (stays && places) select({ ...places.active, rowId: stays.id })
  }
  const insertRow = (side: 'above' | 'below', rowId = row?.id) => {
    if (!canEdit) return
    const [added] = rowId ? data.insertRows(rowId, side) : [data.onAddRow()]
    if (places && added)
      setPlaces({
        active: { ...places.active, rowId: added },
        end: { ...places.active, rowId: added },
      })
  }
  const moveRows = (by: number) => {
    if (!row || !canEdit || view.sort) return
    const ids = new Set(rowsInBlock())
    const target = by < 0 ? block!.top - 1 : block!.bottom + 2
    if (target >= 0 && target <= rows.length) data.moveRows(ids, rows[target]?.id ?? null)
  }

  const followCommand = (event: KeyboardEvent): boolean => {
    const key = event.key.toLowerCase()
    switch (key) {
      case 'a':
        if (rows.length)
          selectBlock({ top: 0, left: 0, bottom: rows.length - 1, right: columns.length - 1 })
        return true
      case 'z':
        void (event.shiftKey ? history.redo() : history.undo())
        return true
      case 'y':
        void history.redo()
        return true
      case 'd':
        repeat('down')
        return true
      case 'r':
        repeat('right')
        return true
      case ';':
        if (property && canEdit && !isComputed(property)) {
          const today = ownWriting.read(property, localToday())
          if (today !== undefined) put(today)
        }
        return true
      case ' ':
        if (block && rows.length) selectBlock({ ...block, top: 0, bottom: rows.length - 1 })
        return true
      case 'enter':
        if (row) sheet.openRowDetail(row.id)
        return true
      case '+':
      case '=':
        if (event.altKey || event.shiftKey) insertRow('above')
        return event.altKey || event.shiftKey
      case '-':
        if (event.altKey) deleteRows(rowsInBlock())
        return event.altKey
    }
    return false
  }

  const followKeys = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing || !active) return
    const { key, shiftKey } = event
    const withCommand = event.ctrlKey || event.metaKey
    if (key.length > 1 && key !== 'Shift') isRefused.current = false
    const handled = () => {
      event.preventDefault()
      event.stopPropagation()
    }
    if (typed !== undefined) {
      event.stopPropagation()
      const { selectionStart, selectionEnd, value: text } = event.currentTarget
      const isAtEdge = selectionStart === selectionEnd
      if (key === 'Enter' && event.altKey) {
        handled()
        setTyped(`${text.slice(0, selectionStart)}\n${text.slice(selectionEnd)}`)
      } else if (key === 'Enter' && withCommand) {
        handled()
        fillTyped()
      } else if (key === 'Enter') {
        handled()
        leave(shiftKey ? -1 : 1, shiftKey ? 0 : backToFirst())
      } else if (key === 'Tab') {
        handled()
        followTab(shiftKey ? -1 : 1)
        leave(0, shiftKey ? -1 : 1)
      } else if (key === 'Escape') {
        handled()
        setTyped(undefined)
      } else if ((key === 'ArrowUp' || key === 'ArrowDown') && !text.includes('\n') && !shiftKey) {
        handled()
        leave(key === 'ArrowUp' ? -1 : 1, 0)
      } else if (key === 'ArrowLeft' && isAtEdge && selectionStart === 0 && !shiftKey) {
        handled()
        leave(0, -1)
      } else if (key === 'ArrowRight' && isAtEdge && selectionStart === text.length && !shiftKey) {
        handled()
        leave(0, 1)
      }
      return
    }
    if (event.altKey && !withCommand) {
      if (key === 'ArrowUp' || key === 'ArrowDown') {
        handled()
        if (shiftKey && property) {
          const anchor = host.current?.querySelector(`[data-menu="${property.id}"]`)
          if (anchor) setColumnMenu({ propertyId: property.id, anchor })
        } else moveRows(key === 'ArrowUp' ? -1 : 1)
      } else if (property && (key === 'ArrowLeft' || key === 'ArrowRight')) {
        handled()
        const change = shiftKey ? widenColumn : moveColumn
        change(property.id, key === 'ArrowLeft' ? -1 : 1)
      }
      return
    }
    // Tab goes from cell to cell: this key leads out of the table, however large it is.
    if (key === 'F6' && !withCommand) {
      handled()
      stopBeside(event.currentTarget, host.current!, shiftKey ? -1 : 1)?.focus()
      return
    }
    if (withCommand && followCommand(event)) return handled()
    const to = destinationOf(event, shiftKey && end ? end : active, {
      rows: canEdit && !shiftKey && !withCommand ? rows.length + 1 : rows.length,
      columns: columns.length,
      page: Math.max(
        Math.floor(((host.current?.clientHeight ?? 400) - headerHeight) / rowHeight) - 1,
        1,
      ),
      isFilled: (at) => {
        const held = rows[at.row]
        return held !== undefined && !isEmptyCell(cellOf(held, columns[at.column]!.id))
      },
    })
    if (to) {
      handled()
      return go(to, shiftKey)
    }
    if (withCommand) return
    if (key === 'Tab') {
      const isLast = shiftKey
        ? active.row === 0 && active.column === 0
        : active.row >= rows.length && active.column === columns.length - 1
      // At the table's end the key goes on to the next control.
      if (isLast) return
      handled()
      followTab(shiftKey ? -1 : 1)
      const next = active.column + (shiftKey ? -1 : 1)
      if (next < 0) return go({ row: active.row - 1, column: columns.length - 1 })
      return next < columns.length
        ? move(0, shiftKey ? -1 : 1)
        : go({ row: active.row + 1, column: 0 })
    }
    // Deleting empties a whole range.
    const isForRange = selectedCount > 1 && (key === 'Delete' || key === 'Backspace')
    if (property && canEdit && !shiftKey && !isForRange && !isComputed(property)) {
      const drawing = { value, property, row: row!, linked }
      const next = cellTypeOf(property).byKey?.(key, drawing)
      if (next !== undefined) {
        handled()
        put(next)
        return
      }
    }
    if (key === ' ' && shiftKey && row) {
      handled()
      selection.toggleSelection(row.id)
    } else if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) {
      handled()
      openMenuAt(active, false)
    } else if (
      key === 'Enter' ||
      key === 'F2' ||
      (key === ' ' && property && cellTypeOf(property).Panel)
    ) {
      handled()
      edit()
    } else if (key === 'Delete' || key === 'Backspace') {
      handled()
      if (canEdit) clearCells()
    } else if (key === 'Escape') {
      handled()
      if (selection.selectedCount) selection.clearSelection()
      else select(places!.active)
    }
  }

  const openMenuAt = (at: CellPlace, isNumber: boolean, point?: { x: number; y: number }) => {
    const held = rows[at.row]
    const element = grid.current?.elementAt(at)
    const box = element?.getBoundingClientRect()
    const { x, y } = point ?? { x: box?.left ?? 0, y: box?.bottom ?? 0 }
    if (held)
      setMenu({ x, y, rowId: held.id, colId: isNumber ? undefined : columns[at.column]?.id })
  }

  const press = (event: MouseEvent) => {
    const target = event.target as Element
    // Headers and the free space beside the cells take no keys of their own. An editor that the press has
    // just opened does.
    const isOutsideMenu = host.current?.contains(target) && !target.closest('[data-menu]')
    if (isOutsideMenu && panel === undefined) focus()
    const menuOf = target.closest<HTMLElement>('[data-menu]')?.dataset.menu
    if (menuOf) return setColumnMenu({ propertyId: menuOf, anchor: target.closest('[data-menu]')! })
    if (target.closest('[data-all]')) {
      const isAll = selection.selectedCount === rows.length
      if (isAll) selection.clearSelection()
      else selection.selectAll(rows.map(({ id }) => id))
      return
    }
    if (target.closest('[data-add]')) {
      void data.onAddProperty(`Column ${properties.length + 1}`, 'text')
      return
    }
    const header = target.closest('.ag-header-cell')?.getAttribute('col-id')
    const column = columns.findIndex(({ id }) => id === header)
    if (column >= 0 && rows.length && !target.closest('.ag-header-cell-resize')) {
      selectBlock({
        top: 0,
        bottom: rows.length - 1,
        left: event.shiftKey && active ? active.column : column,
        right: column,
      })
      focus()
    }
  }

  const follow = (onPlace: (at: CellPlace) => void, onDrop?: () => void) => {
    if (host.current && grid.current) followPointer(host.current, grid.current, onPlace, onDrop)
  }
  const dragCorner = (source: Block) => {
    let target = source
    follow(
      ({ row: at, column }) => {
        const last = Math.min(at, rows.length - 1)
        const down = Math.max(source.top - last, last - source.bottom, 0)
        const across = Math.max(source.left - column, column - source.right, 0)
        target =
          down >= across
            ? { ...source, top: Math.min(source.top, last), bottom: Math.max(source.bottom, last) }
            : {
                ...source,
                left: Math.min(source.left, column),
                right: Math.max(source.right, column),
              }
        setFilling(target)
      },
      () => {
        setFilling(undefined)
        if (target === source) return
        void data.writeCells(fillBlock(source, target, rows, columns), 'Fill cells')
        selectBlock(target)
      },
    )
  }
  /** A press on a row's number selects the row; dragged, it takes it elsewhere. */
  const dragRows = (rowId: string, shiftKey: boolean) => {
    const from = rowPlaces(rows).get(rowId) ?? 0
    const canMove = canEdit && !view.sort
    let to = from
    follow(
      ({ row: at }) => {
        to = Math.min(at, rows.length - 1)
        if (canMove) setFilling({ top: to, bottom: to, left: 0, right: columns.length - 1 })
      },
      () => {
        setFilling(undefined)
        if (to === from) {
          const ids = rows.map(({ id }) => id)
          selection.handleSelect(rowId, ids, { shiftKey })
        } else if (canMove) {
          const before = rows[to > from ? to + 1 : to]?.id ?? null
          data.moveRows(new Set(selectedRows(rowId)), before)
        }
      },
    )
  }

  /** Fills down as far as the column beside the selection goes. */
  const fillToEnd = (source: Block) => {
    const isFilled = (at: number, column: number) => {
      const held = rows[at]
      const beside = columns[column]
      return held && beside && !isEmptyCell(cellOf(held, beside.id))
    }
    const beside = [source.left - 1, source.right + 1].find((each) =>
      isFilled(source.bottom + 1, each),
    )
    if (beside === undefined) return
    let last = source.bottom + 1
    while (isFilled(last + 1, beside)) last += 1
    const target = { ...source, bottom: last }
    void data.writeCells(fillBlock(source, target, rows, columns), 'Fill cells')
    selectBlock(target)
  }

  const isOnCorner = ({ clientX, clientY }: MouseEvent, at: CellPlace) => {
    const box = grid.current?.elementAt(at)?.getBoundingClientRect()
    const isLast = at.row === block?.bottom && at.column === block.right
    return canEdit && isLast && box && clientX > box.right - 9 && clientY > box.bottom - 9
  }
  const pressCell = (event: MouseEvent) => {
    const at = grid.current?.placeOf(event.target)
    if (!at || event.button !== 0) return
    event.preventDefault()
    finish()
    focus()
    isRefused.current = false
    const held = rows[at.row]
    if (at.isNumber) {
      if (held) dragRows(held.id, event.shiftKey)
      else if (canEdit) insertRow('below', undefined)
      return
    }
    if (block && isOnCorner(event, at)) return dragCorner(block)
    const wasActive = active?.row === at.row && active.column === at.column && !event.shiftKey
    select(placeAt(at), event.shiftKey)
    const pressed = columns[at.column]
    if (pressed && held && canEdit && !event.shiftKey) {
      const { byPress, Panel: Choice } = cellTypeOf(pressed)
      const drawing = { value: cellOf(held, pressed.id), property: pressed, row: held, linked }
      const next = byPress?.(event.nativeEvent, drawing)
      if (next !== undefined) return void data.onUpdateCellValue(held.id, pressed.id, next)
      if (wasActive && Choice) return edit()
    }
    follow((to) => {
      const last = placeAt({ ...to, row: Math.min(to.row, rows.length - 1) })
      setPlaces((before) => before && { ...before, end: last })
    })
  }

  const Panel = property && cellTypeOf(startsFormula ? { type: 'formula' } : property).Panel
  const note =
    row &&
    property &&
    typed === undefined &&
    panel === undefined &&
    !sheet.panels.isOpen('comments')
      ? isFormulaError(value)
        ? value.message
        : marks.map((markOf) => markOf(row, property)?.error).find(Boolean)
      : undefined
  const anchor = active && panel !== undefined ? (grid.current?.elementAt(active) ?? null) : null
  const cellName =
    active && property
      ? `${property.name}, row ${(row ? (allPlaces.get(row.id) ?? 0) : data.rows.length) + 1}: ${
          row ? plainText(property, value) || 'empty' : 'new row'
        }`
      : 'Cells'

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the cells inside are drawn by the grid, and the field has the keyboard.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    <div
      className="gridmere-grid relative min-h-0 flex-1"
      data-density={view.viewMode}
      onClick={press}
      onMouseDown={pressCell}
      onDoubleClick={(event) => {
        const at = grid.current?.placeOf(event.target)
        if (!at || at.isNumber || typed !== undefined) return
        if (block && isOnCorner(event, at)) fillToEnd(block)
        else edit()
      }}
      onContextMenu={(event) => {
        const at = grid.current?.placeOf(event.target)
        if (!at || !rows[at.row]) return
        event.preventDefault()
        finish()
        const isInside =
          block &&
          at.row >= block.top &&
          at.row <= block.bottom &&
          at.column >= block.left &&
          at.column <= block.right
        if (!at.isNumber && !isInside) select(placeAt(at))
        openMenuAt(at, at.isNumber, { x: event.clientX, y: event.clientY })
      }}
    >
      <div ref={host} className="absolute inset-0" />
      <textarea
        ref={field}
        rows={1}
        spellCheck={false}
        dir="auto"
        aria-label={cellName}
        aria-description="Press F6 to leave the table."
        data-editing={typed !== undefined || undefined}
        value={typed ?? ''}
        onFocus={() => {
          if (!places && columns.length) select(placeAt({ row: 0, column: 0 }))
        }}
        onChange={({ target }) => {
          if (typed === undefined) {
            if (target.value && !isRefused.current) edit(target.value)
            return
          }
          if (property && cellTypeOf(property).accepts?.(target.value) !== false) {
            setTyped(target.value)
          }
        }}
        onBlur={finish}
        onKeyDown={followKeys}
        onCopy={copy}
        onCut={copy}
        onPaste={paste}
        className="gridmere-field"
      />
      {note && (
        <output ref={noteBox} className="gridmere-note">
          {note}
        </output>
      )}
      {Panel && property && panel !== undefined && (
        <PopoverAt anchor={anchor} label={property.name} onClose={closePanel} returnFocus={field}>
          <Panel
            value={value}
            property={property}
            row={row ?? ({ id: '', data: {} } as RowRecord)}
            linked={linked}
            typed={panel}
            onChange={put}
            onClose={closePanel}
            onMove={(down, right) => {
              closePanel()
              move(down, right)
            }}
          />
        </PopoverAt>
      )}
      {menu && (
        <CellContextMenu
          {...menu}
          selectedRowCount={selection.selectedCount}
          isRowSelected={selection.isSelected(menu.rowId)}
          canEdit={canEdit}
          returnFocus={field}
          onClose={() => setMenu(undefined)}
          onOpenRowDetail={
            sheetParts.dialogs.has('rowDetail') ? () => sheet.openRowDetail(menu.rowId) : undefined
          }
          onCopyCell={() => void writeClipboard(copiedText())}
          onCutCell={() => {
            void writeClipboard(copiedText())
            clearCells()
          }}
          onPasteCell={() => void readClipboard().then((text) => text && pasteText(text))}
          onClearCell={clearCells}
          onCopyRow={() => {
            const held = rows.filter(({ id }) => id === menu.rowId)
            copied.current = copyBlock(held, columns, linked)
            void writeClipboard(copied.current.text)
          }}
          onInsertRow={(side) => insertRow(side, menu.rowId)}
          onDuplicate={() => {
            data.duplicateRows(selectedRows(menu.rowId))
            selection.clearSelection()
          }}
          onDelete={() => deleteRows(selectedRows(menu.rowId))}
        />
      )}
      {columnMenu && sheetParts.ColumnMenu && (
        // While it loads, the grid has to stay: the menu opens beside one of its headers.
        <Suspense fallback={null}>
          <sheetParts.ColumnMenu {...columnMenu} onClose={() => setColumnMenu(undefined)} />
        </Suspense>
      )}
    </div>
  )
}

/** Tints a cell for a moment after its value was written. */
const showSaved = (cell: HTMLElement | null | undefined) =>
  cell?.animate([{ backgroundColor: 'var(--color-selected)' }, {}], { duration: 400 })

async function writeClipboard(text: string | undefined): Promise<void> {
  await navigator.clipboard
    .writeText(text ?? '')
    .catch(() =>
      toast.error('The clipboard can’t be reached', { description: 'Press Ctrl+C instead.' }),
    )
}

const readClipboard = () =>
  navigator.clipboard.readText().catch(() => {
    toast.error('The clipboard can’t be read from here', { description: 'Press Ctrl+V instead.' })
    return ''
  })
