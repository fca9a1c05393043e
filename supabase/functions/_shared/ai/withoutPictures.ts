import { decodePDFRawStream, PDFDocument, PDFName, PDFRawStream } from '@cantoo/pdf-lib'
import { unpackModestly } from '../signing/unpackModestly.ts'

/** The text and the fonts of some hundred pages. */
const mostUnpacked = 32 * 1024 * 1024

/**
 * A PDF as its text is read from it. A kilobyte may stand for gigabytes, and the reader of text knows no limit, so
 * whatever is left for it was unpacked here before. Throws when that is too much.
 */
export const withoutPictures = (bytes: Uint8Array): Promise<Uint8Array> =>
  unpackModestly(mostUnpacked, async () => {
    const pdf = await PDFDocument.load(bytes, { updateMetadata: false, password: '' })
    for (const [ref, object] of pdf.context.enumerateIndirectObjects()) {
      if (object instanceof PDFRawStream && !isText(object)) pdf.context.delete(ref)
    }
    // Whether there is a page to begin with isn't asked: a kilobyte may name millions of them.
    return pdf.save({
      useObjectStreams: false,
      updateFieldAppearances: false,
      addDefaultPage: false,
    })
  })

function isText(stream: PDFRawStream): boolean {
  if (stream.dict.get(PDFName.of('Subtype')) === PDFName.of('Image')) return false
  try {
    decodePDFRawStream(stream).decode()
    return true
  } catch {
    // Packed as only pictures are, or damaged.
    return false
  }
}
