import { Buffer } from 'node:buffer'
import { Refusal } from '../reply.ts'

const mostPages = 100

interface Picture {
  picture: string
}

/** A document as a model can read it: by its text, or by pictures of its pages. */
export interface OpenedDocument {
  /** The text of each page; one entry where there are no pages. */
  pages: string[]
  pictures: Picture[]
  /** Whether it goes on after what was taken. */
  isCut: boolean
  pageCount?: number
}

/** What to tell people of a document that is too long to be read whole. */
export const unreadOf = ({ pages, pictures, isCut, pageCount }: OpenedDocument) =>
  isCut
    ? `Only the first ${pictures.length || pages.length} of ${pageCount} pages were read.`
    : undefined

export async function openDocument(base64: string, mimeType: string): Promise<OpenedDocument> {
  if (mimeType.startsWith('image/')) {
    return { pages: [], pictures: [picture(mimeType, base64)], isCut: false }
  }
  if (mimeType !== 'application/pdf') {
    throw new Refusal(415, 'unsupported_file', 'Only PDFs and pictures can be read.')
  }
  const bytes = Buffer.from(base64, 'base64')
  const scans = scannedPages(bytes)
  const { pdfText } = await import('./pdfText.ts')
  const { withoutPictures } = await import('./withoutPictures.ts')
  const { pages, pageCount } = await withoutPictures(bytes)
    .then((light) => pdfText(light, mostPages))
    .catch(() => {
      throw new Refusal(
        422,
        'unreadable_file',
        "This PDF can't be opened. Is it locked or damaged?",
      )
    })
  const length = pages.join('').length
  // A scan may carry a line of text, such as the name of the scanner.
  if (length > 200 || scans.length === 0) {
    if (length > 0) return { pages, pictures: [], isCut: pageCount > mostPages, pageCount }
    throw new Refusal(422, 'unreadable_file', 'This PDF holds no text. Try a picture of it.')
  }
  return { pages, pictures: scans, isCut: pageCount > scans.length, pageCount }
}

/** What a model is given of a document. From the second page on, each one is marked with its number. */
export function partsOf({ pages, pictures }: OpenedDocument): (string | Picture)[] {
  const text = pages
    .flatMap((page, i) => (page ? [i > 0 ? `[Page ${i + 1}]\n${page}` : page] : []))
    .join('\n\n')
  return text ? [text, ...pictures] : pictures
}

/** What a model can read of an uploaded file: its text, or pictures of its pages. */
export const readDocument = async (base64: string, mimeType: string) =>
  partsOf(await openDocument(base64, mimeType))

const picture = (mimeType: string, base64: string): Picture => ({
  picture: `data:${mimeType};base64,${base64}`,
})

/** Scanners keep each page of a PDF as a JPEG, whole between the marks of a stream. */
function scannedPages(pdf: Buffer) {
  const streams = pdf.toString('latin1').matchAll(/stream\r?\n(\xff\xd8\xff.*?)\r?\nendstream/gs)
  return (
    Array.from(streams, ([, jpeg = '']) => jpeg)
      // Smaller ones are logos and signatures.
      .filter((jpeg) => jpeg.length > 20_000)
      .slice(0, 10)
      .map((jpeg) => picture('image/jpeg', Buffer.from(jpeg, 'latin1').toString('base64')))
  )
}
