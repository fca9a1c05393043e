import type { jsPDF, TextOptionsLight } from 'jspdf'
import { isRightToLeftLanguage } from './direction.ts'
import { type FontName, fontFile, fontFor, isPiece, loadFonts } from './fonts.ts'
import { letterOfShape } from './joinArabic.ts'
import type { Align, FieldPlace, Paper, Run, SigningPlace, Words } from './paper.ts'
import { defaultLinkColour, pageSize } from './paper.ts'
import { readPicture } from './picture.ts'
import { type Letter, type Line, type Look, millimetresPerPoint, setText } from './setText.ts'
import { type Glyph, shapingOf } from './shapeText.ts'
import { runsOf } from './words.ts'

export interface PdfFile {
  bytes: Uint8Array
  pages: number
  /** Where each party signs, dates and writes their name. */
  signing: SigningPlace[]
  /** Where the fields of its text lie. */
  fields: FieldPlace[]
  /** Letters that no font has, such as hieroglyphs; "[?]" stands in their place. */
  unwritten: string[]
}

type SheetOptions = Pick<
  Paper,
  'title' | 'author' | 'edition' | 'language' | 'size' | 'isLandscape' | 'face' | 'linkColour'
>

interface TextStyle extends Partial<Look> {
  /** On which side of x the text stands. */
  align?: Exclude<Align, 'justify'>
}

/** Pages to draw on. Everything is placed in millimetres from the page's top left corner. */
export interface Sheets {
  width: number
  height: number
  /** Whether tables, lists and signatures begin on the right, as the language does. */
  rightToLeft: boolean
  /** The page drawn on, counted from 1. */
  page(): number
  pages(): number
  addPage(): void
  turnTo(page: number): void
  /** Writes one line with its baseline at y and returns its width. */
  text(words: Words, x: number, y: number, style?: TextStyle): number
  /** Breaks a text into lines of the given width, to be drawn with `line`. */
  setLines(words: Words, width: number, style?: Partial<Look>): Line[]
  /** Draws a line of text in a column, its baseline at y. */
  drawLine(
    line: Line,
    x: number,
    y: number,
    width: number,
    align: Align,
    style: Partial<Look>,
  ): void
  rule(
    x1: number,
    y1: number,
    x2: number,
    y2: number,
    style?: { colour?: string; thickness?: number },
  ): void
  /** A box, filled, outlined or both. */
  box(
    x: number,
    y: number,
    width: number,
    height: number,
    style: { fill?: string; outline?: string; thickness?: number; radius?: number },
  ): void
  picture(source: Uint8Array | string, x: number, y: number, width: number, height?: number): void
  /** A faint text across the page, rising to the right. */
  watermark(text: string): void
  /** Tells a place to sign, in millimetres. */
  addSigningPlace(place: Omit<SigningPlace, 'page'>): void
}

export const ink = '#000000'
export const highlighter = '#fef08a'
const bodySize = 10.5

/**
 * Makes a PDF whose texts, lines, boxes and pictures stand exactly where they are put. `draw` is
 * called again when a text turns out to need a font that isn't loaded yet, so it draws and changes
 * nothing else.
 */
export const drawPdf = async (
  options: SheetOptions,
  draw: (sheets: Sheets) => void,
): Promise<PdfFile> => (await drawn(options, draw, false)).finish()

/** Where its pages begin in the text that it is made of, the first one left out: each the `at` of its first run. */
export const measurePdf = async (
  options: SheetOptions,
  draw: (sheets: Sheets) => void,
): Promise<{ pages: number; starts: (number | undefined)[] }> =>
  (await drawn(options, draw, true)).measured()

async function drawn(
  options: SheetOptions,
  draw: (sheets: Sheets) => void,
  isOnlyMeasured: boolean,
) {
  const { jsPDF } = await import('jspdf')
  const { face = 'serif' } = options
  // Nearly every document needs these two; knowing them at once saves a second drawing.
  await loadFonts([fontFor('a', { face }), fontFor('a', { face, bold: true })])
  for (;;) {
    const opened = openSheets(jsPDF, options, isOnlyMeasured)
    draw(opened.sheets)
    if (opened.wanted.size === 0) return opened
    await loadFonts(opened.wanted)
  }
}

