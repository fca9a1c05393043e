import { sum } from '#lib/number.ts'
import { ink, type Sheets } from './drawPdf.ts'
import { layOutSignatures } from './drawSignatures.ts'
import { layOutTable } from './layOutTable.ts'
import { blocksOf, markOf } from './list.ts'
import {
  type Align,
  type Block,
  indentStep,
  type List,
  type Picture,
  type Signatures,
  type Table,
  type Words,
} from './paper.ts'
import { sizeOfPicture } from './picture.ts'
import {
  baselineOf,
  body,
  headings,
  heightOfLine,
  lineHeight,
  quote,
  small,
  type TextLook,
  tight,
} from './textLook.ts'

/** The column that blocks run through, from page to page. */
export interface Frame {
  x: number
  width: number
  top: number
  bottom: number
}

const listIndent = 7
const quoteIndent = 10
const ruleRoom = 5

/**
 * Lets blocks run down a column from y, over as many pages as they need, and returns where they
 * end. Lines, rows and places to sign are never cut.
 */
export function flow(
  sheets: Sheets,
  blocks: readonly Block[],
  frame: Frame,
  { from = frame.top, colour }: { from?: number; colour?: string } = {},
): number {
  const { rightToLeft } = sheets
  const pageHeight = frame.bottom - frame.top
  let y = from
  let parties = 0

  const turn = () => {
    if (sheets.page() === sheets.pages()) sheets.addPage()
    else sheets.turnTo(sheets.page() + 1)
    y = frame.top
  }
  const fits = (height: number) => y + height <= frame.bottom + 0.01
  const makeRoom = (height: number) => {
    if (!fits(height) && y > frame.top) turn()
  }

  const drawText = (words: Words, look: TextLook, align: Align, x: number, width: number) => {
    const lines = sheets.setLines(words, width, look)
    const usual = lineHeight(look)
    const heights = lines.map((line) => heightOfLine(line, usual, look.size))
    if (y > frame.top) y += look.before
    lines.forEach((line, i) => {
      makeRoom(sum(heights.slice(i, i + linesTogether(lines.length, i))))
      // Whatever is taller rises from the line on which the text stands.
      const rise = heights[i]! - usual
      sheets.drawLine(line, x, y + rise + baselineOf(look), width, align, look)
      y += heights[i]!
    })
    y += look.after
  }

  const drawIn = (
    { text, align = 'start', indent = 0 }: { text: Words; align?: Align; indent?: number },
    look: TextLook,
    x: number,
    width: number,
  ) => {
    const room = Math.min(indent * indentStep, width / 2)
    drawText(text, look, align, rightToLeft ? x : x + room, width - room)
  }

  /** The box before a thing to do, crossed when it is done. */
  const drawBox = (isDone: boolean, x: number, baseline: number) => {
    const size = 2.7
    const top = baseline - size + 0.1
    sheets.box(x, top, size, size, { outline: ink, thickness: 0.2 })
    if (!isDone) return
    const [near, far] = [0.55, size - 0.55]
    sheets.rule(x + near, top + near, x + far, top + far, { thickness: 0.3 })
    sheets.rule(x + near, top + far, x + far, top + near, { thickness: 0.3 })
  }

  const drawList = ({ marks, start = 1, checked, items }: List, x: number, width: number) => {
    items.forEach((item, i) => {
      const inner = blocksOf(item)
      makeRoom(leadOf(inner, 0, width - listIndent))
      const baseline = y + baselineOf(body)
      if (checked) drawBox(checked[i] ?? false, rightToLeft ? x + width - 2.7 : x, baseline)
      else {
        sheets.text(markOf(marks, start - 1 + i), rightToLeft ? x + width : x, baseline, {
          ...body,
          align: rightToLeft ? 'end' : 'start',
        })
      }
      drawBlocks(inner, rightToLeft ? x : x + listIndent, width - listIndent, tight)
    })
    y += body.after - tight
  }

  const drawPicture = (picture: Picture, x: number, width: number) => {
    const size = sizeOfPicture(picture, width, pageHeight)
    makeRoom(size.height)
    const { align = 'start' } = picture
    const free = width - size.width
    const shift = align === 'center' ? free / 2 : (align === 'end') === rightToLeft ? 0 : free
    sheets.picture(picture.source, x + shift, y, size.width, size.height)
    y += size.height + body.after
  }

  const drawTable = (table: Table, x: number, width: number) => {
    const { head, rows, totals } = layOutTable(sheets, table, width)
    const drawHead = () => {
      head?.draw(x, y)
      y += head?.height ?? 0
    }
    const most = pageHeight - (head?.height ?? 0)
    const totalsHeight = totals.reduce((sum, row) => sum + row.height, 0)
    const all = [...rows, ...totals].flatMap((row) => row.partsOf(most))
    const lastRow = all.length - totals.length - 1
    makeRoom((head?.height ?? 0) + (all[0]?.height ?? 0))
    drawHead()
    all.forEach((row, i) => {
      // Totals never stand on a page without a row that they sum.
      const together = i === lastRow ? row.height + totalsHeight : row.height
      if (!fits(together <= most ? together : row.height)) {
        turn()
        drawHead()
      }
      row.draw(x, y)
      y += row.height
    })
    y += body.after + 1.5
  }

  const drawSignatures = (block: Signatures, x: number, width: number) => {
    // All of them stay together when a page can hold them, else each pair does.
    makeRoom(leadOf([block], 0, width))
    for (const pair of layOutSignatures(sheets, block, width)) {
      makeRoom(pair.height)
      pair.draw(x, y, parties)
      y += pair.height
    }
    parties += block.parties.length
  }

  /** How much of the page a block needs before it may begin there. */
  const leadOf = (all: readonly Block[], at: number, width: number): number => {
    const block = all[at]
    if (!block || block.kind === 'pageBreak') return 0
    const start = (words: Words, look: TextLook, columnWidth = width) => {
      const lines = sheets.setLines(words, columnWidth, look)
      const first = lines.slice(0, linesTogether(lines.length, 0))
      return sum(first.map((line) => heightOfLine(line, lineHeight(look), look.size)))
    }
    switch (block.kind) {
      case 'heading': {
        const look = headings[block.level]
        const lines = sheets.setLines(block.text, width, look).length
        return look.before + lines * lineHeight(look) + look.after + leadOf(all, at + 1, width)
      }
      case 'paragraph':
        return start(
          block.text,
          block.small ? small : body,
          width - (block.indent ?? 0) * indentStep,
        )
      case 'quote':
        return start(block.text, quote, width - 2 * quoteIndent)
      case 'list':
        return leadOf(blocksOf(block.items[0] ?? ''), 0, width - listIndent)
      case 'rule':
        return ruleRoom
      case 'picture':
        return sizeOfPicture(block, width, pageHeight).height
      case 'table': {
        const firstRow = { ...block, rows: block.rows.slice(0, 1), totals: [] }
        const { head, rows } = layOutTable(sheets, firstRow, width)
        return (head?.height ?? 0) + (rows[0]?.height ?? 0)
      }
      case 'signatures': {
        const heights = layOutSignatures(sheets, block, width).map((pair) => pair.height)
        const height = heights.reduce((sum, one) => sum + one, 0)
        return height <= pageHeight ? height : (heights[0] ?? 0)
      }
    }
  }

  const drawBlocks = (all: readonly Block[], x: number, width: number, after = body.after) => {
    all.forEach((block, i) => {
      switch (block.kind) {
        case 'pageBreak':
          if (y > frame.top) turn()
          break
        case 'heading':
          // A heading stays with what it announces.
          makeRoom(leadOf(all, i, width))
          drawIn(block, { ...headings[block.level], colour }, x, width)
          break
        case 'paragraph':
          drawIn(block, { ...(block.small ? small : body), after }, x, width)
          break
        case 'quote':
          drawText(block.text, quote, 'start', x + quoteIndent, width - 2 * quoteIndent)
          break
        case 'list':
          drawList(block, x, width)
          break
        case 'rule':
          makeRoom(ruleRoom)
          sheets.rule(x, y + ruleRoom / 2, x + width, y + ruleRoom / 2, { colour: '#c9ced6' })
          y += ruleRoom
          break
        case 'picture':
          drawPicture(block, x, width)
          break
        case 'table':
          drawTable(block, x, width)
          break
        case 'signatures':
          drawSignatures(block, x, width)
      }
    })
  }

  drawBlocks(blocks, frame.x, frame.width)
  return y
}

/**
 * How many lines of a paragraph must follow each other from one on, so that neither its first nor
 * its last stands alone on a page.
 */
function linesTogether(count: number, at: number): number {
  const left = count - at
  if (at === 0) return count === 3 ? 3 : Math.min(2, count)
  return left === 2 ? 2 : 1
}
