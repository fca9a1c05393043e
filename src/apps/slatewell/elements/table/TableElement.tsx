/*
 * Draws a table element as a CSS grid and, while it is edited, lets somebody choose a block of
 * cells, write in one, pull the edges between lines and use a toolbar. The stored content is
 * normalized at each render and is the base of each change; weights from a running pull are only
 * laid over it for the eye. Typed text, pulled edges and tools each build a whole new table and
 * hand it to one write function. Which block is chosen and which cell is written in is local
 * state, dropped as soon as editing ends.
 */
import {
  BetweenHorizontalStart,
  BetweenVerticalStart,
  Columns3,
  Rows3,
  TableCellsMerge,
  TableCellsSplit,
  UnfoldHorizontal,
} from 'lucide-react'
import { type CSSProperties, useEffect, useState } from 'react'
import { followMark } from '#core/stage/SelectionMarks.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { cssColor } from '../colors.ts'
import { textStyle } from '../ElementText.tsx'
import { changeContent, useElementWork } from '../elementActions.ts'
import type { DrawnProps } from '../elementKind.ts'
import { lookOf } from '../look.ts'
import {
  addLine,
  type Block,
  evenOut,
  inOrder,
  mergeCells,
  moveEdge,
  normalizeTableContent,
  removeLines,
  splitCell,
  type TableContent,
} from './tableContent.ts'

/**
 * The sum of the first weights, which is where an edge stands: for 0.2, 0.3, 0.5 and a count of 2
 * it is 0.5, drawn at 50%.
 */
const before = (weights: readonly number[], count: number) =>
  weights.slice(0, count).reduce((sum, weight) => sum + weight, 0)

