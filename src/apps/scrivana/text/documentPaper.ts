import { loadPictures } from '#core/papers/loadPictures.ts'
import { drawBlocks } from '#core/richText/blocks/drawBlocks.ts'
import { documentPage } from '#lib/documents/documentPage.ts'
import type { Block, Paper } from '#lib/papers/paper.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { fillIn, type Variables } from '#lib/richText/fillIn.ts'
import { toPaper } from '#lib/richText/toPaper.ts'
import type { DocumentBranding } from '../records/branding.ts'
import { type ScrivanaDocument, titleOf } from '../records/documents.ts'
import { languageOf } from './languageOf.ts'

interface PaperSource {
  document: Pick<ScrivanaDocument, 'title' | 'page_size' | 'margin_size' | 'watermark'>
  content: RichDocument
  variables: Variables
  branding: DocumentBranding
  /** Tells where its texts begin, for finding out where pages do. */
  placeOf?: (node: RichNode) => number | undefined
}

/**
 * A document as the paper that is printed, saved and sent for signature: variables filled in, with the
 * page's size, margins, watermark and branding. `writePdf(paper)` tells in `fields` where its signing
 * fields lie.
 */
export async function documentPaper(source: PaperSource): Promise<Paper> {
  const { document, variables, branding } = source
  const content = await drawBlocks(fillIn(source.content, variables))
  const pictures = await loadPictures(content, branding.logo_url)
  const logo = pictures.get(branding.logo_url ?? '')
  const paper = toPaper(content, {
    title: titleOf(document),
    author: branding.company_name || undefined,
    language: languageOf(content),
    ...documentPage(document, branding),
    pictureOf: (node: RichNode) => pictures.get(node),
    placeOf: source.placeOf,
  })
  const letterhead: Block[] = logo
    ? [{ kind: 'picture', source: logo, description: branding.company_name || 'Logo', width: 36 }]
    : []
  return { ...paper, blocks: [...letterhead, ...paper.blocks] }
}