function openSheets(Writer: typeof jsPDF, options: SheetOptions, isOnlyMeasured: boolean) {
  const { width, height } = pageSize(options)
  const doc = new Writer({
    unit: 'mm',
    format: [width, height],
    orientation: width > height ? 'landscape' : 'portrait',
    compress: true,
    putOnlyUsedFonts: true,
  })
  // Screen readers speak it; the library leaves out a language that it doesn't know.
  doc.setLanguage((options.language ?? 'en') as 'en')
  doc.setProperties({ title: options.title, author: options.author ?? '' })
  if (options.edition) {
    // As text, since a date would be written by the clock of this machine.
    const moment = options.edition.at.replace(/\D/g, '').slice(0, 14)
    doc.setCreationDate(`D:${moment}+00'00'`).setFileId(options.edition.id.toUpperCase())
  }
  const wanted = new Set<FontName>()
  const unwritten = new Set<string>()
  const signing: SigningPlace[] = []
  const fields: FieldPlace[] = []
  const fonts = new Map<FontName, FontData>()
  /** By page. */
  const starts: (number | undefined)[] = []

  const openFont = (name: FontName): FontData | undefined => {
    const known = fonts.get(name)
    if (known) return known
    const file = fontFile(name)
    if (!file) {
      wanted.add(name)
      return undefined
    }
    doc.addFileToVFS(`${name}.ttf`, file)
    doc.addFont(`${name}.ttf`, name, 'normal')
    const font: FontData = {
      data: dataOf(doc, name),
      widths: new Map(),
      syllables: new Map(),
      letters: new Map(),
    }
    fonts.set(name, font)
    return font
  }
  const measure = (name: FontName, shape: string) => {
    const font = openFont(name)
    if (!font) return 500
    if (isPiece(name) && shape.length > 1) return measureSyllable(name, font, shape)
    if (!font.widths.has(shape)) {
      const glyph = font.data.cmap.unicode.codeMap[shape.codePointAt(0)!]
      // Whole numbers, as the file states them to its readers.
      font.widths.set(shape, glyph ? Math.trunc(font.data.widthOfGlyph(glyph)) : undefined)
    }
    return font.widths.get(shape)
  }
  const measureSyllable = (name: FontName, font: FontData, text: string) => {
    if (!font.widths.has(text)) {
      font.shape ??= shapingOf(Uint8Array.from(fontFile(name)!, (byte) => byte.charCodeAt(0)))
      if (!font.shape) {
        wanted.add('shaping')
        return 500
      }
      const { glyphs, width } = font.shape(text)
      const isWritten = glyphs.every(({ id }) => id > 0)
      font.widths.set(text, isWritten ? width : undefined)
      if (isWritten) font.syllables.set(text, glyphs)
    }
    return font.widths.get(text)
  }
  const lookOf = (style: Partial<Look> = {}): Look => ({
    size: bodySize,
    face: options.face ?? 'serif',
    ...style,
  })

  /** Writes letters of one font as they stand from left to right, or a single syllable. */
  const write = (
    text: string,
    name: FontName,
    x: number,
    y: number,
    { size, colour = ink, bold }: Pick<Look, 'size' | 'colour' | 'bold'>,
    angle = 0,
  ) => {
    const font = fonts.get(name)
    if (!font || !text) return
    const em = size * millimetresPerPoint
    doc.setFont(name, 'normal').setTextColor(colour).setFontSize(size)
    const flags: TextOptionsLight = { isInputVisual: true, isOutputVisual: true, angle }
    if (bold && isPiece(name)) {
      flags.renderingMode = 'fillThenStroke'
      doc.setDrawColor(colour).setLineWidth(em / 36)
    }
    const glyphs = font.syllables.get(text)
    if (!glyphs) return void doc.text(text, x, y, flags)
    const [cos, sin] = [Math.cos((angle / 180) * Math.PI), Math.sin((angle / 180) * Math.PI)]
    const raw = doc.internal as unknown as { write(operators: string): void }
    const writeGlyphs = (signs: readonly Glyph[], meaning: string) => {
      if (signs.length === 0) return
      raw.write(`/Span <</ActualText <feff${hexOf(meaning)}>>> BDC`)
      for (const { id, letter, ...place } of signs) {
        const [across, up] = [(place.x * em) / 1000, (place.y * em) / 1000]
        const code = firstPrivate + id
        font.data.cmap.unicode.codeMap[code] = id
        font.letters.set(code, letter)
        const sign = String.fromCharCode(code)
        doc.text(sign, x + across * cos - up * sin, y - across * sin - up * cos, flags)
      }
      raw.write('EMC')
    }
    // Copied and searched as it was written, whatever its signs have become. Readers of the file look for
    // gaps between signs, so that marks, which end anywhere, stand apart and mean nothing.
    const bases = glyphs.filter(({ isMark }) => !isMark)
    writeGlyphs(bases.length > 0 ? bases : glyphs, text)
    if (bases.length > 0)
      writeGlyphs(
        glyphs.filter(({ isMark }) => isMark),
        '',
      )
  }

  /** A frame with its label inside, whose foot lies a little below the line. */
  const drawField = ({ text, field }: Run, x: number, baseline: number, fieldWidth: number) => {
    const { id, height: fieldHeight, colour = '#6b7280' } = field!
    const gap = 0.5
    const [top, inner] = [baseline + 1 - fieldHeight, fieldWidth - 2 * gap]
    sheets.box(x + gap, top, inner, fieldHeight, { outline: colour, thickness: 0.2, radius: 0.8 })
    const look = { size: 6.5, colour, face: 'sans' } as const
    const [label] = sheets.setLines(text, inner - 2, look)
    if (label) sheets.drawLine(label, x + gap + 1, top + 2.6, inner - 2, 'start', look)
    const inPoints = (millimetres: number) => millimetres / millimetresPerPoint
    fields.push({
      id,
      page: sheets.page(),
      x: inPoints(x + gap),
      y: inPoints(top),
      width: inPoints(inner),
      height: inPoints(fieldHeight),
    })
  }

  const sheets: Sheets = {
    width,
    height,
    rightToLeft: isRightToLeftLanguage(options.language),
    page: () => doc.getCurrentPageInfo().pageNumber,
    pages: () => doc.getNumberOfPages(),
    addPage: () => void doc.addPage(),
    turnTo: (page) => void doc.setPage(page),
    setLines: (words, columnWidth, style) =>
      setText(runsOf(words), lookOf(style), columnWidth, measure, {
        language: options.language,
        onUnwritten: (letter) => unwritten.add(letter),
      }),
    text(words, x, y, { align = 'start', ...style } = {}) {
      const inOneLine = runsOf(words).map((run) => ({ ...run, text: run.text.replace(/\n/g, ' ') }))
      const [line] = sheets.setLines(inOneLine, Number.POSITIVE_INFINITY, style)
      if (!line) return 0
      const shift = align === 'end' ? line.width : align === 'center' ? line.width / 2 : 0
      // The line begins exactly at x, whichever way it runs.
      sheets.drawLine({ ...line, rightToLeft: false }, x - shift, y, line.width, 'start', style)
      return line.width
    },
    drawLine(line, x, y, columnWidth, align, style) {
      starts[sheets.page()] ??= line.letters.reduce<number | undefined>(
        (first, { run: { at } }) => (first === undefined || (at ?? first) < first ? at : first),
        undefined,
      )
      if (isOnlyMeasured) return
      const look = lookOf(style)
      const free = columnWidth - line.width
      const isSpread = align === 'justify' && line.goesOn
      const startsAt = isSpread || (align === 'end') === line.rightToLeft ? 0 : free
      const spaces = line.letters.filter(({ isSpace }) => isSpace).length
      const spread = isSpread && spaces > 0 ? free / spaces : 0
      let at = x + (align === 'center' ? free / 2 : startsAt)

      for (const { run, font, shapes, length } of segmentsOf(line.letters, spread)) {
        if (run.field) drawField(run, at, y, length)
        else if (shapes && fonts.has(font)) {
          const colour = run.link ? (options.linkColour ?? defaultLinkColour) : (look.colour ?? ink)
          const size = run.size ?? look.size
          const em = size * millimetresPerPoint
          if (run.highlight) sheets.box(at, y - em * 0.86, length, em * 1.16, { fill: highlighter })
          write(shapes, font, at, y, { size, colour, bold: look.bold || run.bold })
          const thickness = em / 18
          if (run.underline || run.link) {
            sheets.rule(at, y + em * 0.13, at + length, y + em * 0.13, { colour, thickness })
          }
          if (run.strike) {
            sheets.rule(at, y - em * 0.26, at + length, y - em * 0.26, { colour, thickness })
          }
          if (run.link) doc.link(at, y - em * 0.8, length, em * 1.1, { url: run.link })
        }
        at += length
      }
    },
    rule(x1, y1, x2, y2, { colour = ink, thickness = 0.2 } = {}) {
      doc.setDrawColor(colour).setLineWidth(thickness).line(x1, y1, x2, y2)
    },
    box(x, y, boxWidth, boxHeight, { fill, outline, thickness = 0.2, radius = 0 }) {
      if (fill) doc.setFillColor(fill)
      if (outline) doc.setDrawColor(outline).setLineWidth(thickness)
      const style = fill && outline ? 'FD' : fill ? 'F' : 'S'
      doc.roundedRect(x, y, boxWidth, boxHeight, radius, radius, style)
    },
    picture(source, x, y, pictureWidth, pictureHeight) {
      const { bytes, kind, ...size } = readPicture(source)
      const heightInProportion = (pictureWidth * size.height) / size.width
      doc.addImage(bytes, kind, x, y, pictureWidth, pictureHeight ?? heightInProportion)
    },
    watermark(text) {
      const look = { size: 60, bold: true, face: 'sans', colour: '#ebecef' } as const
      const [line] = sheets.setLines(text, Number.POSITIVE_INFINITY, look)
      if (!line) return
      const angle = 30
      const [cos, sin] = [Math.cos((angle / 180) * Math.PI), Math.sin((angle / 180) * Math.PI)]
      // As large as the page lets it be, its middle in the middle of the page.
      const scale = Math.min(1, (width * 0.85) / cos / line.width)
      const half = (line.width * scale) / 2
      const drop = look.size * scale * millimetresPerPoint * 0.35
      const x = width / 2 - half * cos + drop * sin
      const y = height / 2 + half * sin + drop * cos
      const style = { ...look, size: look.size * scale }
      for (const { shapes, font, start } of segmentsOf(line.letters)) {
        const across = start * scale
        write(shapes, font, x + across * cos, y - across * sin, style, angle)
      }
    },
    addSigningPlace({ x, y, width: placeWidth, height: placeHeight, ...place }) {
      signing.push({
        ...place,
        page: sheets.page(),
        x: x / millimetresPerPoint,
        y: y / millimetresPerPoint,
        width: placeWidth / millimetresPerPoint,
        height: placeHeight / millimetresPerPoint,
      })
    },
  }

  const finish = (): PdfFile => {
    for (const [name, { data, letters }] of fonts) {
      if (!name.startsWith('arabic') && letters.size === 0) continue
      for (const [glyph, shape] of Object.entries(data.toUnicode)) {
        data.toUnicode[Number(glyph)] = letters.get(shape) ?? letterOfShape(shape)
      }
    }
    return {
      bytes: new Uint8Array(doc.output('arraybuffer')),
      pages: doc.getNumberOfPages(),
      signing,
      fields,
      unwritten: [...unwritten],
    }
  }
  const measured = () => ({ pages: doc.getNumberOfPages(), starts: starts.slice(2) })
  return { sheets, wanted, finish, measured }
}