/** A grid of texts, whose columns and rows have shares of the element's box. */
export function TableElement({ element }: DrawnProps) {
  const { actions, isEdited: isActive } = useElementWork(element.id)
  // Kept as it was dragged, so the far corner may lie above or left of the first one. `block`
  // below is the sorted form.
  const [chosen, setChosen] = useState<Block>()
  // The place of the cell as "row column". It is compared with the key of each cell and with the
  // list for Tab, so all three have to be built alike.
  const [written, setWritten] = useState<string>()
  // Holds only the weights of the axis that is being pulled, and is undefined otherwise.
  const [preview, setPreview] = useState<Partial<TableContent>>()
  const stored = normalizeTableContent(element.content)
  const table = { ...stored, ...preview }
  const { cells, colWeights, rowWeights } = table
  // Cells are aligned left unless the element's own style says otherwise, since that is spread
  // last.
  const look = lookOf({ ...element, style: { textAlign: 'left', ...element.style } })
  // A stroke of 2 becomes a border of 1 pixel; other widths are taken as they are.
  const border = `${look.strokeWidth === 2 ? 1 : look.strokeWidth}px ${look.strokeDash} ${cssColor(element.style.stroke, 'var(--border)')}`
  // Needs `actions`. A cell opens for writing only when they are there, and edges and tools are
  // shown only in an edited table.
  const write = (next: TableContent) => changeContent(actions!, element, { ...next })
  // Without this, a block or an open field from the last time would be there again when the table
  // is next edited.
  useEffect(() => {
    if (isActive) return
    setChosen(undefined)
    setWritten(undefined)
  }, [isActive])
  const block = chosen && inOrder(chosen)
  const isIn = (r: number, c: number) =>
    block !== undefined &&
    r >= block.fromRow &&
    r <= block.toRow &&
    c >= block.fromCol &&
    c <= block.toCol

  // `at` is the line before the edge, so the edge lies between `at` and `at + 1`.
  const pullEdge = (axis: 'col' | 'row', at: number) => (press: React.PointerEvent) => {
    // The grip's parent is the wrapper of the whole table. Its size turns pixels into shares: 30
    // pixels in a width of 300 are 0.1.
    const box = press.currentTarget.parentElement!.getBoundingClientRect()
    const key = axis === 'col' ? 'colWeights' : 'rowWeights'
    // Stays undefined until the pointer moves, so a mere press on an edge writes nothing.
    let weights: number[] | undefined
    followMark(
      press,
      (event) => {
        const by =
          axis === 'col'
            ? (event.clientX - press.clientX) / box.width
            : (event.clientY - press.clientY) / box.height
        // Counts from the stored weights and the whole way since the press, not from the last
        // preview. Otherwise the way would be added again with each event.
        weights = moveEdge(stored[key], at, by)
        setPreview({ [key]: weights })
      },
      () => {
        // The content is written once here, with the last weights, and not during the pull. The
        // callback after this one drops the preview without writing.
        if (weights) write({ ...stored, [key]: weights })
        setPreview(undefined)
      },
      () => setPreview(undefined),
    )
  }
  // With a plain `fr` a track grows to fit a long word. The minimum of 0 holds the tracks to their
  // weights, and the grips, which are placed by the same weights, on their edges.
  const grid: CSSProperties = {
    gridTemplateColumns: colWeights.map((weight) => `minmax(0, ${weight}fr)`).join(' '),
    gridTemplateRows: rowWeights.map((weight) => `minmax(0, ${weight}fr)`).join(' '),
  }
  return (
    <div className="relative size-full">
      <div
        data-text-box
        className="grid size-full overflow-hidden"
        style={{
          ...grid,
          ...textStyle(look),
          color: element.style.fontColor
            ? look.fontColor
            : look.fill === 'transparent'
              ? 'var(--foreground)'
              : look.fontColor,
          background: cssColor(element.style.fill, 'var(--card)'),
          border,
          borderRadius: look.borderRadius,
        }}
      >
        {cells.map((row, r) =>
          row.map(({ text, rowSpan = 1, colSpan = 1, hidden }, c) => {
            // The span of a merged cell fills this place. The indexes still count it, and each
            // drawn cell names its row and column, so the others stay where they are.
            if (hidden) return null
            const key = `${r} ${c}`
            // A cell that reaches the end leaves that side to the frame of the table. Its span
            // counts: in three rows, a cell in row 1 with a span of 2 reaches 3 and is last.
            const isLast = { row: r + rowSpan >= cells.length, col: c + colSpan >= row.length }
            return (
              // biome-ignore lint/a11y/noStaticElementInteractions: cells are reached as the table is opened, and from there by Tab
              <div
                key={key}
                data-stage-own={isActive || undefined}
                className="relative min-w-0 overflow-hidden px-2 py-1"
                style={{
                  gridColumn: `${c + 1} / span ${colSpan}`,
                  gridRow: `${r + 1} / span ${rowSpan}`,
                  borderRight: isLast.col ? undefined : border,
                  borderBottom: isLast.row ? undefined : border,
                  background: isIn(r, c) ? 'var(--color-primary-tint)' : undefined,
                }}
                onPointerDown={(event) => {
                  // A press inside the open field belongs to its text, for instance to place the
                  // caret, and must not choose cells.
                  if (!isActive || written === key) return
                  setWritten(undefined)
                  // With Shift the first corner stays and only the far one moves; otherwise the
                  // block starts anew with this cell.
                  setChosen((held) =>
                    event.shiftKey && held
                      ? { ...held, toRow: r, toCol: c }
                      : { fromRow: r, toRow: r, fromCol: c, toCol: c },
                  )
                }}
                onPointerEnter={(event) => {
                  // Entering with just the main button held is a drag over cells. While a cell is
                  // written in, the same movement selects text and leaves the block alone.
                  if (isActive && event.buttons === 1 && !written) {
                    setChosen((held) => held && { ...held, toRow: r, toCol: c })
                  }
                }}
                onDoubleClick={() => actions && setWritten(key)}
              >
                {written === key ? (
                  <CellText
                    text={text}
                    onChange={(typed) =>
                      write({
                        ...stored,
                        cells: stored.cells.map((line, lr) =>
                          line.map((cell, lc) =>
                            lr === r && lc === c ? { ...cell, text: typed } : cell,
                          ),
                        ),
                      })
                    }
                    onEnd={() => setWritten((held) => (held === key ? undefined : held))}
                    onTab={(by) => {
                      // The cells that are shown, in reading order, so Tab steps over the places
                      // under a merged cell.
                      const all = cells.flatMap((line, lr) =>
                        line.flatMap((cell, lc) => (cell.hidden ? [] : `${lr} ${lc}`)),
                      )
                      // Before the first cell and after the last one the index finds nothing, and
                      // the undefined that results closes the writing.
                      setWritten(all[all.indexOf(key) + by])
                    }}
                  />
                ) : (
                  <span className="whitespace-pre-wrap [overflow-wrap:anywhere]" dir="auto">
                    {text}
                  </span>
                )}
              </div>
            )
          }),
        )}
      </div>
      {isActive && (
        <>
          {colWeights.slice(1).map((_, i) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: an edge is its place
              key={i}
              data-stage-own
              className="absolute inset-y-0 w-2 -translate-x-1/2 cursor-col-resize hover:bg-primary/30"
              style={{ left: `${before(colWeights, i + 1) * 100}%` }}
              onPointerDown={pullEdge('col', i)}
            />
          ))}
          {rowWeights.slice(1).map((_, i) => (
            <span
              // biome-ignore lint/suspicious/noArrayIndexKey: an edge is its place
              key={i}
              data-stage-own
              className="absolute inset-x-0 h-2 -translate-y-1/2 cursor-row-resize hover:bg-primary/30"
              style={{ top: `${before(rowWeights, i + 1) * 100}%` }}
              onPointerDown={pullEdge('row', i)}
            />
          ))}
          {block && (
            <TableTools
              table={stored}
              block={block}
              onChange={(next) => {
                // A tool can add or remove lines, after which the old indexes may point to other
                // cells or to none, so the choice is dropped with the change.
                write(next)
                setChosen(undefined)
              }}
            />
          )}
        </>
      )}
    </div>
  )
}

