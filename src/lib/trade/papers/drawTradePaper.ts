import { generate } from 'lean-qr'
import type { InvoiceDesign } from '../../ledger/invoiceDesign.ts'
import { drawPdf, type PdfFile, type Sheets } from '../../papers/drawPdf.ts'
import { readPicture } from '../../papers/picture.ts'
import { type Look, millimetresPerPoint } from '../../papers/setText.ts'
import { mixColors, readableOnWhite, textOn } from './paperColors.ts'
import { paperTexts } from './paperTexts.ts'
import type { PaperParty, TradePaper } from './TradePaper.ts'

const grey = '#5b6472'
const faint = '#d5d9e0'
const black = '#16191f'

/** How the designs differ. */
const layouts = {
  modern: { bar: 3, isCentered: false, head: 'filled' },
  classic: { bar: 0, isCentered: true, head: 'ruled' },
  minimal: { bar: 0, isCentered: false, head: 'ruled' },
  compact: { bar: 0, isCentered: false, head: 'tinted' },
} as const
type Layout = (typeof layouts)[keyof typeof layouts]

const logoHeights = { sm: 10, md: 15, lg: 22 }

/**
 * Writes papers of trade as one PDF, with real text and on as many pages as they take. All are in the language
 * and the letters of the first.
 */
export const drawTradePaper = (...papers: [TradePaper, ...TradePaper[]]): Promise<PdfFile> => {
  const [first] = papers
  return drawPdf(
    {
      title: `${first.title} ${first.number}`.trim(),
      author: first.company.name,
      language: first.language,
      face: first.design.font === 'serif' ? 'serif' : 'sans',
    },
    (sheets) => {
      for (const paper of papers) {
        if (paper !== first) sheets.addPage()
        new Drawing(sheets, paper).draw()
      }
    },
  )
}

type Side = 'start' | 'center' | 'end'

/**
 * One drawing of a paper. Places are told from the side on which its language begins, so that an Arabic paper
 * is the mirror of an English one.
 */
class Drawing {
  private y = 0
  private readonly sheets: Sheets
  private readonly paper: TradePaper
  private readonly margin: number
  private readonly width: number
  private readonly bottom: number
  private readonly size: number
  private readonly layout: Layout
  private readonly accent: string
  private readonly design: InvoiceDesign
  private readonly firstPage: number

  constructor(sheets: Sheets, paper: TradePaper) {
    const { design } = paper
    const isTight = design.templateId === 'compact' || design.density === 'compact'
    this.sheets = sheets
    this.paper = paper
    this.firstPage = sheets.page()
    this.design = design
    this.margin = isTight ? 15 : 20
    this.width = sheets.width - 2 * this.margin
    this.bottom = sheets.height - 24
    this.size = isTight ? 8.5 : 9.5
    this.layout = layouts[design.templateId as keyof typeof layouts] ?? layouts.modern
    this.accent = design.templateId === 'minimal' ? black : readableOnWhite(design.accentColor)
  }

  draw() {
    this.openPage()
    this.drawHead()
    this.drawParties()
    if (this.paper.columns.length > 0) this.drawTable()
    this.drawSums()
    this.drawStrip()
    this.drawTexts()
    this.drawSignatures()
    this.drawFeet()
  }

  /** Writes lines below y and gives their height. `x` counts from the side where the language begins. */
  private write(
    text: string,
    x: number,
    y: number,
    width: number,
    { side = 'start', ...style }: Partial<Look> & { side?: Side } = {},
  ): number {
    const size = style.size ?? this.size
    const height = size * millimetresPerPoint * 1.38
    const left = this.leftOf(x, width)
    const isMirrored = this.sheets.rightToLeft && side !== 'center'
    const align = isMirrored ? (side === 'start' ? 'end' : 'start') : side
    const look = { colour: black, ...style, size }
    const lines = this.sheets.setLines(text, width, look)
    lines.forEach((line, i) => {
      const baseline = y + height * i + size * millimetresPerPoint
      this.sheets.drawLine({ ...line, rightToLeft: false }, left, baseline, width, align, look)
    })
    return lines.length * height
  }

