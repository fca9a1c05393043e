import {
  concatTransformationMatrix,
  degrees,
  PDFDocument,
  PDFHexString,
  PDFName,
  pushGraphicsState,
} from '@cantoo/pdf-lib'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { expect, it } from 'vitest'
import { FIELD_FONT_CHOICES } from '#lib/signing/fieldFonts.ts'
import { drawFields } from './drawFields.ts'
import { writeSignedPdf } from './signedPdf.ts'

type Box = [x: number, y: number, width: number, height: number]

it.each<[name: string, width: number, height: number, turn: number, crop?: Box]>([
  ['Letter', 612, 792, 0],
  ['A4', 595, 842, 0],
  ['a page turned right', 595, 842, 90],
  ['a page turned left', 595, 842, 270],
  ['a page upside down', 595, 842, 180],
  ['a cropped page', 700, 900, 0, [50, 100, 500, 600]],
  ['a cropped page turned right', 700, 900, 90, [50, 100, 500, 600]],
])(
  'writes values upright where the signer saw them on %s',
  async (_, width, height, turn, crop) => {
    const pdf = await PDFDocument.create()
    const page = pdf.addPage([width, height])
    page.setRotation(degrees(turn))
    if (crop) page.setCropBox(...crop)
    // Some files leave their own scale behind, under which nothing of ours may be drawn.
    page.pushOperators(concatTransformationMatrix(0.24, 0, 0, 0.24, 10, 10))

    const field = { field_type: 'text', page_number: 1, font_size: 12, font_family: null }
    // The middle of the field lies a quarter from the left and three quarters down.
    const place = { x: 153, y: 584, width: 200, height: 20 }
    const signed = await writeSignedPdf(
      await pdf.save(),
      [{ ...field, ...place, value: 'Žofie Łuk' }],
      await (await PDFDocument.create()).save(),
    )

    const seen = await (await getDocument({ data: signed }).promise).getPage(1)
    const viewport = seen.getViewport({ scale: 1 })
    const { items } = await seen.getTextContent()
    const item = items.find((each) => 'str' in each && each.str.includes('Žofie'))
    if (!item || !('transform' in item)) throw new Error('The value is not in the file')
    const [a, b, , , x, y] = item.transform as number[]
    const [left, top] = viewport.convertToViewportPoint(x!, y!) as [number, number]
    expect(left / viewport.width).toBeCloseTo(0.25, 2)
    expect(top / viewport.height).toBeCloseTo(0.75, 1)
    const [toRight] = viewport.convertToViewportPoint(x! + a!, y! + b!) as [number, number]
    expect(toRight).toBeGreaterThan(left + 5)
  },
)

it('prints each font that a field offers in its own way', async () => {
  const fields = FIELD_FONT_CHOICES.map(({ label, value }, i) => ({
    field_type: 'text',
    page_number: 1,
    font_size: 12,
    font_family: value,
    value: label,
    x: 100,
    y: 100 + 50 * i,
    width: 300,
    height: 40,
  }))
  const { bytes } = await drawFields({ width: 612, height: 792 }, fields)
  const page = await (await getDocument({ data: bytes }).promise).getPage(1)
  const { items } = await page.getTextContent()
  const fonts = items.flatMap((item) => ('str' in item && item.str.trim() ? [item.fontName] : []))
  expect(new Set(fonts)).toHaveProperty('size', FIELD_FONT_CHOICES.length)
})

it('writes over old form fields and notes, and leaves none of them to be filled in', async () => {
  const pdf = await PDFDocument.create()
  const page = pdf.addPage([612, 792])
  const old = pdf.getForm().createTextField('salary')
  old.setText('Old value')
  old.addToPage(page, { x: 100, y: 700, width: 200, height: 20 })
  // Filled in by a program that leaves the drawing to viewers, in letters that the form's font lacks.
  const name = pdf.getForm().createTextField('name')
  name.addToPage(page, { x: 100, y: 600, width: 200, height: 20 })
  name.acroField.dict.set(PDFName.of('V'), PDFHexString.fromText('Łukasz Żak'))
  for (const widget of name.acroField.getWidgets()) widget.dict.delete(PDFName.of('AP'))
  // A page that never takes back its scale.
  page.pushOperators(pushGraphicsState(), concatTransformationMatrix(0.1, 0, 0, 0.1, 0, 0))
  const field = { field_type: 'text', page_number: 1, font_size: 12, font_family: null }
  const signed = await writeSignedPdf(
    await pdf.save({ updateFieldAppearances: false }),
    [{ ...field, x: 100, y: 72, width: 200, height: 20, value: 'New value' }],
    await (await PDFDocument.create()).save(),
  )

  const document = await getDocument({ data: signed }).promise
  const seen = await document.getPage(1)
  expect(await seen.getAnnotations()).toEqual([])
  expect(await document.getFieldObjects()).toBeNull()
  const { items } = await seen.getTextContent()
  const texts = items.flatMap((item) => ('str' in item && item.str ? [item] : []))
  expect(texts.map(({ str }) => str)).toEqual(['Old value', 'Łukasz Żak', 'New value'])
  // As large as it was asked for, and where the old one stands.
  const [before, , after] = texts.map(({ transform }) => transform as number[])
  expect(after![3]).toBeCloseTo(12, 0)
  expect(Math.abs(after![5]! - before![5]!)).toBeLessThan(20)
})
