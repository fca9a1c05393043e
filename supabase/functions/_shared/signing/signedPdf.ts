import {
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFDropdown,
  type PDFField,
  PDFName,
  PDFTextField,
} from '@cantoo/pdf-lib'
import { isFilled } from '#lib/signing/fieldTypes.ts'
import { storedSheet } from '#lib/signing/places.ts'
import { drawFields, type FilledField } from './drawFields.ts'
import { type Layer, redrawPage } from './flatPage.ts'
import { seenPage } from './pageGeometry.ts'
import { unpackModestly } from './unpackModestly.ts'

/** Why a file can't be sent to be signed. */
export class UnusablePdf extends Error {}

/** The objects of some ten thousand pages. */
const mostUnpacked = 64 * 1024 * 1024

const mostBranches = 20_000

/** Whether a file names more pages or form fields than anybody signs: of branches in branches, a kilobyte makes millions. */
function hasTooMuch({ catalog }: PDFDocument): boolean {
  const form = catalog.lookup(PDFName.of('AcroForm'))
  const waiting = [catalog.lookup(PDFName.of('Pages'))]
  if (form instanceof PDFDict) waiting.push(form.lookup(PDFName.of('Fields')))
  for (let met = 0; waiting.length > 0; met++) {
    const node = waiting.pop()
    const kids = node instanceof PDFDict ? node.lookup(PDFName.of('Kids')) : node
    if (!(kids instanceof PDFArray)) continue
    if (met + waiting.length + kids.size() > mostBranches) return true
    for (let i = 0; i < kids.size(); i++) waiting.push(kids.lookup(i))
  }
  return false
}

/** Opens a PDF, or says in words for people why it can't be signed. */
export async function openPdf(bytes: Uint8Array): Promise<PDFDocument> {
  const unusable = (reason: string) => new UnusablePdf(`This file ${reason}.`)
  if (!new TextDecoder('latin1').decode(bytes.subarray(0, 1024)).includes('%PDF-')) {
    throw unusable('is not a PDF')
  }
  let pdf: PDFDocument
  try {
    pdf = await unpackModestly(mostUnpacked, () =>
      // One that only forbids changes opens without a password.
      PDFDocument.load(bytes, { updateMetadata: false, password: '' }),
    )
  } catch (error) {
    const isLocked = error instanceof Error && /encrypt|password/i.test(error.message)
    throw unusable(isLocked ? 'is locked with a password. Save it without one first' : 'is damaged')
  }
  if (pdf.isEncrypted) throw unusable('is locked with a password. Save it without one first')
  if (hasTooMuch(pdf)) throw unusable('has too many pages or form fields')
  try {
    const pages = pdf.getPages().map(seenPage)
    if (pages.length > 0 && pages.every(({ width, height }) => width > 0 && height > 0)) return pdf
  } catch {
    // Its list of pages can't be followed, or one of them has no size to place anything on.
  }
  throw unusable('has no pages that can be read')
}

/** What the pages of a file that was already read may say: enough for thousands of them. */
const mostContent = 512 * 1024 * 1024

/**
 * The signed file: the original with every value as real text in its place, followed by the pages of the
 * certificate. Old form fields become part of their pages, so that nobody fills them in any more.
 */
export const writeSignedPdf = (
  original: Uint8Array,
  fields: readonly FilledField[],
  certificate: Uint8Array,
): Promise<Uint8Array> =>
  unpackModestly(mostContent, async () => {
    const pdf = await openPdf(original)
    await drawFormFields(pdf)
    const filled = fields.filter(({ value }) => isFilled(value))
    for (const [index, page] of pdf.getPages().entries()) {
      const own = filled.filter(({ page_number }) => page_number === index + 1)
      const layers: Layer[] = []
      if (own.length > 0) {
        const seen = seenPage(page)
        const { bytes } = await drawFields(seen, own)
        const [values] = await pdf.embedPdf(bytes, [0])
        layers.push({ object: values!.ref, matrix: seen.matrix })
      }
      redrawPage(page, layers)
    }
    pdf.catalog.delete(PDFName.of('AcroForm'))
    const added = await PDFDocument.load(certificate)
    for (const page of await pdf.copyPages(added, added.getPageIndices())) pdf.addPage(page)
    return pdf.save({ updateFieldAppearances: false })
  })

/** Gives the fields of an old form that only hold a value the look that viewers give them. */
async function drawFormFields(pdf: PDFDocument): Promise<void> {
  if (!pdf.catalog.has(PDFName.of('AcroForm'))) return
  let fields: PDFField[] = []
  try {
    fields = pdf.getForm().getFields()
  } catch {
    // A form that can't be followed has none.
  }
  for (const field of fields) {
    try {
      if (field.needsAppearancesUpdate()) await drawFormField(pdf, field)
    } catch {
      // One that can't be drawn is left out, as by most viewers.
    }
  }
}

async function drawFormField(pdf: PDFDocument, field: PDFField): Promise<void> {
  const font = pdf.getForm().getDefaultFont()
  const letters = new Set(font.getCharacterSet())
  const text = textOf(field)
  // The form's own font has Western letters alone, and question marks for all others.
  const isForeign = [...text].some((one) => one > ' ' && !letters.has(one.codePointAt(0)!))
  if (isForeign) await writeOut(pdf, field, text)
  else field.defaultUpdateAppearances(font)
}

function textOf(field: PDFField): string {
  if (field instanceof PDFTextField) return field.getText() ?? ''
  return field instanceof PDFDropdown ? field.getSelected().join(', ') : ''
}

/** Draws what an old form field says with letters of our own. */
async function writeOut(pdf: PDFDocument, field: PDFField, value: string): Promise<void> {
  for (const widget of field.acroField.getWidgets()) {
    const { width, height } = widget.getRectangle()
    const place = { x: 0, y: 0, width, height, page_number: 1 }
    const look = { field_type: 'text', font_size: Math.min(12, height * 0.7), font_family: null }
    const { bytes } = await drawFields(storedSheet, [{ ...place, ...look, value }])
    const sheet = (await PDFDocument.load(bytes)).getPage(0)
    const top = sheet.getHeight()
    const drawn = await pdf.embedPage(sheet, { left: 0, right: width, bottom: top - height, top })
    await drawn.embed()
    widget.setNormalAppearance(drawn.ref)
  }
}