  private leftOf(x: number, width: number) {
    return this.sheets.rightToLeft ? this.sheets.width - x - width : x
  }

  private widthOf(text: string, style: Partial<Look> = {}) {
    const lines = this.sheets.setLines(text, Number.POSITIVE_INFINITY, {
      size: this.size,
      ...style,
    })
    return Math.max(0, ...lines.map(({ width }) => width))
  }

  private rule(y: number, colour = faint, thickness = 0.2) {
    this.sheets.rule(this.margin, y, this.margin + this.width, y, { colour, thickness })
  }

  private openPage() {
    const { sheets, paper, layout } = this
    if (paper.watermark) sheets.watermark(paper.watermark)
    if (layout.bar) sheets.box(0, 0, sheets.width, layout.bar, { fill: this.accent })
    this.y = this.margin
  }

  private needRoom(height: number): boolean {
    if (this.y + height <= this.bottom) return false
    this.sheets.addPage()
    this.openPage()
    return true
  }

  /** The head of a document in the serif of letters, where the design mixes both. */
  private get titleFace() {
    return this.design.font === 'mixed' ? ({ face: 'serif' } as const) : {}
  }

  private drawLogo(side: Side): number {
    const { logo } = this.paper.company
    if (!logo) return 0
    const pixels = readPicture(logo)
    const most = logoHeights[this.design.logoSize]
    const width = Math.min((most * pixels.width) / pixels.height, 70)
    const height = (width * pixels.height) / pixels.width
    const x = side === 'center' ? (this.sheets.width - width) / 2 : this.leftOf(this.margin, width)
    this.sheets.picture(logo, x, this.y, width)
    return height + 3
  }

  private drawHead() {
    const { paper, layout, margin, width } = this
    const title = { size: 22, bold: true, colour: this.accent, ...this.titleFace }
    const top = this.y
    if (layout.isCentered) {
      const side = 'center'
      this.y += this.drawLogo(side)
      this.y += this.write(paper.company.name, margin, this.y, width, {
        size: 15,
        bold: true,
        side,
      })
      const address = paper.company.lines.join('  ·  ')
      this.y += this.write(address, margin, this.y + 0.5, width, { size: 8.5, colour: grey, side })
      this.rule(this.y + 3, this.accent, 0.5)
      this.rule(this.y + 4, this.accent, 0.2)
      this.y += 8
      const words = [paper.title, paper.secondTitle].filter(Boolean).join('  ·  ')
      this.y += this.write(words, margin, this.y, width, { ...title, size: 18, side }) + 4
      return
    }
    const half = width / 2 - 4
    const right = margin + width / 2 + 4
    let y = top + this.drawLogo('start')
    y += this.write(paper.company.name, margin, y, half, { size: 12, bold: true })
    for (const line of paper.company.lines) {
      y += this.write(line, margin, y, half, { size: 8.5, colour: grey })
    }
    let end = top - 1.5
    end += this.write(paper.title, right, end, half, { ...title, side: 'end' })
    if (paper.secondTitle) {
      end += this.write(paper.secondTitle, right, end, half, { ...title, size: 15, side: 'end' })
    }
    end += this.write(paper.number, right, end + 0.5, half, { size: 11, colour: grey, side: 'end' })
    if (paper.stamp) end += this.drawStamp(end + 2.5)
    this.y = Math.max(y, end) + 9
  }

  private drawStamp(y: number): number {
    const { stamp = '' } = this.paper
    const style = { size: 9, bold: true, colour: this.accent }
    const width = this.widthOf(stamp, style) + 7
    const x = this.margin + this.width - width
    const look = { outline: this.accent, thickness: 0.5, radius: 1.2 }
    this.sheets.box(this.leftOf(x, width), y, width, 6.4, look)
    this.write(stamp, x, y + 1.2, width, { ...style, side: 'center' })
    return 9
  }

  private drawParty({ name, lines, label }: PaperParty & { label: string }, width: number): number {
    let y = this.y
    y += this.write(label, this.margin, y, width, { size: 8, colour: grey })
    y += this.write(name, this.margin, y + 0.4, width, { size: this.size + 1.5, bold: true }) + 0.4
    for (const line of lines) y += this.write(line, this.margin, y, width, { colour: grey })
    return y
  }

