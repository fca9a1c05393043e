import { openPdf } from '#core/pdf/openPdf.ts'
import { toBase64 } from '#lib/base64.ts'

type ImageFormat = 'png' | 'jpeg' | 'gif' | 'webp'

interface ImageAttachment {
  kind: 'image'
  id: string
  format: ImageFormat
  base64: string
  name: string
  sizeBytes: number
  /** Shows the picture in this window; whoever drops the attachment revokes it. */
  previewUrl: string
}

interface PdfAttachment {
  kind: 'pdf'
  id: string
  name: string
  sizeBytes: number
  text: string
  /** The last page that was read. */
  pageCount: number
  totalPages: number
  truncated: boolean
}

export type ChatAttachment = ImageAttachment | PdfAttachment

const megabyte = 1024 * 1024
const mostImageBytes = 4 * megabyte
const mostPdfBytes = 15 * megabyte
const mostBytesOfImages = 10 * megabyte
const MAX_ATTACHMENTS = 6
const MAX_IMAGES = 4
const MAX_PDFS = 3
export const MAX_PDF_PAGES = 100
export const MAX_PDF_CHARS = 100_000

export function detectImageFormat(mimeType: string, fileName: string): ImageFormat | undefined {
  const type = mimeType.toLowerCase()
  if (type.includes('png')) return 'png'
  if (type.includes('jpeg') || type.includes('jpg')) return 'jpeg'
  if (type.includes('gif')) return 'gif'
  if (type.includes('webp')) return 'webp'
  const ending = /\.(png|jpe?g|gif|webp)$/.exec(fileName.toLowerCase())?.[1]
  return ending === 'jpg' ? 'jpeg' : (ending as ImageFormat | undefined)
}

interface Refused {
  error: string
}

const unreadable = (name: string, error: unknown): Refused => ({
  error: `Couldn't read ${name}: ${error instanceof Error ? error.message : String(error)}`,
})

const base64Of = async (file: File) => toBase64(new Uint8Array(await file.arrayBuffer()))

export async function readImageAttachment(file: File): Promise<ImageAttachment | Refused> {
  const format = detectImageFormat(file.type, file.name)
  if (!format) return { error: `Unsupported image type: ${file.name}` }
  if (file.size > mostImageBytes) return { error: `${file.name} is larger than 4 MB` }
  try {
    return {
      kind: 'image',
      id: `img-${crypto.randomUUID()}`,
      format,
      base64: await base64Of(file),
      name: file.name || `image.${format}`,
      sizeBytes: file.size,
      previewUrl: URL.createObjectURL(file),
    }
  } catch (error) {
    return unreadable(file.name, error)
  }
}

type PdfText = Pick<PdfAttachment, 'text' | 'pageCount' | 'totalPages' | 'truncated'>

export async function extractPdfText(file: File): Promise<PdfText> {
  const opening = await openPdf(new Uint8Array(await file.arrayBuffer()))
  try {
    const pdf = await opening.promise
    const texts: string[] = []
    let taken = 0
    let pageCount = 0
    let truncated = pdf.numPages > MAX_PDF_PAGES
    while (pageCount < Math.min(pdf.numPages, MAX_PDF_PAGES)) {
      pageCount += 1
      const page = await pdf.getPage(pageCount)
      const { items } = await page.getTextContent()
      page.cleanup()
      const text = items
        .flatMap((item) => ('str' in item ? [item.str] : []))
        .join(' ')
        .trim()
      const room = MAX_PDF_CHARS - taken
      if (text) texts.push(text.slice(0, room))
      taken += text.length
      if (text.length > room) {
        truncated = true
        break
      }
    }
    return {
      text: texts.join('\n\n').trim(),
      pageCount,
      totalPages: pdf.numPages,
      truncated,
    }
  } finally {
    await opening.destroy()
  }
}

export async function readPdfAttachment(file: File): Promise<PdfAttachment | Refused> {
  if (file.size > mostPdfBytes) return { error: `${file.name} is larger than 15 MB` }
  try {
    const read = await extractPdfText(file)
    if (!read.text) {
      return {
        error: `Couldn't extract text from ${file.name} (image-only or encrypted PDF)`,
      }
    }
    const name = file.name || 'document.pdf'
    return { kind: 'pdf', id: `pdf-${crypto.randomUUID()}`, name, sizeBytes: file.size, ...read }
  } catch (error) {
    return unreadable(file.name, error)
  }
}

/** A file's name, and how far it was read where that isn't to its end. */
export const attachmentLabel = (file: ChatAttachment): string =>
  file.kind === 'pdf' && file.truncated
    ? `${file.name} (read to page ${file.pageCount} of ${file.totalPages})`
    : file.name

/** Lets go of a picture that is no longer shown. */
export function releaseAttachment(file: ChatAttachment): void {
  if (file.kind === 'image') URL.revokeObjectURL(file.previewUrl)
}

/** Adds attachments as far as a message may carry them, with a reason for each that stays out. */
export function mergeAttachments(
  present: readonly ChatAttachment[],
  added: readonly ChatAttachment[],
): { merged: ChatAttachment[]; rejected: string[] } {
  const merged = [...present]
  const rejected: string[] = []
  for (const file of added) {
    const images = merged.filter(({ kind }) => kind === 'image')
    const imageBytes = images.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0)
    const reason =
      merged.length >= MAX_ATTACHMENTS
        ? `max ${MAX_ATTACHMENTS} attachments per message`
        : file.kind === 'pdf'
          ? merged.length - images.length >= MAX_PDFS && `max ${MAX_PDFS} PDFs per message`
          : images.length >= MAX_IMAGES
            ? `max ${MAX_IMAGES} images per message`
            : imageBytes + file.sizeBytes > mostBytesOfImages && '10 MB image total per message'
    if (reason) rejected.push(`${file.name} (${reason})`)
    else merged.push(file)
  }
  return { merged, rejected }
}
