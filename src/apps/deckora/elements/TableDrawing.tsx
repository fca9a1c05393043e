/*
 * Draws a table element and lets its cells be written in one at a time. useOpenCell keeps which
 * cell is open, starting with the one under the press that opened the table; clicks and Tab move
 * it on from there. The open cell wraps WrittenText in a writing context of its own, which turns
 * the text of one cell into a change of the element's rows. Without an outer writing context no
 * handlers are attached and every cell is plain text.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { fontFamily } from '#core/fonts/fonts.ts'
import { cn } from '#core/ui/cn.ts'
import { readNumber, readText } from '#lib/read.ts'
import { isDark } from '../model/colors.ts'
import { colorOf, plainStyle } from '../model/plainStyle.ts'
import type { SlideElement } from '../model/slide.ts'
import { readRows, withCellText } from './tableRows.ts'
import { fontOf } from './textStyle.ts'
import { WrittenText } from './WrittenText.tsx'
import { useWriting, WritingContext } from './writing.ts'

/**
 * Row and column are indexes into the rows as readRows gives them, both from zero. A cell opened
 * by Tab has no point.
 */
interface OpenCell {
  row: number
  column: number
  /** Where on the screen it was pressed. */
  at?: { x: number; y: number }
}

/** The cell that somebody writes in: at first the one that was pressed to open the table. */
function useOpenCell() {
  const at = useWriting()?.at
  const table = useRef<HTMLTableElement>(null)
  const [open, setOpen] = useState<OpenCell>()
  const isWritten = useWriting() !== undefined
  // biome-ignore lint/correctness/useExhaustiveDependencies: later presses name their cell themselves
  useLayoutEffect(() => {
    // The table must already be in the document for its cells to be measured, hence an effect; a
    // layout effect opens the cell before the browser paints.
    if (!isWritten) return
    // Both edges count as inside, so a press on a shared border goes to the earlier cell. Without
    // a point nothing is found.
    const pressed = [...table.current!.querySelectorAll('td')].find((cell) => {
      const { left, right, top, bottom } = cell.getBoundingClientRect()
      return at && at.x >= left && at.x <= right && at.y >= top && at.y <= bottom
    })
    // Each row is one tr and each cell one td, so the indexes of the DOM are those of the data. If
    // no cell was hit, the first one opens, and without a point, so that it counts as new.
    const row = (pressed?.parentElement as HTMLTableRowElement | undefined)?.rowIndex
    setOpen({ row: row ?? 0, column: pressed?.cellIndex ?? 0, at: pressed && at })
  }, [isWritten])
  // The last open cell stays in state after writing has ended, so it is held back here.
  return { table, open: isWritten ? open : undefined, setOpen }
}

/** A table over the whole of its box; its rows share the height. */
export function TableDrawing({ element }: { element: SlideElement }) {
  const writing = useWriting()
  const { table, open, setOpen } = useOpenCell()
  const { content, style, width } = element
  // The raw value is kept beside the parsed rows because withCellText makes the changed rows from
  // it when a cell is saved.
  const stored = content.rows ?? content.data
  const rows = readRows(stored)
  const header = plainStyle(style.headerBg ?? style.headerBgColor)
  const hasHeader = content.headerRow === true
  const border = `1px solid ${colorOf(style.borderColor, '#e2e8f0')}`
  // The longest row sets the number of columns. The 1 covers a table without rows, where the width
  // would otherwise be divided by zero.
  const columns = Math.max(1, ...rows.map((row) => row.length))
  // This listens in the capture phase because WrittenText stops Escape from bubbling, so a plain
  // handler on the table would not hear of it.
  const takeKey = (event: React.KeyboardEvent) => {
    if (event.key === 'Escape') writing?.end()
    if (event.key !== 'Tab' || !open) return
    event.preventDefault()
    // All cells in reading order, so that Tab runs on from the end of a row. In a table of two
    // rows by three, the cell in row 0, column 2 has index 2, and Tab leads to index 3, which is
    // row 1, column 0.
    const cells = rows.flatMap((row, at) => row.map((_, column) => ({ row: at, column })))
    const now = cells.findIndex(({ row, column }) => row === open.row && column === open.column)
    // Before the first cell and after the last there is nothing, and the open cell then stays
    // open.
    const next = cells[now + (event.shiftKey ? -1 : 1)]
    if (next) setOpen(next)
  }
  return (
    <table
      ref={table}
      data-stage-own={writing && true}
      onKeyDownCapture={writing && takeKey}
      className="size-full table-fixed border-collapse"
      style={{
        fontSize: readNumber(style.fontSize, 16),
        fontFamily: fontFamily(fontOf(style)),
        color: colorOf(style.color, '#0F172A'),
        lineHeight: 1.3,
      }}
    >
      <tbody>
        {rows.map((row, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have an order and no names
          <tr key={at} style={{ height: `${100 / rows.length}%` }}>
            {row.map(({ text, fill, color, bold, rowSpan, colSpan }, column) => {
              const isOpen = open?.row === at && open.column === column
              const isHead = hasHeader && at === 0
              // A cell's own fill goes before the header's ground. The text colour below follows
              // the same order, and a header without a colour of its own gets white on a dark
              // ground.
              const ground = plainStyle(fill) ?? (isHead ? header : undefined)
              return (
                // biome-ignore lint/a11y/useKeyWithClickEvents: Tab goes from cell to cell
                <td
                  // biome-ignore lint/suspicious/noArrayIndexKey: cells have an order and no names
                  key={column}
                  rowSpan={rowSpan}
                  colSpan={colSpan}
                  dir="auto"
                  onClick={
                    writing &&
                    (({ clientX: x, clientY: y }) => setOpen({ row: at, column, at: { x, y } }))
                  }
                  className={cn(
                    'cursor-[inherit] whitespace-pre-wrap align-middle [overflow-wrap:anywhere]',
                    isOpen && 'outline-3 outline-primary -outline-offset-3',
                  )}
                  style={{
                    border,
                    width: width / columns,
                    padding: readNumber(style.cellPadding, 10),
                    background: ground,
                    fontWeight: bold || isHead ? 'bold' : undefined,
                    color:
                      plainStyle(color) ??
                      (isHead
                        ? colorOf(
                            style.headerTextColor,
                            header && isDark(header) ? '#ffffff' : '#0F172A',
                          )
                        : undefined),
                  }}
                >
                  {isOpen ? (
                    <WritingContext
                      value={{
                        // WrittenText hands back the makeshift element it was given, which holds
                        // nothing but this cell's text. So that argument is dropped, and the real
                        // element is saved with its rows rewritten.
                        save: (_, words) =>
                          writing?.save(element, {
                            rows: withCellText(stored, at, column, readText(words.text, '')),
                          }),
                        // WrittenText calls end as soon as its field loses focus, which also
                        // happens on the way to another cell. Passing that on would close the
                        // whole table; Escape ends it through takeKey instead.
                        end: () => {},
                        at: open.at,
                        // Tab takes the whole cell, as everywhere.
                        isNew: !open.at,
                      }}
                    >
                      <WrittenText element={{ ...element, content: { text } }} />
                    </WritingContext>
                  ) : (
                    text
                  )}
                </td>
              )
            })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