  private drawParties() {
    const { paper, margin, width, layout } = this
    const facts = layout.isCentered
      ? [[paperTexts[paper.language].number, paper.number] as const, ...paper.facts]
      : paper.facts
    const half = width / 2 - 4
    const below = paper.party ? this.drawParty(paper.party, half) : this.y
    const x = margin + width / 2 + 4
    // The values stand below each other, right behind the longest name.
    const names = Math.min(
      Math.max(0, ...facts.map(([name]) => this.widthOf(name))) + 6,
      half * 0.6,
    )
    let y = this.y
    for (const [name, value] of facts) {
      const height = Math.max(
        this.write(name, x, y, names, { colour: grey }),
        this.write(value, x + names, y, half - names, { side: 'end' }),
      )
      y += height + 0.9
    }
    if (layout.isCentered && paper.stamp) y += this.drawStamp(y + 1)
    this.y = Math.max(below, y) + 8
  }

  private drawTable() {
    const { paper, margin, width, layout } = this
    const gap = 5
    const pad = layout.head === 'ruled' ? 0 : 2.5
    const headStyle = { size: this.size - 1, bold: true }
    const figures = paper.columns.map((column, at) => {
      if (!column.isFigure) return 0
      const texts = paper.rows.map((row) => this.widthOf(row[at] ?? ''))
      const edge = at === paper.columns.length - 1 ? pad : 0
      return Math.max(this.widthOf(column.title, headStyle), ...texts) + gap + edge
    })
    const texts = paper.columns.filter(({ isFigure }) => !isFigure).length
    const left = width - figures.reduce((all, one) => all + one, 0)
    const widths = figures.map((one) => one || left / texts)
    const starts = widths.map((_, at) =>
      widths.slice(0, at).reduce((all, one) => all + one, margin),
    )

    const cell = (text: string, at: number, y: number, style: Partial<Look>) => {
      const isFigure = paper.columns[at]!.isFigure
      const before = at === 0 ? pad : isFigure ? gap : 2
      const after = at === widths.length - 1 ? pad : isFigure ? 0 : 2
      const room = widths[at]! - before - after
      // A last column of figures ends at the edge, whatever the others need.
      const side = isFigure ? 'end' : 'start'
      return this.write(text, starts[at]! + before, y, room + 0.05, { ...style, side })
    }
    const drawHead = () => {
      const height = 7.2
      const fill = { filled: this.accent, tinted: mixColors(this.accent, 0.1), ruled: '' }[
        layout.head
      ]
      if (fill) this.sheets.box(margin, this.y, width, height, { fill, radius: 0.8 })
      else this.rule(this.y + height, this.accent, 0.4)
      const colour = layout.head === 'filled' ? textOn(this.accent) : this.accent
      paper.columns.forEach(({ title }, at) => {
        cell(title, at, this.y + 1.8, { ...headStyle, colour })
      })
      this.y += height
    }
    this.needRoom(20)
    drawHead()
    const line = this.size * millimetresPerPoint * 1.38
    const space = this.design.density === 'compact' || layout === layouts.compact ? 1.1 : 1.9
    for (const row of paper.rows) {
      const lines = row.map((text, at) =>
        paper.columns[at]!.isFigure
          ? 1
          : this.sheets.setLines(text, widths[at]! - 4, { size: this.size }).length,
      )
      if (this.needRoom(Math.min(Math.max(1, ...lines) * line + 2 * space, 150))) drawHead()
      const heights = row.map((text, at) => cell(text, at, this.y + space, {}))
      this.y += Math.max(line, ...heights) + 2 * space
      this.rule(this.y)
    }
    this.y += 4
  }

