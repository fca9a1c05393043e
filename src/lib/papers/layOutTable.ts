import { sum } from '#lib/number.ts'
import { placesBelow, withoutSpans } from './cells.ts'
import { columnWidths } from './columnWidths.ts'
import type { Sheets } from './drawPdf.ts'
import type { Table, Words } from './paper.ts'
import { type Line, millimetresPerPoint } from './setText.ts'
import { heightOfLine } from './textLook.ts'

interface TablePart {
  height: number
  draw(x: number, y: number): void
}

interface TableRow extends TablePart {
  /** The row itself, or its parts when it is taller than a page. */
  partsOf(pageHeight: number): TablePart[]
}

const size = 9
const lineHeight = size * 1.35 * millimetresPerPoint
const padding = { x: 1.6, y: 1.1 }
const faint = '#c9ced6'
const headFill = '#f1f3f6'

/** Sets a table's rows in columns as wide as their texts need, together as wide as the page's column. */
export function layOutTable(
  sheets: Sheets,
  table: Table,
  width: number,
): { head?: TableRow; rows: TableRow[]; totals: TableRow[] } {
  const { rightToLeft } = sheets
  const { columns, rows, totals = [] } = table
  const titles = columns.map(({ title }) => title ?? '')
  const hasHead = columns.some(({ title }) => title)
  // Long tables repeat many texts, and most of them need no second line.
  const known = new Map<string, Line[]>()
  const inOneLine = (words: Words, bold: boolean) => {
    const key = typeof words === 'string' ? `${bold} ${words}` : undefined
    const lines =
      (key && known.get(key)) || sheets.setLines(words, Number.POSITIVE_INFINITY, { size, bold })
    if (key) known.set(key, lines)
    return lines
  }
  const widths = columnWidths(withoutSpans(table), width, (words, bold) => {
    const lines = inOneLine(words, bold)
    // A little more, so that rounding never breaks the widest text.
    const room = 2 * padding.x + 0.05
    return { least: longestWord(lines) + room, most: widest(lines) + room }
  })
  const lefts = widths.map((_, i) => {
    const before = widths.slice(0, i).reduce((sum, w) => sum + w, 0)
    return rightToLeft ? width - before - widths[i]! : before
  })

  const covered = placesBelow(table.cells)
  const makeRow = (
    cells: readonly Words[],
    kind: 'head' | 'row' | 'total',
    looks: Table['cells'] = [],
    at = 0,
  ): TableRow => {
    const spanOf = (i: number) => looks[at]?.[i]?.span ?? 1
    const roomOf = (i: number) => sum(widths.slice(i, i + spanOf(i))) - 2 * padding.x
    const look = { size, bold: kind !== 'row' }
    const lines = columns.map((_, i) => {
      const words = cells[i] ?? ''
      const room = roomOf(i)
      const whole = inOneLine(words, look.bold)
      return widest(whole) <= room ? whole : sheets.setLines(words, room, look)
    })
    const part = (linesOfPart: Line[][]) => {
      const heightsOf = (cell: Line[]) => cell.map((line) => heightOfLine(line, lineHeight, size))
      const tallest = Math.max(lineHeight, ...linesOfPart.map((cell) => sum(heightsOf(cell))))
      const height = tallest + 2 * padding.y
      const draw = (x: number, y: number) => {
        if (kind === 'head') sheets.box(x, y, width, height, { fill: headFill })
        const isStrong = kind === 'head' || kind === 'total'
        const edge = kind === 'total' ? y : y + height
        if (isStrong || covered.size === 0) {
          const look = isStrong ? { thickness: 0.25 } : { colour: faint }
          sheets.rule(x, edge, x + width, edge, look)
        } else {
          // No line runs through a cell that goes on in the next row.
          columns.forEach((_, i) => {
            const left = x + lefts[i]!
            if (!covered.has(`${i},${at + 1}`)) {
              sheets.rule(left, edge, left + widths[i]!, edge, { colour: faint })
            }
          })
        }
        linesOfPart.forEach((cell, i) => {
          const heights = heightsOf(cell)
          cell.forEach((line, n) => {
            const foot = y + padding.y + sum(heights.slice(0, n + 1))
            const baseline = foot - lineHeight * 0.27
            const columnX = x + lefts[rightToLeft ? i + spanOf(i) - 1 : i]! + padding.x
            // A column's texts share one edge, whichever way each of them runs.
            const align = looks[at]?.[i]?.align ?? columns[i]!.align ?? 'start'
            const sided = { ...line, rightToLeft }
            sheets.drawLine(sided, columnX, baseline, roomOf(i), align, look)
          })
        })
      }
      return { height, draw }
    }
    return {
      ...part(lines),
      partsOf(pageHeight) {
        const most = Math.max(1, Math.floor((pageHeight - 2 * padding.y) / lineHeight))
        const longest = Math.max(1, ...lines.map((cell) => cell.length))
        return Array.from({ length: Math.ceil(longest / most) }, (_, n) =>
          part(lines.map((cell) => cell.slice(n * most, (n + 1) * most))),
        )
      },
    }
  }
  return {
    head: hasHead ? makeRow(titles, 'head', [columns.map(({ span }) => ({ span }))]) : undefined,
    rows: rows.map((row, i) => makeRow(row, 'row', table.cells, i)),
    totals: totals.map((row) => makeRow(row, 'total')),
  }
}

const widest = (lines: Line[]) => lines.reduce((most, { width }) => Math.max(most, width), 0)

function longestWord(lines: Line[]): number {
  let longest = 0
  for (const { letters } of lines) {
    let length = 0
    for (const { isSpace, width } of letters) {
      length = isSpace ? 0 : length + width
      longest = Math.max(longest, length)
    }
  }
  return longest
}
