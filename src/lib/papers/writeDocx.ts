import type * as Docx from 'docx'
import { sum } from '#lib/number.ts'
import { isCovered, placesBelow, withoutSpans } from './cells.ts'
import { columnWidths } from './columnWidths.ts'
import { isRightToLeft, isRightToLeftLanguage } from './direction.ts'
import { blocksOf } from './list.ts'
import {
  type Align,
  type Block,
  type CellLook,
  defaultFooter,
  defaultLinkColour,
  defaultMargin,
  indentStep,
  type List,
  type PageLine,
  type Paper,
  type Party,
  pageSize,
  type Signatures,
  type Table,
  type Words,
} from './paper.ts'
import { readPicture, sizeOfPicture } from './picture.ts'
import { isPageNumber, plainText, runsOf } from './words.ts'

const twips = (millimetres: number) => Math.round((millimetres / 25.4) * 1440)

const indentOf = ({ indent }: { indent?: number }): Docx.IParagraphOptions =>
  indent ? { indent: { start: twips(indent * indentStep) } } : {}

/** Where a block stands: lists indent what they hold, and signatures keep their lines together. */
interface Place {
  /** The number that opens a list's item, for the first paragraph of that item. */
  numbering?: { reference: string; level: number; instance: number }
  /** The box that opens a thing to do, in place of a number. */
  box?: string
  depth: number
  /** In millimetres. */
  width: number
  breakBefore?: boolean
}

/** Writes a paper for word processors, in fonts that every one of them has. */
export async function writeDocx(paper: Paper): Promise<Uint8Array> {
  const docx = await import('docx')
  const columnWidth = pageSize(paper).width - 2 * (paper.margin ?? defaultMargin)
  const starts = new Set([1])
  const blocks = blocksToDocx(docx, paper, columnWidth, starts)
  return docxFile(
    docx,
    paper,
    blocks,
    [...starts].flatMap((start) => numberings(docx, start)),
  )
}

/** The file around content that was written elsewhere, with the paper's properties, margins and page lines. */
export async function docxFile(
  docx: typeof Docx,
  paper: Omit<Paper, 'blocks'>,
  children: readonly Docx.FileChild[],
  numbering: Docx.INumberingOptions['config'],
): Promise<Uint8Array> {
  const { width, height } = pageSize(paper)
  const { margin = defaultMargin, header = {}, footer = defaultFooter } = paper
  const font = paper.face === 'sans' ? 'Arial' : 'Times New Roman'
  const columnWidth = width - 2 * margin
  const colour = hexColour(paper.colour, '#000000')
  const file = new docx.Document({
    title: plainText(paper.title),
    creator: plainText(paper.author ?? ''),
    lastModifiedBy: plainText(paper.author ?? ''),
    description: '',
    styles: {
      default: {
        document: { run: { font, size: 21, language: { value: paper.language ?? 'en' } } },
        hyperlink: {
          run: { color: hexColour(paper.linkColour, defaultLinkColour), underline: {} },
        },
        heading1: headingStyle(34, 0, 240, font, colour),
        heading2: headingStyle(24, 280, 100, font, colour),
        heading3: headingStyle(21, 200, 70, font, colour),
      },
      paragraphStyles: [
        {
          id: 'Quote',
          name: 'Quote',
          basedOn: 'Normal',
          quickFormat: true,
          run: { italics: true },
        },
      ],
    },
    numbering: { config: numbering },
    sections: [
      {
        properties: {
          page: {
            size: {
              // The library turns the page itself.
              width: twips(paper.isLandscape ? height : width),
              height: twips(paper.isLandscape ? width : height),
              orientation: paper.isLandscape ? 'landscape' : 'portrait',
            },
            margin: {
              top: twips(margin),
              bottom: twips(margin),
              left: twips(margin),
              right: twips(margin),
              header: twips(12),
              footer: twips(12),
            },
          },
        },
        headers: {
          default: new docx.Header({
            children: [
              pageLine(docx, header, columnWidth),
              ...(await watermark(docx, paper.watermark)),
            ],
          }),
        },
        footers: { default: new docx.Footer({ children: [pageLine(docx, footer, columnWidth)] }) },
        children,
      },
    ],
  })
  return new Uint8Array(await docx.Packer.toArrayBuffer(file))
}

/** Word keeps the faint text across a page in its header. */
async function watermark({ Paragraph }: typeof Docx, text = ''): Promise<Docx.Paragraph[]> {
  if (!text) return []
  const { TextWatermark } = await import('docx/watermarks')
  const words = plainText(text)
  // Word stretches the letters to the size given, so that grows with the text, up to the page's width.
  const width = Math.min(460, words.length * 44)
  const mark = new TextWatermark({
    text: words,
    font: 'Arial',
    bold: true,
    color: 'D5D7DC',
    rotation: 330,
    width,
    height: (width / words.length) * 1.4,
  })
  return [new Paragraph({ children: [mark] })]
}

