import {
  concatTransformationMatrix,
  decodePDFRawStream,
  drawObject,
  PDFArray,
  PDFDict,
  PDFName,
  PDFNumber,
  type PDFObject,
  type PDFPage,
  PDFRawStream,
  PDFRef,
  popGraphicsState,
  pushGraphicsState,
} from '@cantoo/pdf-lib'
import type { Matrix } from './pageGeometry.ts'

/** Something that is drawn on a page as one object. */
export interface Layer {
  object: PDFRef
  matrix: Matrix
}

const name = PDFName.of
const hidden = 2 | 32

/**
 * Draws a page anew from objects of their own: first the page as it was, then its notes and old form fields, which
 * viewers would lay over everything else, and then what is given. So nothing that the page leaves behind, such as a
 * scale or a clip, reaches what comes after it. Links stay.
 */
export function redrawPage(page: PDFPage, added: readonly Layer[]): void {
  const { node } = page
  const { context } = node
  const annotations = node.Annots()?.asArray() ?? []
  const kept = annotations.filter((one) => subtypeOf(page, one) === 'Link')
  const notes = annotations.flatMap((one) => appearanceOf(page, one) ?? [])
  if (kept.length < annotations.length) node.set(name('Annots'), context.obj(kept))
  if (notes.length + added.length === 0) return

  const layers: Layer[] = [
    { object: pageAsObject(page), matrix: [1, 0, 0, 1, 0, 0] },
    ...notes,
    ...added,
  ]
  const objects = context.obj({}) as PDFDict
  const operators = layers.flatMap(({ object, matrix }, i) => {
    objects.set(name(`Layer${i}`), object)
    return [
      pushGraphicsState(),
      concatTransformationMatrix(...matrix),
      drawObject(name(`Layer${i}`)),
      popGraphicsState(),
    ]
  })
  node.set(name('Resources'), context.obj({ XObject: objects }))
  node.set(name('Contents'), context.register(context.contentStream(operators)))
}

/** The page's own content with everything that it draws with. */
function pageAsObject(page: PDFPage): PDFRef {
  const { node } = page
  const { context } = node
  const { x, y, width, height } = page.getMediaBox()
  const entries = {
    Type: 'XObject',
    Subtype: 'Form',
    BBox: [x, y, x + width, y + height],
    Resources: node.Resources() ?? {},
  }
  const contents = node.Contents()
  const parts = contents instanceof PDFArray ? contents.asArray() : contents ? [contents] : []
  const streams = parts.flatMap((part) => {
    const stream = context.lookup(part)
    return stream instanceof PDFRawStream ? [stream] : []
  })
  const [only] = streams
  if (only && streams.length === 1) {
    const dict = only.dict.clone(context)
    for (const [key, value] of Object.entries(entries)) dict.set(name(key), context.obj(value))
    return context.register(PDFRawStream.of(dict, only.contents))
  }
  // The pieces belong together: what begins in one may end in the next.
  const bytes = streams.flatMap((stream) => [decodePDFRawStream(stream).decode(), newLine])
  return context.register(context.flateStream(joined(bytes), entries))
}

const newLine = new Uint8Array([10])

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    all.set(part, at)
    at += part.length
  }
  return all
}

const dictOf = (page: PDFPage, one: PDFObject) => {
  const found = page.node.context.lookup(one)
  return found instanceof PDFDict ? found : undefined
}

const subtypeOf = (page: PDFPage, one: PDFObject) =>
  dictOf(page, one)?.lookupMaybe(name('Subtype'), PDFName)?.decodeText()

/** How a note or a form field looks, at its place; nothing for one that isn't seen. */
function appearanceOf(page: PDFPage, one: PDFObject): Layer | undefined {
  const { context } = page.node
  const note = dictOf(page, one)
  const flags = note?.lookup(name('F'))
  const isHidden = flags instanceof PDFNumber && (flags.asNumber() & hidden) > 0
  if (!note || isHidden || ['Link', 'Popup'].includes(subtypeOf(page, one) ?? '')) return undefined

  const appearances = note.lookup(name('AP'))
  let look = appearances instanceof PDFDict ? appearances.get(name('N')) : undefined
  const states = context.lookup(look)
  if (states instanceof PDFDict) {
    const state = note.lookup(name('AS'))
    look = state instanceof PDFName ? states.get(state) : undefined
  }
  const stream = context.lookup(look)
  if (!(look instanceof PDFRef) || !(stream instanceof PDFRawStream || hasDict(stream)))
    return undefined
  const { dict } = stream
  const rect = numbersOf(note.lookup(name('Rect')))
  const box = numbersOf(dict.lookup(name('BBox')))
  if (rect.length !== 4 || box.length !== 4) return undefined
  dict.set(name('Type'), name('XObject'))
  dict.set(name('Subtype'), name('Form'))
  const own = numbersOf(dict.lookup(name('Matrix')))
  const matrix = own.length === 6 ? (own as Matrix) : undefined
  return { object: look, matrix: fitting(box, matrix, rect) }
}

const hasDict = (found: unknown): found is { dict: PDFDict } =>
  typeof found === 'object' && found !== null && 'dict' in found && found.dict instanceof PDFDict

/** The numbers of a list; lists of them are written out everywhere, never by reference. */
const numbersOf = (found: unknown): number[] =>
  found instanceof PDFArray
    ? found.asArray().flatMap((each) => (each instanceof PDFNumber ? [each.asNumber()] : []))
    : []

/** Lays an object's box, as its own matrix turns it, into the rectangle where it is shown. */
function fitting(box: number[], own: Matrix = [1, 0, 0, 1, 0, 0], rect: number[]): Matrix {
  const [a, b, c, d, e, f] = own
  const [x1, y1, x2, y2] = box as [number, number, number, number]
  const corners = [x1, x2].flatMap((x) =>
    [y1, y2].map((y) => [a * x + c * y + e, b * x + d * y + f] as const),
  )
  const [xs, ys] = [corners.map(([x]) => x), corners.map(([, y]) => y)]
  const [left, bottom] = [Math.min(...xs), Math.min(...ys)]
  const [width, height] = [Math.max(...xs) - left, Math.max(...ys) - bottom]
  const [r1, s1, r2, s2] = rect as [number, number, number, number]
  const across = width > 0 ? Math.abs(r2 - r1) / width : 1
  const up = height > 0 ? Math.abs(s2 - s1) / height : 1
  return [across, 0, 0, up, Math.min(r1, r2) - left * across, Math.min(s1, s2) - bottom * up]
}