interface Segment {
  run: Run
  font: FontName
  shapes: string
  /** In millimetres, from the line's begin on. */
  start: number
  length: number
}

/** What of a line can be drawn at once: a field, a syllable, or letters of one run and font. */
function segmentsOf(letters: readonly Letter[], spread = 0): Segment[] {
  const segments: Segment[] = []
  let open: Segment | undefined
  let at = 0
  for (const { run, font, shape, width, isSpace } of letters) {
    const isWhole = Boolean(run.field) || shape.length > 1
    if (!open || isWhole || open.run !== run || open.font !== font) {
      open = { run, font, shapes: '', start: at, length: 0 }
      segments.push(open)
    }
    const room = width + (isSpace ? spread : 0)
    open.shapes += shape
    open.length += room
    at += room
    if (isWhole || (isSpace && spread > 0)) open = undefined
  }
  return segments
}

interface FontData {
  data: FontFileData
  widths: Map<string, number | undefined>
  shape?: ReturnType<typeof shapingOf>
  /** What syllables are written with. */
  syllables: Map<string, readonly Glyph[]>
  /** The letters behind signs that stand for no letter of their own. */
  letters: Map<number, number>
}

/** Signs that only a syllable has get codes from here on: the library writes nothing without a code. */
const firstPrivate = 0xe000

const hexOf = (text: string) =>
  Array.from({ length: text.length }, (_, i) =>
    text.charCodeAt(i).toString(16).padStart(4, '0'),
  ).join('')

/** What the library read from a font's file. It offers no other way to a font's letters. */
interface FontFileData {
  cmap: { unicode: { codeMap: Record<number, number> } }
  widthOfGlyph(glyph: number): number
  toUnicode: Record<number, number>
}

const dataOf = (doc: jsPDF, name: FontName) =>
  (doc.setFont(name, 'normal').getFont() as unknown as { metadata: FontFileData }).metadata