  private drawSums() {
    const { paper, margin, width } = this
    const room = Math.min(width * 0.48, 84)
    const x = margin + width - room
    const step = this.size * millimetresPerPoint * 1.38 + 1.6
    const codeSize = 30
    const height = Math.max(paper.sums.length * step + 6, paper.code ? codeSize + 8 : 0)
    this.needRoom(height)
    let y = this.y
    for (const { label, value, isMain } of paper.sums) {
      const style = isMain ? { bold: true, size: this.size + 1.5, colour: this.accent } : {}
      if (isMain) {
        const fill = mixColors(this.accent, 0.08)
        this.sheets.box(this.leftOf(x, room), y, room, step + 2.2, { fill, radius: 0.8 })
      }
      const top = y + (isMain ? 1.5 : 0.4)
      this.write(label, x + 2.5, top, room * 0.55, { colour: grey, ...style })
      this.write(value, x + 2.5, top, room - 5, { ...style, side: 'end' })
      y += step + (isMain ? 3.2 : 0)
    }
    if (paper.code) this.drawCode(paper.code, codeSize)
    this.y = Math.max(y, this.y + (paper.code ? codeSize + 6 : 0)) + 6
  }

  /** Drawn as boxes, so that it stays sharp in any size. */
  private drawCode({ text, caption }: NonNullable<TradePaper['code']>, size: number) {
    const code = generate(text)
    const dot = size / code.size
    const left = this.leftOf(this.margin, size)
    for (let row = 0; row < code.size; row += 1) {
      for (let at = 0; at < code.size; at += 1) {
        if (!code.get(at, row)) continue
        const start = at
        while (at + 1 < code.size && code.get(at + 1, row)) at += 1
        const run = (at - start + 1) * dot
        // A little taller, or some readers show hairlines between the rows.
        this.sheets.box(left + start * dot, this.y + row * dot, run, dot + 0.02, {
          fill: '#000000',
        })
      }
    }
    this.write(caption, this.margin, this.y + size + 1, size, {
      size: 7,
      colour: grey,
      side: 'center',
    })
  }

  private drawStrip() {
    const { strip } = this.paper
    if (!strip) return
    this.needRoom(24)
    this.y +=
      this.write(strip.title, this.margin, this.y, this.width, { size: 8, colour: grey }) + 1
    const gap = 2
    const room = (this.width + gap) / strip.cells.length - gap
    strip.cells.forEach(([label, value], at) => {
      const x = this.margin + at * (room + gap)
      const fill = mixColors(this.accent, 0.06)
      this.sheets.box(this.leftOf(x, room), this.y, room, 12.5, { fill, radius: 0.8 })
      this.write(label, x + 2.2, this.y + 1.6, room - 4, { size: 7.5, colour: grey })
      this.write(value, x + 2.2, this.y + 6, room - 4, { bold: true })
    })
    this.y += 18
  }

  private drawTexts() {
    for (const { title, text } of this.paper.texts) {
      this.needRoom(14)
      this.y += this.write(title, this.margin, this.y, this.width, { size: 8, colour: grey })
      const line = this.size * millimetresPerPoint * 1.38
      for (const part of text.split('\n')) {
        const height = this.sheets.setLines(part, this.width, { size: this.size }).length * line
        this.needRoom(Math.min(height, this.bottom - this.margin))
        this.y += this.write(part, this.margin, this.y, this.width)
      }
      this.y += 4
    }
  }

  private drawSignatures() {
    const { signatures } = this.paper
    if (signatures.length === 0) return
    this.needRoom(26)
    const room = Math.min(70, this.width / signatures.length - 8)
    signatures.forEach((label, at) => {
      const x = this.margin + at * (room + 16)
      const left = this.leftOf(x, room)
      this.sheets.rule(left, this.y + 16, left + room, this.y + 16, { colour: grey })
      this.write(label, x, this.y + 17, room, { size: 8, colour: grey })
    })
    this.y += 26
  }

  private drawFeet() {
    const { sheets, paper, margin, width } = this
    const texts = paperTexts[paper.language]
    const style = { size: 8, colour: grey }
    const y = sheets.height - 15
    const pages = sheets.pages() - this.firstPage + 1
    for (let page = 1; page <= pages; page += 1) {
      sheets.turnTo(this.firstPage + page - 1)
      this.write(paper.footer, margin, y, width * 0.72, style)
      if (pages === 1) continue
      const count = `${texts.page} ${page} ${texts.of} ${pages}`
      this.write(`${paper.number}   ${count}`, margin, y, width, { ...style, side: 'end' })
    }
  }
}
