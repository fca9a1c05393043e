import { PDFDocument, PDFName } from '@cantoo/pdf-lib'
import { isFilled } from '#lib/signing/fieldTypes.ts'
import { drawFields, type FilledField } from './drawFields.ts'
import { type Layer, redrawPage } from './flatPage.ts'
import { seenPage } from './pageGeometry.ts'
import { unpackModestly } from './unpackModestly.ts'

/** Why a file can't be sent to be signed. */
export class UnusablePdf extends Error {}

/** The objects of some ten thousand pages. */
const mostUnpacked = 64 * 1024 * 1024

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
    drawFormFields(pdf)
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
    return pdf.save()
  })

/** Gives the fields of an old form that only hold a value the look that viewers give them. */
function drawFormFields(pdf: PDFDocument): void {
  if (!pdf.catalog.has(PDFName.of('AcroForm'))) return
  try {
    pdf.getForm().updateFieldAppearances()
  } catch {
    // One that can't be drawn is left out, as by most viewers.
  }
}