interface CellTextProps {
  text: string
  onChange: (text: string) => void
  /**
   * Called when the field loses focus. The table then closes the cell only if it is still the one
   * being written in, so a Tab that has already opened the next cell is not undone.
   */
  onEnd: () => void
  /**
   * Gets 1 for the next cell and -1 for the one before.
   */
  onTab: (by: number) => void
}

function CellText({ text, onChange, onEnd, onTab }: CellTextProps) {
  const draft = useDraft(text, onChange)
  return (
    <textarea
      // biome-ignore lint/a11y/noAutofocus: somebody pressed the cell to write in it
      autoFocus
      aria-label="Text of the cell"
      dir="auto"
      value={draft.value}
      onChange={draft.onChange}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onBlur={() => {
        // The draft gets its blur first, while the field is still there; the second call lets the
        // table remove it.
        draft.onBlur()
        onEnd()
      }}
      onKeyDown={(event) => {
        // Keeps what is typed here from key handlers of the elements around the field.
        event.stopPropagation()
        // Ends the writing by way of the blur handler, so the draft is treated as on any other
        // leaving.
        if (event.key === 'Escape') event.currentTarget.blur()
        if (event.key !== 'Tab') return
        // The browser would move the focus by itself, but the next cell has no field until the
        // state has changed. The draft is therefore closed by hand and the table told where to go.
        event.preventDefault()
        draft.onBlur()
        onTab(event.shiftKey ? -1 : 1)
      }}
      className="absolute inset-0 size-full resize-none select-text bg-transparent px-2 py-1 outline-none ring-2 ring-primary ring-inset"
      style={{ font: 'inherit', color: 'inherit', textAlign: 'inherit', lineHeight: 'inherit' }}
    />
  )
}

interface TableToolsProps {
  table: TableContent
  block: Block
  onChange: (table: TableContent) => void
}

function TableTools({ table, block, onChange }: TableToolsProps) {
  const { fromRow, toRow, fromCol, toCol } = block
  // A merged cell that is chosen alone counts as one place, so it can be split but not merged.
  const isMany = fromRow !== toRow || fromCol !== toCol
  // If the block's first cell does not exist, both spans are 1 and splitting is disabled.
  const { rowSpan = 1, colSpan = 1 } = table.cells[fromRow]?.[fromCol] ?? {}
  // `next` is a function so that the new table is worked out on the click and not at each render.
  const tool = (icon: typeof Rows3, label: string, next: () => TableContent, disabled = false) => (
    <IconButton
      icon={icon}
      label={label}
      size="icon-sm"
      disabled={disabled}
      onClick={() => onChange(next())}
    />
  )
  // Lines are added right behind the block. Deleting is disabled once the block takes in all rows
  // or all columns, so one of each is left: rows 0 to 2 of three give 2 - 0 + 1 >= 3.
  return (
    <div
      role="toolbar"
      aria-label="Table"
      data-stage-own
      className="absolute top-full left-0 z-10 mt-3 flex origin-top-left gap-0.5 rounded-lg border bg-popover p-1 text-foreground shadow-popover"
    >
      {tool(TableCellsMerge, 'Merge cells', () => mergeCells(table, block), !isMany)}
      {tool(
        TableCellsSplit,
        'Split cell',
        () => splitCell(table, fromRow, fromCol),
        rowSpan * colSpan === 1,
      )}
      {tool(UnfoldHorizontal, 'Same size', () => evenOut(table, block), !isMany)}
      {tool(BetweenHorizontalStart, 'Add a row below', () => addLine(table, 'row', toRow + 1))}
      {tool(BetweenVerticalStart, 'Add a column after', () => addLine(table, 'col', toCol + 1))}
      {tool(
        Rows3,
        'Delete rows',
        () => removeLines(table, 'row', fromRow, toRow),
        toRow - fromRow + 1 >= table.cells.length,
      )}
      {tool(
        Columns3,
        'Delete columns',
        () => removeLines(table, 'col', fromCol, toCol),
        toCol - fromCol + 1 >= table.colWeights.length,
      )}
    </div>
  )
}