const hexColour = (colour = '', fallback: string) =>
  (/^#[\da-f]{6}$/i.test(colour) ? colour : fallback).slice(1)

const headingStyle = (
  size: number,
  before: number,
  after: number,
  font: string,
  color: string,
) => ({
  run: { font, size, bold: true, color },
  paragraph: { spacing: { before, after }, keepNext: true },
})

/** How lists that begin at a number are counted. */
const numberings = ({ LevelFormat }: typeof Docx, start: number) =>
  (['bullets', 'numbers', 'letters'] as const).map((reference) => ({
    reference: `${reference}${start}`,
    levels: Array.from({ length: 9 }, (_, level) => ({
      level,
      start,
      format: {
        bullets: LevelFormat.BULLET,
        numbers: LevelFormat.DECIMAL,
        letters: LevelFormat.LOWER_LETTER,
      }[reference],
      text: { bullets: '•', numbers: `%${level + 1}.`, letters: `(%${level + 1})` }[reference],
      style: { paragraph: { indent: { left: 400 * (level + 1), hanging: 400 } } },
    })),
  }))

function blocksToDocx(docx: typeof Docx, paper: Paper, columnWidth: number, starts: Set<number>) {
  const { AlignmentType, HeadingLevel, Paragraph, TextRun } = docx
  const rightToLeft = isRightToLeftLanguage(paper.language)
  const alignments = {
    start: AlignmentType.START,
    center: AlignmentType.CENTER,
    end: AlignmentType.END,
    justify: AlignmentType.BOTH,
  }
  let lists = 0

  const paragraph = (
    words: Words,
    { numbering, box, depth, breakBefore }: Place,
    align: Align = 'start',
    options: Docx.IParagraphOptions = {},
    look: RunLook = {},
  ) =>
    new Paragraph({
      alignment: alignments[align],
      bidirectional: isRightToLeft(plainText(words), rightToLeft),
      numbering,
      indent:
        !numbering && depth > 0 ? { left: 400 * depth, ...(box && { hanging: 400 }) } : undefined,
      spacing: { before: twips(roomToSign(words)), after: depth > 0 ? 70 : 160, line: 290 },
      pageBreakBefore: breakBefore,
      ...options,
      children: [
        // The fonts for text have no such signs.
        ...(box ? [new TextRun({ font: 'MS Gothic', children: [box, new docx.Tab()] })] : []),
        ...wordsToDocx(docx, words, look),
      ],
    })

  const list = ({ marks, start = 1, checked, items }: List, place: Place) => {
    lists += 1
    starts.add(start)
    const reference = `${marks}${start}`
    const instance = lists
    return items.flatMap((item, i) =>
      blocksOf(item).flatMap((block, n) =>
        write(block, {
          depth: place.depth + 1,
          width: place.width - 7,
          box: checked && n === 0 ? (checked[i] ? '☒' : '☐') : undefined,
          numbering:
            n === 0 && !checked
              ? { reference, level: Math.min(8, place.depth), instance }
              : undefined,
          breakBefore: place.breakBefore && i === 0 && n === 0,
        }),
      ),
    )
  }

  const write = (block: Block, place: Place): (Docx.Paragraph | Docx.Table)[] => {
    switch (block.kind) {
      case 'heading': {
        const heading = [HeadingLevel.HEADING_1, HeadingLevel.HEADING_2, HeadingLevel.HEADING_3]
        const options = { heading: heading[block.level - 1], spacing: undefined }
        return [paragraph(block.text, place, block.align, { ...options, ...indentOf(block) })]
      }
      case 'paragraph':
        return [
          paragraph(
            block.text,
            place,
            block.align,
            indentOf(block),
            block.small ? { size: 17 } : {},
          ),
        ]
      case 'quote':
        return [
          paragraph(block.text, place, 'start', {
            style: 'Quote',
            indent: { left: 567, right: 567 },
          }),
        ]
      case 'list':
        return list(block, place)
      case 'picture': {
        const { bytes, kind } = readPicture(block.source)
        const size = sizeOfPicture(block, place.width, 200)
        const pixels = (millimetres: number) => Math.round((millimetres / 25.4) * 96)
        const picture = new docx.ImageRun({
          type: kind,
          data: bytes,
          transformation: { width: pixels(size.width), height: pixels(size.height) },
          altText: { name: 'Picture', description: plainText(block.description) },
        })
        return [
          new Paragraph({
            alignment: alignments[block.align ?? 'start'],
            bidirectional: rightToLeft,
            spacing: { after: 160 },
            pageBreakBefore: place.breakBefore,
            children: [picture],
          }),
        ]
      }
      case 'table':
        return [
          ...(place.breakBefore ? [paragraph('', place, 'start', { spacing: { after: 0 } })] : []),
          table(docx, block, place.width, rightToLeft),
          // Two tables in a row would grow together. So low a line never makes a page of its own.
          new Paragraph({ spacing: { before: 0, after: 280, line: 20, lineRule: 'exact' } }),
        ]
      case 'signatures':
        return [
          ...(place.breakBefore ? [paragraph('', place, 'start', { spacing: { after: 0 } })] : []),
          signatures(docx, block, place.width, rightToLeft),
          new Paragraph({
            spacing: { before: 0, after: 0 },
            children: [new TextRun({ size: 12 })],
          }),
        ]
      case 'rule':
        return [
          new Paragraph({
            spacing: { before: 0, after: 160 },
            pageBreakBefore: place.breakBefore,
            border: { bottom: { style: 'single', size: 4, color: 'C9CED6', space: 1 } },
          }),
        ]
      case 'pageBreak':
        return []
    }
  }

  return paper.blocks.flatMap((block, i) =>
    write(block, {
      depth: 0,
      width: columnWidth,
      breakBefore: i > 0 && paper.blocks[i - 1]?.kind === 'pageBreak',
    }),
  )
}

/** Room above a line for what is written on it by hand, in millimetres. */
const roomToSign = (words: Words): number =>
  Math.max(
    0,
    ...runsOf(words).map(({ field }) => (field && field.height > 10 ? field.height - 6 : 0)),
  )

type RunLook = Pick<Docx.IRunOptions, 'size' | 'bold' | 'italics' | 'color'>

function wordsToDocx(docx: typeof Docx, words: Words, look: RunLook = {}): Docx.ParagraphChild[] {
  const { ExternalHyperlink, PageNumber, TextRun } = docx
  const parts = typeof words === 'string' ? [words] : words
  return parts.flatMap((part): Docx.ParagraphChild[] => {
    if (isPageNumber(part)) {
      const field = part.count === 'page' ? PageNumber.CURRENT : PageNumber.TOTAL_PAGES
      return [new TextRun({ ...look, children: [field] })]
    }
    return runsOf([part]).flatMap(({ field, ...run }): Docx.ParagraphChild[] => {
      const { bold, italic, underline, strike, link, size, highlight } = run
      // Word has no frame for a signature: a labelled line is where people sign on paper.
      const text = field ? `${run.text}: ${'_'.repeat(Math.round(field.width / 2))}` : run.text
      const textRuns = text.split('\n').map(
        (line, i) =>
          new TextRun({
            ...look,
            ...(bold && { bold }),
            ...(italic && { italics: true }),
            ...(strike && { strike }),
            ...(underline && { underline: {} }),
            ...(link && { style: 'Hyperlink' }),
            ...(size && { size: Math.round(size * 2) }),
            ...(highlight && { highlight: 'yellow' as const }),
            rightToLeft: isRightToLeft(line) || undefined,
            text: line,
            break: i > 0 ? 1 : undefined,
          }),
      )
      return link ? [new ExternalHyperlink({ link, children: textRuns })] : textRuns
    })
  })
}

/** The text at a page's head or foot, with its sides at tab stops. */
function pageLine(docx: typeof Docx, { start, center, end }: PageLine, width: number) {
  const look = { size: 16, color: '4B5563' }
  const tab = () => new docx.TextRun({ children: [new docx.Tab()] })
  if (center && !start && !end) {
    return new docx.Paragraph({
      alignment: docx.AlignmentType.CENTER,
      children: wordsToDocx(docx, center, look),
    })
  }
  return new docx.Paragraph({
    tabStops: [
      { type: docx.TabStopType.CENTER, position: twips(width / 2) },
      { type: docx.TabStopType.RIGHT, position: twips(width) },
    ],
    children: [
      ...wordsToDocx(docx, start ?? '', look),
      ...(center || end ? [tab()] : []),
      ...wordsToDocx(docx, center ?? '', look),
      ...(end ? [tab()] : []),
      ...wordsToDocx(docx, end ?? '', look),
    ],
  })
}

const noBorder = { style: 'none', size: 0, color: 'auto' } as const
const noBorders = {
  top: noBorder,
  bottom: noBorder,
  left: noBorder,
  right: noBorder,
  insideHorizontal: noBorder,
  insideVertical: noBorder,
}

function table(docx: typeof Docx, block: Table, width: number, rightToLeft: boolean) {
  const { AlignmentType, Paragraph, TableCell, TableRow } = docx
  // A word processor sets the text in a font of its own, so a letter counts as a usual one's width.
  const widths = columnWidths(withoutSpans(block), width, (words) => {
    const text = plainText(words)
    const longest = Math.max(...text.split(/\s/).map((word) => word.length))
    return { least: longest * 1.9 + 4, most: text.length * 1.9 + 4 }
  })
  const alignments = {
    start: AlignmentType.START,
    center: AlignmentType.CENTER,
    end: AlignmentType.END,
  }
  const line = (color: string, size: number) => ({ style: 'single', size, color }) as const
  const covered = placesBelow(block.cells)
  // Places to sign stay on one page, as far as it can hold them.
  const isSigned = block.rows.flat().some((words) => runsOf(words).some(({ field }) => field))
  const row = (
    cells: readonly Words[],
    kind: 'head' | 'row' | 'total',
    looks: readonly (CellLook | undefined)[] = [],
    y = -1,
  ) =>
    new TableRow({
      // Some readers take any word on it, a no included, for a yes.
      ...(kind === 'head' && { tableHeader: true }),
      cantSplit: true,
      children: block.columns.flatMap(({ align: usual = 'start' }, i) => {
        // The library itself writes what goes on from the row above.
        if (isCovered(looks, i) || covered.has(`${i},${y}`)) return []
        const { align = usual, span = 1, rows: rowSpan } = looks[i] ?? {}
        return [
          new TableCell({
            columnSpan: span,
            rowSpan,
            width: { size: twips(sum(widths.slice(i, i + span))), type: 'dxa' },
            shading: kind === 'head' ? { type: 'clear', fill: 'F1F3F6' } : undefined,
            borders: {
              ...(kind === 'total' && { top: line('000000', 6) }),
              bottom: kind === 'head' ? line('000000', 6) : line('C9CED6', 4),
            },
            children: [
              new Paragraph({
                alignment: alignments[align],
                bidirectional: rightToLeft,
                keepNext: isSigned && y < block.rows.length - 1,
                spacing: { before: 40 + twips(roomToSign(cells[i] ?? '')), after: 40 },
                children: wordsToDocx(docx, cells[i] ?? '', { size: 18, bold: kind !== 'row' }),
              }),
            ],
          }),
        ]
      }),
    })
  const titles = block.columns.map(({ title }) => title ?? '')
  return new docx.Table({
    width: { size: twips(width), type: 'dxa' },
    columnWidths: widths.map(twips),
    layout: 'fixed',
    borders: noBorders,
    margins: { left: 90, right: 90 },
    visuallyRightToLeft: rightToLeft,
    rows: [
      ...(titles.some(Boolean)
        ? [
            row(
              titles,
              'head',
              block.columns.map(({ span }) => ({ span })),
            ),
          ]
        : []),
      ...block.rows.map((cells, y) => row(cells, 'row', block.cells?.[y], y)),
      ...(block.totals ?? []).map((cells) => row(cells, 'total')),
    ],
  })
}

/** Places to sign, two side by side, on one page as far as it can hold them. */
function signatures(
  docx: typeof Docx,
  { parties, labels = {} }: Signatures,
  width: number,
  rightToLeft: boolean,
) {
  const { LeaderType, Paragraph, Tab, TabStopType, TableCell, TableRow, TextRun } = docx
  const columnWidth = twips(width / 2)
  const lineEnd = columnWidth - 400
  const blank = (label: string, before: number, keepNext: boolean) =>
    new Paragraph({
      keepNext,
      bidirectional: rightToLeft,
      spacing: { before },
      tabStops: [{ type: TabStopType.RIGHT, position: lineEnd, leader: LeaderType.UNDERSCORE }],
      children: [new TextRun({ children: [label, new Tab()] })],
    })
  const text = (words: Words, look: RunLook = {}) =>
    new Paragraph({
      keepNext: true,
      bidirectional: isRightToLeft(plainText(words), rightToLeft),
      children: wordsToDocx(docx, words, look),
    })
  const cell = (party: Party | undefined, isLast: boolean) =>
    new TableCell({
      width: { size: columnWidth, type: 'dxa' },
      children: party
        ? [
            text(party.heading ?? '', { bold: true }),
            blank('', 700, true),
            party.name
              ? text(party.name)
              : blank(`${plainText(labels.name ?? 'Name:')} `, 60, true),
            ...(party.title ? [text(party.title)] : []),
            blank(`${plainText(labels.date ?? 'Date:')} `, 120, !isLast),
          ]
        : [new Paragraph({})],
    })
  const count = Math.ceil(parties.length / 2)
  return new docx.Table({
    width: { size: 2 * columnWidth, type: 'dxa' },
    columnWidths: [columnWidth, columnWidth],
    layout: 'fixed',
    borders: noBorders,
    margins: { left: 0, right: 0, top: 120, bottom: 200 },
    visuallyRightToLeft: rightToLeft,
    rows: Array.from(
      { length: count },
      (_, i) =>
        new TableRow({
          cantSplit: true,
          children: [0, 1].map((side) => cell(parties[i * 2 + side], i === count - 1)),
        }),
    ),
  })
}
