import { type PaperFormat, paperTypes, warnOfUnwritten } from '#core/papers/savePaper.ts'
import {
  type Block,
  type Paper,
  pageCount,
  pageNumber,
  type SigningPlace,
} from '#lib/papers/paper.ts'
import { plainText } from '#lib/papers/words.ts'
import { htmlPage } from '#lib/papers/writeHtml.ts'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import { toBlocks } from '#lib/richText/toPaper.ts'
import type { FormatOptions } from '#lib/templates/formatValue.ts'
import { renderNodeHtml } from '#lib/templates/html.ts'
import { resolveVariableNodes } from '#lib/templates/resolveVariables.ts'
import type { VariableRegistry } from '#lib/templates/variable.ts'
import { fileNamePart } from '#lib/text.ts'
import type { StudioDraft } from '../template.ts'
import { agreementStyle, signatureBlocksHtml } from './html.ts'
import { type ResolvedSignatory, resolveSignatories } from './signatories.ts'

export type Rendered = Pick<StudioDraft, 'title' | 'body' | 'context' | 'signatureParties'>

export interface RenderRequest extends Omit<FormatOptions, 'formatHint'> {
  draft: Rendered
  registry: VariableRegistry
  format: PaperFormat
}

export interface RenderResult {
  blob: Blob
  filename: string
  mimeType: string
  /** The text with its values in it, in three forms. */
  resolved: { document: RichDocument; bodyHtml: string; bodyText: string }
  /** Where each party signs, in a PDF. */
  signing: SigningPlace[]
}

/** A draft as a file, with the values of its fields and a place for everyone to sign. */
export async function renderStudioDocument(request: RenderRequest): Promise<RenderResult> {
  const { draft, registry, format, ...formats } = request
  const signatories = resolveSignatories(draft)
  const document = resolveVariableNodes(draft.body, registry, draft.context, formats)
  const { file, signing = [] } = await write(format, draft.title, document, signatories)
  const mimeType = paperTypes[format]
  return {
    blob: new Blob([file as BlobPart], { type: mimeType }),
    filename: `${fileNamePart(draft.title) || 'document'}.${format}`,
    mimeType,
    resolved: { document, bodyHtml: renderNodeHtml(document), bodyText: docText(document).text },
    signing,
  }
}

/** The page that the studio shows before a file is made of it. */
export function previewStudioDocument(request: Omit<RenderRequest, 'format'>): string {
  const { draft, registry, ...formats } = request
  const document = resolveVariableNodes(draft.body, registry, draft.context, formats)
  return writePage(draft.title, document, resolveSignatories(draft))
}

async function write(
  format: PaperFormat,
  title: string,
  document: RichDocument,
  signatories: readonly ResolvedSignatory[],
): Promise<{ file: Uint8Array | string; signing?: SigningPlace[] }> {
  if (format === 'docx') {
    const { buildStudioDocx } = await import('./docx.ts')
    return { file: await buildStudioDocx(document, title, signatories) }
  }
  if (format === 'html') return { file: writePage(title, document, signatories) }
  const { writePdf } = await import('#lib/papers/writePdf.ts')
  const pdf = await writePdf({ ...frame(title), blocks: toPages(document, signatories) })
  warnOfUnwritten(pdf)
  return { file: pdf.bytes, signing: pdf.signing }
}

const frame = (title: string): Omit<Paper, 'blocks'> => ({
  title,
  author: 'Sharewick Contract Studio',
  size: 'a4',
  footer: { center: ['Page ', pageNumber, ' of ', pageCount] },
})

const writePage = (
  title: string,
  document: RichDocument,
  signatories: readonly ResolvedSignatory[],
) =>
  htmlPage(
    frame(title),
    renderNodeHtml(document) + signatureBlocksHtml(signatories),
    agreementStyle,
  )

/** The text as the editor shows it: a centered title, justified paragraphs, its own page breaks. */
function toPages(document: RichDocument, signatories: readonly ResolvedSignatory[]): Block[] {
  const text = toBlocks(document, {
    blocksOf: ({ type }) => (type === 'horizontalRule' ? [{ kind: 'pageBreak' }] : undefined),
  })
  const set = text.map((block): Block => {
    if (block.kind === 'paragraph') return { align: 'justify', ...block }
    if (block.kind !== 'heading' || block.level === 2) return block
    const text = block.level === 1 ? plainText(block.text).toUpperCase() : block.text
    return { align: 'center', ...block, text }
  })
  if (signatories.length === 0) return set
  const parties = signatories.map(({ key, name, role, title, entity }) => ({
    heading: entity ? `For and on behalf of ${entity}` : role,
    name: name || key,
    ...(title && { title }),
  }))
  return [
    ...set,
    { kind: 'heading', level: 2, text: 'Signatures' },
    { kind: 'signatures', parties },
  ]
}
